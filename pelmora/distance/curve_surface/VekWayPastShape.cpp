/*
 * Rules out stretches of a curve that stay farther than a given distance from a simple unbounded
 * shape. `Create` reduces the surface to an axis and a profile, from which `GetHeight` gives a
 * signed distance, its slope and a bound on its curvature. `MayBeNear` turns these into a test for
 * a whole stretch. `FindNear` applies it along lines and circles with adaptive steps, and along
 * other curves by splitting their pieces.
 */
#include "VekWayPastShape.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/framework/VekCurvePieces.h"

std::optional<VekWayPastShape> VekWayPastShape::Create(const VekCurve& curve, const VekSurface& surface,
                                                       VekCurvePieces& pieces) {
  VekWayPastShape way(curve, pieces);
  if (curve.IsATypeOf(VekLine::kType)) way.bend_ = 0;
  if (curve.IsATypeOf(VekCircle::kType)) way.bend_ = 1 / static_cast<const VekCircle&>(curve).GetRadius();
  switch (surface.GetType()) {
    case VekPlane::kType: {
      VekMathPoint origin;
      VekMathVector first, second;
      static_cast<const VekPlane&>(surface).GetAxis(origin, first, second);
      way.axis_ = VekMathAxis(origin, first, second, first ^ second);
      way.isPlane_ = true;
      return way;
    }
    case VekCylinder::kType:
      way.major_ = static_cast<const VekCylinder&>(surface).GetRadius(), way.normal_[0] = 1;
      break;
    case VekCone::kType: {
      const VekCone& cone = static_cast<const VekCone&>(surface);
      way.major_ = cone.GetRadius();
      // In (distance from axis, height) the profile runs along (cos, sin) of the angle, and this
      // is the unit vector across it.
      way.normal_[0] = std::sin(cone.GetAngle()), way.normal_[1] = -std::cos(cone.GetAngle());
      break;
    }
    case VekSphere::kType:
      way.minor_ = static_cast<const VekSphere&>(surface).GetRadius();
      break;
    case VekTorus::kType:
      way.major_ = static_cast<const VekTorus&>(surface).GetMajorRadius();
      way.minor_ = static_cast<const VekTorus&>(surface).GetMinorRadius();
      break;
    default:
      return {};
  }
  static_cast<const VekCanonicalSurface&>(surface).GetAxis(way.axis_);
  return way;
}

VekWayPastShape::Height VekWayPastShape::GetHeight(const VekMathPoint& point) const {
  const VekMathVector from = point - axis_.GetOrigin(), up = axis_.GetThirdDirection();
  const double z = from * up;
  // A plane has no curvature, so an infinite reach makes the quadratic term in `MayBeNear` vanish.
  if (isPlane_) return {z, up, HUGE_VAL};
  if (minor_ > 0 && major_ == 0) {
    const double distance = from.Norm();
    // At the centre the slope is undefined and set to zero. The reach is zero there too, so
    // `MayBeNear` doesn't use that slope.
    return {distance - minor_, from * (distance > 0 ? 1 / distance : 0), distance};
  }
  const VekMathVector across = from - up * z;
  const double rho = across.Norm();
  const VekMathVector outwards = across * (rho > 0 ? 1 / rho : 0);
  if (minor_ == 0) return {normal_[0] * (rho - major_) + normal_[1] * z, outwards * normal_[0] + up * normal_[1], rho};
  // For radii 5 and 2 and a point 8 from the axis at height 4, the distance to the centre circle
  // is hypot(3, 4) = 5, the value 3 and the reach min(8, 5) = 5.
  const double distance = std::hypot(rho - major_, z), share = distance > 0 ? 1 / distance : 0;
  return {distance - minor_, outwards * ((rho - major_) * share) + up * (z * share), std::min(rho, distance)};
}

double VekWayPastShape::GetLeastDistance(double w) const {
  return std::fabs(GetHeight(curve_->EvalPoint(curve_->CreateParam(w))).value);
}

bool VekWayPastShape::IsLevel(double from, double to, double distance) const {
  // The equation of the shape is of the fourth degree at most: along a line or circle it has eight roots, or vanishes.
  constexpr int kSteps = 8;
  if (!bend_) return false;
  for (int i = 0; i <= kSteps; ++i)
    if (GetLeastDistance(std::lerp(from, to, double(i) / kSteps)) > distance) return false;
  return true;
}

bool VekWayPastShape::MayBeNear(const VekMathPoint& middle, const VekMathVector& way, double astray,
                                double distance) const {
  const Height height = GetHeight(middle);
  // A height can't change by more than the way travelled, which gives the first bound. While the
  // stretch keeps clear of the places without slope, a second order estimate may be tighter. For a
  // cylinder of radius 10, a middle 20 from the axis and a way of 4 across the slope, reach is 16
  // and the change 0.5 * 16 / 16 = 0.5 instead of 4.
  const double length = way.Norm() + astray, reach = height.reach - length;
  double change = length;
  if (reach > 0) change = std::min(change, std::fabs(height.slope * way) + astray + 0.5 * length * length / reach);
  return std::fabs(height.value) - change <= distance;
}

static constexpr int kMostSteps = 200;  // otherwise the caller searches

std::optional<double> VekWayPastShape::FindNear(double from, double to, double distance, double length) const {
  // This tests whether a bend is known, not whether it is zero: a line holds 0 and goes on below.
  if (!bend_) return FindNearPiece(from, to, distance, length);
  double step = to - from;
  for (int steps = 0; from < to; ++steps) {
    if (steps == kMostSteps) return {};
    step = std::min(step, to - from);
    const double half = 0.5 * step;
    VekMathPoint middle;
    VekMathVector along;
    curve_->Eval(curve_->CreateParam(from + half), VekCrvEvalCommand::EvalUpToFirstDerivative, &middle, &along);
    // A far stretch is passed and the next try is twice as long; a near one is halved until it is
    // short enough to report. The third argument bounds how far the curve leaves its tangent: with
    // radius 10 and half a step of 2 it is 0.5 * 4 / 10 = 0.2.
    if (!MayBeNear(middle, along * half, 0.5 * half * half * *bend_, distance))
      from += step, step *= 2;
    else if (step <= length)
      return from;
    else
      step = half;
  }
  return to;
}

std::optional<double> VekWayPastShape::FindNearPiece(double from, double to, double distance, double length) const {
  std::vector<int> waiting{VekCurvePieces::kAll};
  for (int steps = 0; !waiting.empty(); ++steps) {
    if (steps == kMostSteps) return {};
    const int index = waiting.back();
    waiting.pop_back();
    const auto [arc, local] = pieces_->GetStart(index);
    const double start = curve_->CreateParam(local, arc).GetParam();
    // Pieces are taken in rising order, so all those still waiting start later as well.
    if (start >= to) break;
    if (index >= 0) {
      const VekCurvePieces::Cell& cell = pieces_->GetCell(index);
      const double end = curve_->CreateParam(cell.high, arc).GetParam();
      if (end <= from || !MayBeNear(cell.c, cell.a, cell.b.Norm() + cell.d.Norm() + cell.rest, distance)) continue;
      if (end - start <= length) return start;
    }
    int parts[2];
    // Pushed backwards so that the first part is on top of the stack and is looked at next. The
    // early `break` depends on this order.
    for (int k = pieces_->Split(index, parts) - 1; k >= 0; --k) waiting.push_back(parts[k]);
  }
  return to;
}
