/*
 * Turns a curve's place, speed and bend in space into the two parameters of a simple surface, by
 * the chain rule. The constructor reduces the surface to a frame, a profile and one map or law for
 * each parameter. Derive takes heights along the frame and makes an angle and a radius of them;
 * Finish turns radius and height into the way along the profile, and Scale applies the maps. A
 * plane goes from its heights straight to Scale, and DeriveInPole stands in for Derive where the
 * radius is 0.
 */
#include "VekCutterMap.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekMathConstants.h"

VekCutterMap::VekCutterMap(const VekSurface& surface, const VekNurbsShape* shape) {
  const std::optional<VekExactShape> exact = shape ? std::nullopt : VekExactShape::Find(surface);
  // Without a NURBS shape, the surface must be one that VekExactShape::Find recognizes, since the
  // result is used unchecked.
  const VekSimpleShape& own = shape ? static_cast<const VekSimpleShape&>(*shape) : *exact;
  using Shape = VekSimpleShape;
  const bool isRound = own.kind == Shape::Ball || own.kind == Shape::Ring;
  profile_ = isRound ? Round : own.kind == Shape::Flat ? Flat : Straight;
  origin_ = own.origin, radius_ = own.majorRadius, slope_[0] = own.sine, slope_[1] = own.cosine;
  std::ranges::copy(own.directions, directions_);
  hasPoles_ = own.kind == Shape::Ball || own.kind == Shape::Cone;
  if (own.kind == Shape::Cone) tip_ = 0;
  around_ = static_cast<size_t>(own.around);
  if (shape) {
    laws_ = shape->laws;
    for (const size_t k : {0, 1}) periods_[k] = laws_[k].GetPeriod();
    return;
  }
  std::ranges::copy(exact->maps, maps_);
  if (own.kind != Shape::Flat) periods_[around_] = Vek2PI * maps_[around_].unit;
  if (own.kind == Shape::Ring) periods_[1 - around_] = Vek2PI * maps_[1 - around_].unit;
}

VekCutterMap::Number VekCutterMap::GetLength(const Number& a, const Number& b) {
  // From L² = a² + b²: with a = {3, 1, 0} and b = {4, 0, 0} this gives 5, 0.6 and 0.128. On the
  // axis the derivatives become 0 / 0, so curves there need DeriveInPole.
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
      // The sign of the speed tells the law from which side the value is approached, which matters
      // where its slope leaps.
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
  // Only a cone has a finite tip. Turned values give the other half the angle of the opposite
  // ruling and a radius below 0, so a straight line through the tip keeps its angle.
  return z.x < tip_ ? Finish(VekParameterLaw::GetAngle(Turn(x), Turn(y)), Turn(GetLength(x, y)), z, isEnd)
                    : Finish(VekParameterLaw::GetAngle(x, y), GetLength(x, y), z, isEnd);
}

VekCutterMap::Jet VekCutterMap::DeriveInPole(const Motion& motion, bool isStart) const {
  const auto [x, y, z] = GetHeights(motion);
  // On the other half of a cone, radii are below 0.
  const double speed = std::hypot(x.first, y.first), way = isStart ? 1 : -1,
               sense = tip_ > -INFINITY && way * z.first < 0 ? -way : way;
  // Beside the pole, x is about x' t + x'' t² / 2, and so is y; the angle and its speed are the
  // limits for t = 0, hence the 2. An arriving curve comes from the side opposite to its way, with
  // a shrinking radius. The speed across the axis must not be 0.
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
  // Across the axis only: from (3, 1) by the way (-0.6, 0) it is 1.8 / 0.36 = 5. A way along the
  // axis gets no nearer, so the step is 0.
  return square > 0 ? -product / square : 0;
}
