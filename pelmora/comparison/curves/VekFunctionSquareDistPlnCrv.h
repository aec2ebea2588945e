#pragma once

#include "VekMathCombinedFunctionX.h"
#include "VekMathPlane.h"

// The squared distance from the point C(t) of a curve to a plane. The coordinate functions are borrowed.
class VekFunctionSquareDistPlnCrv : public VekMathCombinedFunctionX {
 public:
  VekFunctionSquareDistPlnCrv(const VekMathFunctionX* const* xyz, const VekMathPlane& plane,
                              const VekTolerance& tolerance);
  const char* IsA() const override { return "VekFunctionSquareDistPlnCrv"; }
  bool IsOption(int options) const override { return (options & ~7) == 0; }
  using VekMathCombinedFunctionX::Eval;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekFunctionSquareDistPlnCrv(*this); }

 private:
  const VekMathFunctionX* c_[3];
  VekMathPoint origin_;
  VekMathVector normal_;
};
