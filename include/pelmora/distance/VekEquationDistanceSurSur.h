#pragma once

#include "VekMathCombinedFunctionRN.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathFunctionXY;

// The squared distance |P(u1, v1) - Q(u2, v2)|^2 of two surfaces in the variables (u1, v1, u2, v2), with exact
// derivatives. Borrows the coordinate functions.
class VekEquationDistanceSurSur : public VekMathCombinedFunctionRN {
 public:
  using VekMathCombinedFunctionRN::Eval;
  VekEquationDistanceSurSur(VekSoftwareConfiguration*, const VekMathFunctionXY* x1, const VekMathFunctionXY* y1,
                            const VekMathFunctionXY* z1, const VekMathFunctionXY* x2, const VekMathFunctionXY* y2,
                            const VekMathFunctionXY* z2);

  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override;
  VekMathFunctionRN* Duplicate() const override { return new VekEquationDistanceSurSur(*this); }

 private:
  const VekMathFunctionXY* surfaces_[2][3];
  VekConfigurationRef configuration_;
};
