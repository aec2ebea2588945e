#include "VekHeightProducts.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "VekCanonicalSurface.h"
#include "VekEllipse.h"
#include "VekFollowEdgeCurves.h"
#include "VekKnotVector.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathTransformation1D.h"
#include "VekNurbsCurve.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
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

}  // namespace

VekHeightProducts::VekHeightProducts(const VekSurface& surface, const VekSurLimits& limits, const VekMathPlane& plane) {
  const VekSurface& basic = *surface.GetBasicSurface();
  Range ranges[2];
  limits.GetExtremities(ranges[0].low, ranges[1].low, ranges[0].high, ranges[1].high);
  const VekMathVector normal = plane.GetNormal();
  const double level = (plane.GetOrigin() - VekMathPoint()) * normal;
  Spline splines[2];
  std::vector<std::array<double, 3>> factors[2];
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
  if (basic.IsATypeOf(VekRevolutionSurface::kType)) {
    const auto& turned = static_cast<const VekRevolutionSurface&>(basic);
    VekMathAxis axis;
    turned.GetAxis(axis);
    VekMathTransformation1D toProfile, toAngle;
    double slope, shift;
    turned.GetTransformation1D(toProfile, toAngle), toAngle.GetCoef(slope, shift);
    splines[0] = MakeSpline(turned.GetProfile(), ranges[0]);
    turn(axis, 0, {1 / slope, shift});
  } else if (basic.IsATypeOf(VekCanonicalSurface::kType)) {
    const auto& canonical = static_cast<const VekCanonicalSurface&>(basic);
    VekMathAxis axis;
    canonical.GetAxis(axis);
    splines[1] = MakeMeridian(canonical, axis, ranges[1]);
    turn(axis, 1, canonical.GetMap(1));
  } else if (basic.IsATypeOf(VekTabulatedCylinder::kType)) {
    const auto& extruded = static_cast<const VekTabulatedCylinder&>(basic);
    VekMathVector direction;
    extruded.GetDirection(direction);
    splines[0] = MakeSpline(extruded.GetProfile(), ranges[0]), splines[1] = MakeLine({}, {}, ranges[1]);
    const double rises[2] = {direction * normal * ranges[1].low - level, direction * normal * ranges[1].high - level};
    size = std::max({std::abs(level), std::abs(ranges[1].low), std::abs(ranges[1].high)});
    for (const Pole& pole : splines[0].poles) {
      const double height = pole.place * normal;
      factors[0].push_back({height + rises[0] * pole.weight, height + rises[1] * pole.weight, 0});
      size = std::max(size, pole.place.Norm() / pole.weight);
    }
    factors[1] = {{1, 0, 0}, {0, 1, 0}};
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
