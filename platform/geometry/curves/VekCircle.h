#pragma once

#include "VekConic.h"

// A circle or arc: P(t) = C + R (cos(t/R) D1 + sin(t/R) D2), so t is an arc length. SetLimits makes an arc longer at
// its end, up to a whole turn, but not at its start: create another one for that.
class PELMORA_EXPORT VekCircle : public VekConic {
 public:
  static constexpr unsigned kType = 0x3310004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekCircle"; }
  VekCircle(VekGeoFactory* holder, const VekMathPlane& plane, double radius, double startAngle, double endAngle)
      : VekCircle(holder, plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), radius, startAngle,
                  endAngle) {}
  // Two orthogonal unit directions, taken as they are.
  VekCircle(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first, const VekMathVector& second,
            double radius, double startAngle, double endAngle);

  double GetRadius() const { return shape_.GetA(); }
  void SetRadius(double radius);  // the angles of all limits stay; what is built on it keeps its parameters

  int HasMathCurve() const override { return 1; }
  VekMathCurve* CreateMathCurve() const override;  // scale 1/R, shift 0
};
