#pragma once

#include "VekMathCombinedFunctionRN.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// The squared distance |C(t) - S(u, v)|^2 of a curve and a surface in the variables (t, u, v), with exact derivatives.
// Borrows the coordinate functions.
class VekEquationDistanceCrvSur : public VekMathCombinedFunctionRN {
 public:
  using VekMathCombinedFunctionRN::Eval;
  VekEquationDistanceCrvSur(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionX* cx,
                            const VekMathFunctionX* cy, const VekMathFunctionX* cz, const VekMathFunctionXY* sx,
                            const VekMathFunctionXY* sy, const VekMathFunctionXY* sz);
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override;
  VekMathFunctionRN* Duplicate() const override { return new VekEquationDistanceCrvSur(*this); }

 private:
  const VekMathFunctionX* curve_[3];
  const VekMathFunctionXY* surface_[3];
};
