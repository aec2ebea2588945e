#pragma once

#include "VekConic.h"

// An ellipse or an arc of one: P = C + a cos x D1 + b sin x D2 with t = sqrt(a^2 + b^2) x.
class PELMORA_EXPORT VekEllipse : public VekConic {
 public:
  static constexpr unsigned kType = 0x3320004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekEllipse"; }
  VekEllipse(VekGeoFactory* holder, const VekMathPlane& plane, double a, double b, double startAngle, double endAngle)
      : VekEllipse(holder, plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), a, b, startAngle,
                   endAngle) {}
  // Two orthogonal unit directions, taken as they are.
  VekEllipse(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first, const VekMathVector& second,
             double a, double b, double startAngle, double endAngle);

  void GetRadii(double& a, double& b) const { a = shape_.GetA(), b = shape_.GetB(); }
};
