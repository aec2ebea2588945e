/*
 * Keeps the parameter of a circle an arc length when its radius changes, by scaling the limits
 * along.
 */
#include "VekCircle.h"

#include "VekMathCircle.h"

VekCircle::VekCircle(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                     const VekMathVector& second, double radius, double start, double end)
    : VekConic(holder, center, first, second, VekConicShape(VekConicShape::kCircle, radius, radius), start, end) {}

void VekCircle::SetRadius(double radius) {
  // Must be read before shape_ is replaced, as GetRadius takes the old radius from it. From radius
  // 2 to 3, a limit at 4 moves to 6, still angle 2.
  const double factor = radius / GetRadius(), low = limits_.GetLowParam(), high = limits_.GetHighParam();
  shape_ = VekConicShape(VekConicShape::kCircle, radius, radius);
  VekCrvLimits limits;
  limits.SetExtremities(low * factor, high * factor, GetParamReference());
  StoreLimits(limits);
  DefinitionChanged();
}

VekMathCurve* VekCircle::CreateMathCurve() const {
  return new VekMathCircle(center_, first_, second_, GetRadius(), 1 / GetRadius());
}
