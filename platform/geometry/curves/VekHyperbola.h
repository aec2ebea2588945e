#pragma once

#include "VekConic.h"

// One branch of a hyperbola: P = O + a cosh x D1 + b sinh x D2 with t = sqrt(a^2 + b^2) x.
class PELMORA_EXPORT VekHyperbola : public VekConic {
 public:
  static constexpr unsigned kType = 0x3330004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekHyperbola"; }
  VekHyperbola(VekGeoFactory* holder, const VekMathPlane& plane, double a, double b, double start, double end)
      : VekHyperbola(holder, plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), a, b, start,
                     end) {}
  // Two orthogonal unit directions, taken as they are.
  VekHyperbola(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
               const VekMathVector& second, double a, double b, double start, double end);

  void GetRadii(double& a, double& b) const { a = shape_.GetA(), b = shape_.GetB(); }
};
