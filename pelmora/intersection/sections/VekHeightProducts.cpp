#include "VekHeightProducts.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <utility>

#include "VekCanonicalSurface.h"
#include "VekDirectionalSurface.h"
#include "VekEllipse.h"
#include "VekFindTips.h"
#include "VekFollowEdgeCurves.h"
#include "VekFormulaBreaks.h"
#include "VekKnotVector.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathTransformation1D.h"
#include "VekNurbsCurve.h"
#include "VekProcOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurLimits.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

namespace {

struct Pole {
  VekMathVector place;  // times the weight
  double weight;
};

// A curve as a spline.
struct Spline {
  int degree = 0;
  std::vector<VekHeightPatches::Piece> pieces;
  std::vector<Pole> poles;
};

struct Range {
  double low, high;
};

Spline MakeLine(const VekMathPoint& start, const VekMathPoint& end, const Range& range) {
  return {1, {{range.low, range.high, 0, {1, 0, 0, 1}}}, {{start - VekMathPoint(), 1}, {end - VekMathPoint(), 1}}};
}

// The points center + a cos + b sin. Tops and sides of most parts lie at whole quarters: there patches end, unless one
// of them would be so short that it could be taken for level ground.
Spline MakeArcs(const VekMathPoint& center, const VekMathVector& a, const VekMathVector& b, const VekSurNaturalMap& map,
                const Range& range) {
  constexpr double kShort = 0.25 * VekPIBY2;
  const double low = map.ToNatural(range.low), high = map.ToNatural(range.high);
  std::vector<double> angles = {low};
  for (double k = std::ceil((low + kShort) / VekPIBY2); k * VekPIBY2 < high - kShort; ++k)
    angles.push_back(k * VekPIBY2);
  angles.push_back(high);
  Spline spline{2, {}, {}};
  const auto add = [&](double angle, double weight) {
    spline.poles.push_back({(center - VekMathPoint()) * weight + a * std::cos(angle) + b * std::sin(angle), weight});
  };
  add(low, 1);
  for (size_t i = 1; i < angles.size(); ++i) {
    const double half = 0.5 * (angles[i] - angles[i - 1]);
    add(angles[i - 1] + half, std::cos(half)), add(angles[i], 1);
    spline.pieces.push_back({i == 1 ? range.low : map.ToParameter(angles[i - 1]),
                             i + 1 == angles.size() ? range.high : map.ToParameter(angles[i]),
                             static_cast<int>(2 * i - 2),
                             {1, 0, 0, 0, 1, 0, 0, 0, 1},
                             std::tan(0.5 * half)});
  }
  return spline;
}

// Quintics from node to node, given with two derivatives.
Spline MakeQuintics(const std::vector<double>& params, const double* points, const double* first, const double* second,
                    const Range& range) {
  const size_t count = params.size();
  std::vector<int> multiplicities(count, 5);
  multiplicities.front() = multiplicities.back() = 6;
  VekKnotVector knots(5);
  knots.SetNonUniformKnotVector(5, static_cast<int>(count), params.data(), multiplicities.data());
  Spline spline{5, VekHeightPatches::MakePieces(knots, range.low, range.high), {}};
  const auto add = [&](size_t i, double span) {  // the places beside a node lead away from it
    const VekMathVector p(points + 3 * i), d = VekMathVector(first + 3 * i) * (span / 5),
                                           dd = VekMathVector(second + 3 * i) * (span * span / 20);
    spline.poles.push_back({p + d, 1}), spline.poles.push_back({p + 2 * d + dd, 1});
    if (span < 0) std::swap(spline.poles.back(), spline.poles[spline.poles.size() - 2]);
  };
  for (size_t i = 0; i < count; ++i) {
    if (i > 0) add(i, params[i - 1] - params[i]);
    spline.poles.push_back({VekMathVector(points + 3 * i), 1});
    if (i + 1 < count) add(i, params[i + 1] - params[i]);
  }
  return spline;
}

// A line of constant v (0) or u (1) of any surface. Polynomials lead through places on it, and are halved until they
// agree with others between those. Without pieces where they never do.
Spline FollowLine(const VekSurface& surface, int along, double other, const Range& range, double allowed) {
  constexpr int kNodes = 8, kDegree = kNodes - 1, kMostPieces = 1 << 12;
  constexpr double kBetween[] = {0.03, 0.27, 0.5, 0.88};
  const auto eval = [&](double at) {
    return surface.EvalPoint(along == 0 ? surface.CreateParam(at, other) : surface.CreateParam(other, at)) -
           VekMathPoint();
  };
  std::vector<double> unit(static_cast<size_t>(kNodes * kNodes)),
      open = VekFindFormulaBreaks(surface, along, range.low, range.high);
  for (size_t i = 0; i < kNodes; ++i) unit[i * (kNodes + 1)] = 1;
  open.push_back(range.high), std::ranges::reverse(open);
  Spline spline{kDegree, {}, {{eval(range.low), 1}}};
  for (double low = range.low; !open.empty();) {
    const double high = open.back();
    double values[3][kNodes], b[3][kNodes];
    for (int i = 0; i < kNodes; ++i) {
      const VekMathVector place =
          i == 0 ? spline.poles.back().place : eval(std::lerp(low, high, VekBernstein::LobattoPoint(kNodes, i)));
      for (int c = 0; c < 3; ++c) values[c][i] = place[c];
    }
    for (int c = 0; c < 3; ++c) VekBernstein::Interpolate(values[c], nullptr, kNodes, b[c]);
    const bool isClose = std::ranges::all_of(kBetween, [&](double s) {
      const auto get = [&](int c) { return VekBernstein::Eval(b[c], kDegree, s); };
      return (eval(std::lerp(low, high, s)) - VekMathVector(get(0), get(1), get(2))).Norm() <= allowed;
    });
    if (!isClose) {
      if (spline.pieces.size() + open.size() > kMostPieces) return {};
      open.push_back(std::midpoint(low, high));
      continue;
    }
    spline.pieces.push_back({low, high, static_cast<int>(spline.poles.size()) - 1, unit});
    for (int i = 1; i < kNodes; ++i) spline.poles.push_back({{b[0][i], b[1][i], b[2][i]}, 1});
    low = high, open.pop_back();
  }
  return spline;
}

// Without pieces for curves of other kinds.
Spline MakeSpline(const VekCurve* curve, const Range& range) {
  curve = VekFollowEdgeCurves(curve);
  if (curve->HasMathCurve()) {
    const std::unique_ptr<const VekMathCurve> shape(curve->CreateMathCurve());
    if (shape && shape->IsATypeOf(VekMathCurve::kLine))
      return MakeLine(shape->EvalPoint(range.low), shape->EvalPoint(range.high), range);
    if (shape && shape->IsATypeOf(VekMathCurve::kCircle)) {
      const auto& circle = static_cast<const VekMathCircle&>(*shape);
      VekMathVector first, second;
      circle.GetDirections(first, second);
      return MakeArcs(circle.GetCenter(), first * circle.GetRadius(), second * circle.GetRadius(),
                      {1 / circle.GetScale(), circle.GetShift()}, range);
    }
  }
  if (curve->GetType() == VekEllipse::kType) {
    const auto& ellipse = static_cast<const VekEllipse&>(*curve);
    const VekConicShape& shape = ellipse.GetShape();
    VekMathPoint center;
    VekMathVector first, second;
    ellipse.GetCenter(center), ellipse.GetDirections(first, second);
    return MakeArcs(center, first * shape.GetA(), second * shape.GetB(), {shape.GetUnit(), 0}, range);
  }
  if (curve->GetType() == VekSplineCurve::kType) {
    const VekSplineData& data = static_cast<const VekSplineCurve&>(*curve).GetData();
    return MakeQuintics(data.params, data.points.data(), data.d1.data(), data.d2.data(), range);
  }
  if (curve->GetType() != VekNurbsCurve::kType) return {};
  const VekNurbsData& data = static_cast<const VekNurbsCurve&>(*curve).GetData();
  Spline spline{data.GetKnots().GetDegree(), VekHeightPatches::MakePieces(data.GetKnots(), range.low, range.high), {}};
  for (int i = 1; i <= data.GetNumberOfControlPoints(); ++i)
    spline.poles.push_back({VekMathVector(data.GetPole(i)) * data.GetWeight(i), data.GetWeight(i)});
  return spline;
}

// The meridian at the angle 0.
Spline MakeMeridian(const VekCanonicalSurface& surface, const VekMathAxis& axis, const Range& range) {
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const bool isBall = surface.IsATypeOf(VekSphere::kType);
  if (isBall || surface.IsATypeOf(VekTorus::kType)) {
    const double radius = isBall ? static_cast<const VekSphere&>(surface).GetRadius()
                                 : static_cast<const VekTorus&>(surface).GetMinorRadius();
    const double away = isBall ? 0 : static_cast<const VekTorus&>(surface).GetMajorRadius();
    return MakeArcs(axis.GetOrigin() + x * away, x * radius, z * radius, surface.GetMap(2), range);
  }
  const double start = surface.GetMap(1).ToParameter(0);
  return MakeLine(surface.EvalPoint(surface.CreateParam(start, range.low)),
                  surface.EvalPoint(surface.CreateParam(start, range.high)), range);
}

// Of a surface of straight sections, whose lines of constant v are quintics from row to row.
Spline MakeSide(const VekSurface& surface, double v, const Range& range) {
  const VekKnotVector& knots = *surface.GetKnotVectorU();
  const std::vector<double> params(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
  std::vector<double> rows[3];
  for (const double u : params) {
    const VekSurParam at = surface.CreateParam(u, v);
    VekMathVector d[2], dd[3];
    surface.EvalFirstDeriv(at, d[0], d[1]), surface.EvalSecondDeriv(at, dd[0], dd[1], dd[2]);
    const VekMathVector place = surface.EvalPoint(at) - VekMathPoint();
    int order = 0;
    for (const VekMathVector& row : {place, d[0], dd[0]}) {
      for (int c = 0; c < 3; ++c) rows[order].push_back(row[c]);
      ++order;
    }
  }
  return MakeQuintics(params, rows[0].data(), rows[1].data(), rows[2].data(), range);
}

}  // namespace

VekHeightProducts::VekHeightProducts(const VekSurface& surface, const VekSurLimits& limits, const VekMathPlane& plane,
                                     double resolution) {
  constexpr double kClose = 1e-4;  // in resolutions
  const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(surface.GetBasicSurface());
  const VekSurface& basic = offset ? *offset->GetReferenceSurface() : *surface.GetBasicSurface();
  Range ranges[2];
  limits.GetExtremities(ranges[0].low, ranges[1].low, ranges[0].high, ranges[1].high);
  const VekMathVector normal = plane.GetNormal();
  const double level = (plane.GetOrigin() - VekMathPoint()) * normal;
  Spline splines[2];
  std::vector<std::array<double, 3>> factors[2];
  const auto follow = [&](int along, double other) {
    error = kClose * resolution;
    return FollowLine(surface, along, other, ranges[along], error);
  };
  // Offsets have other profiles.
  const auto makeProfile = [&](const VekCurve* curve, double v) {
    Spline profile = offset ? Spline() : MakeSpline(curve, ranges[0]);
    return profile.pieces.empty() ? follow(0, v) : profile;
  };
  // Where the axis is crossed inside, all of a line is one place, and curves end in the middle of a patch.
  const auto isCrossed = [&](int along) {
    return std::ranges::any_of(VekFindTips(surface, along),
                               [&](double tip) { return tip > ranges[along].low && tip < ranges[along].high; });
  };
  const auto turn = [&](const VekMathAxis& axis, size_t profile, const VekSurNaturalMap& map) {
    VekMathVector x, y, z;
    axis.GetDirections(x, y, z);
    Spline& around = splines[1 - profile];
    around = MakeArcs(VekMathPoint(), {1, 0, 0}, {0, 1, 0}, map, ranges[1 - profile]);
    for (const Pole& pole : around.poles) factors[1 - profile].push_back({pole.place[0], pole.place[1], pole.weight});
    const VekMathVector origin = axis.GetOrigin() - VekMathPoint();
    const double ground = origin * normal - level;
    size = std::max({size, std::abs(level), origin.Norm()});
    for (const Pole& pole : splines[profile].poles) {
      const VekMathVector way = pole.place - origin * pole.weight;
      const double p = way * x, q = way * y;
      factors[profile].push_back({p * (x * normal) + q * (y * normal), p * (y * normal) - q * (x * normal),
                                  (way * z) * (z * normal) + ground * pole.weight});
      size = std::max(size, way.Norm() / pole.weight);
    }
  };
  const auto rule = [&](const Spline& low, const VekMathVector& toLow, const Spline& high,
                        const VekMathVector& toHigh) {
    for (size_t i = 0; i < low.poles.size(); ++i) {
      const Pole &a = low.poles[i], &b = high.poles[i];
      const VekMathVector from = a.place + toLow * a.weight, to = b.place + toHigh * b.weight;
      factors[0].push_back({from * normal - level * a.weight, to * normal - level * b.weight, 0});
      size = std::max({size, std::abs(level), from.Norm() / a.weight, to.Norm() / b.weight});
    }
    factors[1] = {{1, 0, 0}, {0, 1, 0}};
    splines[0] = low, splines[1] = MakeLine({}, {}, ranges[1]);
  };
  if (basic.IsATypeOf(VekRevolutionSurface::kType)) {
    if (isCrossed(0)) return;
    const auto& turned = static_cast<const VekRevolutionSurface&>(basic);
    VekMathAxis axis;
    turned.GetAxis(axis);
    VekMathTransformation1D toProfile, toAngle;
    double slope, shift;
    turned.GetTransformation1D(toProfile, toAngle), toAngle.GetCoef(slope, shift);
    const VekSurNaturalMap map{1 / slope, shift};
    splines[0] = makeProfile(turned.GetProfile(), map.ToParameter(0));
    turn(axis, 0, map);
  } else if (basic.IsATypeOf(VekCanonicalSurface::kType)) {
    const auto& canonical = static_cast<const VekCanonicalSurface&>(basic);
    VekMathAxis axis;
    canonical.GetAxis(axis);
    if (offset && isCrossed(1)) return;
    splines[1] = offset ? follow(1, canonical.GetMap(1).ToParameter(0)) : MakeMeridian(canonical, axis, ranges[1]);
    turn(axis, 1, canonical.GetMap(1));
  } else if (basic.IsATypeOf(VekTabulatedCylinder::kType)) {
    const auto& extruded = static_cast<const VekTabulatedCylinder&>(basic);
    VekMathVector direction;
    extruded.GetDirection(direction);
    const Spline profile = makeProfile(extruded.GetProfile(), 0);
    rule(profile, direction * ranges[1].low, profile, direction * ranges[1].high);
  } else if (offset) {
    return;
  } else if (basic.IsATypeOf(VekGenericRuledSurfaceType) || basic.IsATypeOf(VekDirectionalSurface::kType)) {
    rule(MakeSide(basic, ranges[1].low, ranges[0]), {}, MakeSide(basic, ranges[1].high, ranges[0]), {});
  }
  for (const int d : {0, 1})  // an edge curve may have become shorter than what was made of it
    if (splines[d].pieces.empty() || splines[d].pieces.front().low > ranges[d].low ||
        splines[d].pieces.back().high < ranges[d].high)
      return;
  double most = 0;
  for (size_t i = 0; i < factors[0].size(); ++i)
    for (size_t j = 0; j < factors[1].size(); ++j) {
      const auto &f = factors[0][i], &g = factors[1][j];
      heights.push_back(f[0] * g[0] + f[1] * g[1] + f[2] * g[2]);
      weights.push_back(splines[0].poles[i].weight * splines[1].poles[j].weight);
      most = std::max(most, weights.back());
    }
  for (double& height : heights) height /= most;
  for (double& weight : weights) weight /= most;
  if (std::ranges::all_of(weights, [](double weight) { return weight == 1; })) weights.clear();
  rows = static_cast<int>(factors[1].size());
  for (const int d : {0, 1}) degree[d] = splines[d].degree, pieces[d] = std::move(splines[d].pieces);
}
