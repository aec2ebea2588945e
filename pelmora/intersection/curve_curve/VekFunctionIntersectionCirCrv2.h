#pragma once

#include "VekMathCombinedFunctionX.h"
#include "VekMathParts.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"

// How far a point of a curve is from a circle, squared: g^2 + h^2 with the height h over the circle's plane and
// g = (|W|^2 - R^2) / 2R, |W| the distance from the circle's axis. It is a polynomial where the curve is one, vanishes
// on the circle alone and is the squared distance near it. The coordinate functions are borrowed.
class VekFunctionIntersectionCirCrv2 : public VekMathCombinedFunctionX {
 public:
  // The normal of the circle's plane has unit length.
  VekFunctionIntersectionCirCrv2(VekSoftwareConfiguration* configuration, const VekMathFunctionX* const* xyz,
                                 const VekMathPoint& centre, const VekMathVector& normal, double radius,
                                 const VekTolerance& tolerance);
  VekFunctionIntersectionCirCrv2(const VekFunctionIntersectionCirCrv2&) = default;
  VekFunctionIntersectionCirCrv2& operator=(const VekFunctionIntersectionCirCrv2&) = delete;

  const char* IsA() const override { return "VekFunctionIntersectionCirCrv2"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathCombinedFunctionX::Eval;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekFunctionIntersectionCirCrv2(*this); }

 private:
  VekMathParts<VekMathFunctionX> c_;  // x, y, z
  VekMathPoint centre_;
  VekMathVector normal_;
  double radius_;
  VekConfigurationRef configuration_;
};
