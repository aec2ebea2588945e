/*
 * Computes the feet of a whole piece of a curve on a plane or a canonical surface, without
 * iteration. The constructor reduces the surface to a frame, a meridian and the maps to its
 * parameters; Find then takes the foot of the middle of the piece and bounds how far the feet of
 * its other points can be from it. Has must be true for the surface before an object is built,
 * because the constructor casts whatever is not a plane to a canonical surface.
 */
#include "VekClosedFeet.h"

#include <cmath>
#include <numbers>

#include "VekCanonicalSurface.h"
#include "VekCone.h"
#include "VekPlane.h"
#include "VekTorus.h"

using std::numbers::pi;

bool VekClosedFeet::Has(const VekSurface& basic) {
  return basic.IsATypeOf(VekPlane::kType) || basic.IsATypeOf(VekCanonicalSurface::kType);
}

VekClosedFeet::VekClosedFeet(const VekSurface& basic, double near) : near_(near) {
  if (basic.IsATypeOf(VekPlane::kType)) {
    const auto& plane = static_cast<const VekPlane&>(basic);
    plane.GetAxis(origin_, x_, y_);
    map_[0] = &plane.GetMap(1), map_[1] = &plane.GetMap(2);
    isPlane_ = true;
    return;
  }
  const auto& turned = static_cast<const VekCanonicalSurface&>(basic);
  const VekMathAxis axis = turned.GetAxis();
  origin_ = axis.GetOrigin();
  axis.GetDirections(x_, y_, z_);
  map_[0] = &turned.GetMap(1), map_[1] = &turned.GetMap(2);
  period_[0] = 2 * pi * std::fabs(map_[0]->unit);
  // One branch for each half-plane through the axis. A torus doubles them: odd branches take the
  // opposite half-plane, those above 1 the far side of the tube.
  branches_ = 2;
  if (basic.IsATypeOf(VekCone::kType)) {
    const auto& cone = static_cast<const VekCone&>(basic);
    r0_ = cone.GetRadius(), cosine_ = std::cos(cone.GetAngle()), sine_ = std::sin(cone.GetAngle());
  } else if (basic.IsATypeOf(VekTorus::kType)) {
    r0_ = static_cast<const VekTorus&>(basic).GetMajorRadius();
    period_[1] = 2 * pi * std::fabs(map_[1]->unit);
    isRound_ = true, branches_ = 4;
  } else {
    isRound_ = basic.GetType() == VekSphereType;
  }
}

// A piece at distance 3 that reaches 2 along and 1 across is seen under at most atan2(1, 1), or 45
// degrees. If it may come as close as near_, nothing is known about the angle.
double VekClosedFeet::GetAngle(const Spread& spread, double distance) const {
  const double least = distance - spread.along;
  return least > near_ ? std::atan2(spread.across, least) : HUGE_VAL;
}

VekClosedFeet::Feet VekClosedFeet::Find(int branch, const VekCurvePieces::Cell& piece) const {
  const auto getReach = [&](const VekMathVector& direction) {
    return std::fabs(piece.a * direction) + std::fabs(piece.b * direction) + std::fabs(piece.d * direction) +
           piece.rest * direction.Norm();
  };
  const VekMathVector from = piece.c - origin_;
  if (isPlane_)
    return {{map_[0]->ToParameter(from * x_), map_[1]->ToParameter(from * y_)},
            {std::fabs(map_[0]->unit) * getReach(x_), std::fabs(map_[1]->unit) * getReach(y_)},
            HUGE_VAL};

  // A sphere has one foot on either side of its centre; the others have those of both half-planes through the axis.
  const bool isSphere = isRound_ && r0_ == 0, isOpposite = branch % 2 != 0;
  const double x = from * x_, y = from * y_, z = from * z_, rho = std::hypot(x, y);
  const VekMathVector out = rho > 0 ? (x * x_ + y * y_) / rho : x_, around = rho > 0 ? (x * y_ - y * x_) / rho : y_;
  // With rho 5, along 1 and across 3, a point may be 4 out and 3 aside, so 5 from the axis instead
  // of 4. The bulge below gives 9 / 8, which covers this difference of 1.
  const Spread turn{getReach(out), getReach(around)};
  const double theta = std::atan2(y, x) + (isOpposite ? pi : 0);
  // Points outside the half-plane of the middle are this much farther from the axis than their images in it.
  const double bulge =
      turn.along < rho ? turn.across * turn.across / (2 * (rho - turn.along)) : turn.along + turn.across;
  Feet feet{{map_[0]->ToParameter(theta), 0}, {std::fabs(map_[0]->unit) * GetAngle(turn, rho), 0}, 0};
  feet.away = rho + turn.along + turn.across;

  // The opposite half-plane counts the distance from the axis as negative: rho 2 and r0 5 give r =
  // -7. A sphere is excepted, as its second foot comes from the sign of z below.
  const double side = isOpposite && !isSphere ? -1 : 1, r = side * rho - r0_;
  double w, spread;
  if (isRound_) {
    const double distance = std::hypot(r, z), c = distance > 0 ? r / distance : 1, s = distance > 0 ? z / distance : 0;
    const Spread turned{getReach(side * c * out + s * z_) + std::fabs(c) * bulge,
                        getReach(c * z_ - side * s * out) + std::fabs(s) * bulge};
    const double beyond = distance + turned.along + turned.across;
    feet.away = isSphere ? beyond : std::min(feet.away, beyond);
    w = isSphere && isOpposite ? std::atan2(-z, rho) : std::atan2(z, r) + (branch > 1 ? pi : 0);
    spread = GetAngle(turned, distance);
  } else {
    w = r * cosine_ + z * sine_;
    spread = getReach(side * cosine_ * out + sine_ * z_) + std::fabs(cosine_) * bulge;
  }
  feet.uv[1] = map_[1]->ToParameter(w), feet.spread[1] = std::fabs(map_[1]->unit) * spread;
  return feet;
}
