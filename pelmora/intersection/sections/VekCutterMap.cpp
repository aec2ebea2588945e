#include "VekCutterMap.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekDrawnPipe.h"
#include "VekMathConstants.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"

VekCutterMap::VekCutterMap(const VekSurface& surface, const VekNurbsShape* shape) {
  if (shape) {
    const bool isRound = shape->kind == VekNurbsShape::Ball || shape->kind == VekNurbsShape::Ring;
    profile_ = isRound                              ? Round
               : shape->kind == VekNurbsShape::Flat ? Flat
                                                    : Straight,
    radius_ = shape->majorRadius, origin_ = shape->origin;
    std::ranges::copy(shape->directions, directions_);
    slope_[0] = shape->sine, slope_[1] = shape->cosine;
    hasPoles_ = shape->kind == VekNurbsShape::Ball || shape->kind == VekNurbsShape::Cone;
    if (shape->kind == VekNurbsShape::Cone) tip_ = 0;
    around_ = static_cast<size_t>(shape->around), laws_ = shape->laws;
    for (const size_t k : {0, 1}) periods_[k] = laws_[k].GetPeriod();
    return;
  }
  const VekSurface& basic = *surface.GetBasicSurface();
  if (basic.IsATypeOf(VekPlane::kType)) {
    const auto& plane = static_cast<const VekPlane&>(basic);
    plane.GetAxis(origin_, directions_[0], directions_[1]);
    for (const int d : {0, 1}) maps_[d] = plane.GetMap(d + 1);
    return;
  }
  if (const std::optional<VekDrawnPipe> pipe = VekDrawnPipe::Find(basic)) {
    profile_ = Straight, slope_[1] = 1, origin_ = pipe->origin, around_ = pipe->isTurned ? 1 : 0;
    std::ranges::copy(pipe->directions, directions_);
    maps_[around_] = pipe->angle, maps_[1 - around_] = pipe->height;
    periods_[around_] = Vek2PI * pipe->angle.unit;
    return;
  }
  const auto& turned = static_cast<const VekCanonicalSurface&>(basic);
  origin_ = turned.GetAxis().GetOrigin();
  turned.GetAxis().GetDirections(directions_[0], directions_[1], directions_[2]);
  for (const int d : {0, 1}) maps_[d] = turned.GetMap(d + 1);
  periods_[0] = Vek2PI * maps_[0].unit;
  if (basic.IsATypeOf(VekCylinder::kType)) {
    profile_ = Straight, slope_[1] = 1;
  } else if (basic.IsATypeOf(VekCone::kType)) {
    const auto& cone = static_cast<const VekCone&>(basic);
    profile_ = Straight, radius_ = cone.GetRadius(), hasPoles_ = true;
    slope_[0] = std::cos(cone.GetAngle()), slope_[1] = std::sin(cone.GetAngle());
    tip_ = -radius_ * slope_[1] / slope_[0];
  } else if (basic.IsATypeOf(VekSphere::kType)) {
    profile_ = Round, hasPoles_ = true;
  } else {
    profile_ = Round, radius_ = static_cast<const VekTorus&>(basic).GetMajorRadius();
    periods_[1] = Vek2PI * maps_[1].unit;
  }
}

VekCutterMap::Number VekCutterMap::GetLength(const Number& a, const Number& b) {
  const double length = std::hypot(a.x, b.x), first = (a.x * a.first + b.x * b.first) / length;
  return {length, first,
          (a.first * a.first + b.first * b.first + a.x * a.second + b.x * b.second - first * first) / length};
}

std::array<VekCutterMap::Number, 3> VekCutterMap::GetHeights(const Motion& motion) const {
  std::array<Number, 3> heights;
  for (size_t k = 0; k < 3; ++k)
    heights[k] = {(motion.at - origin_) * directions_[k], motion.way * directions_[k], motion.bend * directions_[k]};
  return heights;
}

VekCutterMap::Jet VekCutterMap::Scale(const Number& first, const Number& second, bool isEnd) const {
  Jet jet;
  for (const size_t k : {0, 1}) {
    const Number& x = k == around_ ? first : second;
    if (laws_) {
      const Number law = laws_[k].Eval(x.x, isEnd ? -x.first : x.first);
      jet.at[k] = law.x, jet.way[k] = law.first * x.first;
      jet.bend[k] = law.first * x.second + law.second * x.first * x.first;
      continue;
    }
    jet.at[k] = maps_[k].ToParameter(x.x), jet.way[k] = x.first * maps_[k].unit, jet.bend[k] = x.second * maps_[k].unit;
  }
  return jet;
}

VekCutterMap::Jet VekCutterMap::Finish(const Number& angle, const Number& radius, const Number& height,
                                       bool isEnd) const {
  const Number away{radius.x - radius_, radius.first, radius.second};
  if (profile_ == Round) return Scale(angle, VekParameterLaw::GetAngle(away, height), isEnd);
  return Scale(angle,
               {slope_[0] * away.x + slope_[1] * height.x, slope_[0] * away.first + slope_[1] * height.first,
                slope_[0] * away.second + slope_[1] * height.second},
               isEnd);
}

VekCutterMap::Jet VekCutterMap::Derive(const Motion& motion, bool isEnd) const {
  const auto [x, y, z] = GetHeights(motion);
  if (profile_ == Flat) return Scale(x, y, isEnd);
  return z.x < tip_ ? Finish(VekParameterLaw::GetAngle(Turn(x), Turn(y)), Turn(GetLength(x, y)), z, isEnd)
                    : Finish(VekParameterLaw::GetAngle(x, y), GetLength(x, y), z, isEnd);
}

VekCutterMap::Jet VekCutterMap::DeriveInPole(const Motion& motion, bool isStart) const {
  const auto [x, y, z] = GetHeights(motion);
  // On the other half of a cone, radii are below 0.
  const double speed = std::hypot(x.first, y.first), way = isStart ? 1 : -1,
               sense = tip_ > -INFINITY && way * z.first < 0 ? -way : way;
  const Number angle{std::atan2(sense * y.first, sense * x.first),
                     (x.first * y.second - y.first * x.second) / (2 * speed * speed), 0},
      radius{0, sense * speed, sense * (x.first * x.second + y.first * y.second) / speed};
  return Finish(angle, radius, z, !isStart);
}

double VekCutterMap::GetWayToPole(const VekMathPoint& at) const {
  return hasPoles_ ? std::hypot((at - origin_) * directions_[0], (at - origin_) * directions_[1]) : INFINITY;
}

double VekCutterMap::GetStepToAxis(const VekMathPoint& at, const VekMathVector& unitWay) const {
  double square = 0, product = 0;
  for (const int d : {0, 1}) {
    const double part = unitWay * directions_[d];
    square += part * part, product += part * ((at - origin_) * directions_[d]);
  }
  return square > 0 ? -product / square : 0;
}
