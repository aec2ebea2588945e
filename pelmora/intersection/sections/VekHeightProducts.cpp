/*
 * Computes the heights of a turned or extruded surface above several planes as control points. The
 * constructor makes one spline for each parameter: a profile or meridian, and either a unit circle
 * that turns it or a line that moves it along. Each pole of one is combined with each pole of the
 * other, and the resulting point is multiplied by the normal of each plane. A curve or surface
 * that cannot be written so yields no pieces, and the constructor then returns with its members
 * still empty.
 */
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

// The true point is place / weight. Keeping the product makes arcs and their combinations plain
// sums and products, with no division before the end.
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
  // A quarter of a quarter turn, 22.5 degrees. From 10 to 200 degrees the angles become 10, 90 and
  // 200: 180 is dropped, being just 20 short of the end. A piece thus stays below 135 degrees,
  // which keeps the cosine used as a weight below positive.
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
    // The middle pole is where the tangents at both ends meet. For a quarter from 0 to 90 degrees
    // its weight is cos 45 = 0.707 and its place 0.707 (a + b), so the true point is the corner a
    // + b.
    add(angles[i - 1] + half, std::cos(half)), add(angles[i], 1);
    // The outer ends are taken from the range itself, as a round trip through the map could miss
    // them by rounding and fail the constructor's test. Neighbours share a pole, so piece i starts
    // at pole 2i - 2. With s from -1 to 1 along the piece, the tangent of half the angle from its
    // middle is s times the last value.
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
  // No pieces: the constructor gives up on such a profile.
  if (curve->GetType() != VekNurbsCurve::kType) return {};
  const VekNurbsData& data = static_cast<const VekNurbsCurve&>(*curve).GetData();
  // The pieces cover just the range, but all poles of the curve are kept, so that the pole indices
  // in the pieces stay valid.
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
  // Cones, cylinders and the like have straight meridians, so two points suffice. They must be
  // taken where the angle is 0, since turning by the circle's poles starts from there.
  const double start = surface.GetMap(1).ToParameter(0);
  return MakeLine(surface.EvalPoint(surface.CreateParam(start, range.low)),
                  surface.EvalPoint(surface.CreateParam(start, range.high)), range);
}

}  // namespace

VekHeightProducts::VekHeightProducts(const VekSurface& surface, const VekSurLimits& limits,
                                     std::span<const VekMathPlane> planes) {
  const VekSurface& basic = *surface.GetBasicSurface();
  Range ranges[2];
  limits.GetExtremities(ranges[0].low, ranges[1].low, ranges[0].high, ranges[1].high);
  Spline splines[2];
  VekMathAxis axis;
  VekMathVector x, y, z;
  size_t profile = 0;
  // Needs the axis to be set before. It makes a unit circle whose first two coordinates are cosine
  // and sine, and marks the other parameter as the profile.
  const auto turn = [&](size_t around, const VekSurNaturalMap& map) {
    axis.GetDirections(x, y, z), profile = 1 - around;
    splines[around] = MakeArcs(VekMathPoint(), {1, 0, 0}, {0, 1, 0}, map, ranges[around]);
  };
  if (basic.IsATypeOf(VekRevolutionSurface::kType)) {
    const auto& turned = static_cast<const VekRevolutionSurface&>(basic);
    turned.GetAxis(axis);
    VekMathTransformation1D toProfile, toAngle;
    double slope, shift;
    turned.GetTransformation1D(toProfile, toAngle), toAngle.GetCoef(slope, shift);
    splines[0] = MakeSpline(turned.GetProfile(), ranges[0]), turn(1, {1 / slope, shift});
  } else if (basic.IsATypeOf(VekCanonicalSurface::kType)) {
    const auto& canonical = static_cast<const VekCanonicalSurface&>(basic);
    canonical.GetAxis(axis);
    splines[1] = MakeMeridian(canonical, axis, ranges[1]), turn(0, canonical.GetMap(1));
  } else if (basic.IsATypeOf(VekTabulatedCylinder::kType)) {
    const auto& extruded = static_cast<const VekTabulatedCylinder&>(basic);
    extruded.GetDirection(z);
    splines[0] = MakeSpline(extruded.GetProfile(), ranges[0]);
    splines[1] = MakeLine(VekMathPoint() + z * ranges[1].low, VekMathPoint() + z * ranges[1].high, ranges[1]);
  }
  for (const int d : {0, 1})  // an edge curve may have become shorter than what was made of it
    if (splines[d].pieces.empty() || splines[d].pieces.front().low > ranges[d].low ||
        splines[d].pieces.back().high < ranges[d].high)
      return;
  // Just turning fills x; for extruded surfaces it stays zero.
  const bool isTurned = x * x > 0;
  // Measured from a point that is common to all planes, a height is a mere product with the
  // normal. At least one plane must be given.
  const VekMathVector origin = isTurned ? axis.GetOrigin() - VekMathPoint() : VekMathVector(),
                      shift = origin - (planes[0].GetOrigin() - VekMathPoint());  // all planes lead through that
  std::vector<VekMathVector> places;                                              // times the weights
  double most = 0;
  for (const Pole& u : splines[0].poles)
    for (const Pole& v : splines[1].poles) {
      const Pole &pole = profile == 0 ? u : v, &other = profile == 0 ? v : u;
      const VekMathVector way = pole.place - origin * pole.weight;
      // Here p and q are the profile's coordinates across the axis, c and s the weighted cosine
      // and sine. For p = 2, q = 0 and the corner pole c = s = weight = 0.707, the sum below gives
      // 1.414 x + 1.414 y, and divided by the weight the corner 2 x + 2 y.
      const double weight = pole.weight * other.weight, p = way * x, q = way * y, c = other.place[0],
                   s = other.place[1];
      places.push_back(shift * weight + (isTurned
                                             ? x * (p * c - q * s) + y * (p * s + q * c) + z * (way * z * other.weight)
                                             : way * other.weight + other.place * pole.weight));
      weights.push_back(weight), most = std::max(most, weight);
      size = std::max({size, origin.Norm(), way.Norm() / pole.weight, isTurned ? 0 : other.place.Norm()});
    }
  for (const VekMathPlane& plane : planes) {
    const VekMathVector normal = plane.GetNormal();
    size = std::max(size, std::abs((plane.GetOrigin() - VekMathPoint()) * normal));
    std::vector<double>& above = heights.emplace_back();
    // Heights and weights are divided by the same number, which leaves their quotients as they are
    // and makes the largest weight 1.
    for (const VekMathVector& place : places) above.push_back(place * normal / most);
  }
  for (double& weight : weights) weight /= most;
  // Equal weights of any size have become exactly 1 by now, so the heights are then true heights.
  if (std::ranges::all_of(weights, [](double weight) { return weight == 1; })) weights.clear();
  // The step from one u to the next: the control point of u and v is at u * rows + v.
  rows = static_cast<int>(splines[1].poles.size());
  for (const int d : {0, 1}) degree[d] = splines[d].degree, pieces[d] = std::move(splines[d].pieces);
}
