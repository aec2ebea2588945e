#pragma once

#include "VekMathSystem.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// Where a curve runs parallel to a surface below its foot point: (C - S) . Su = (C - S) . Sv = C' . N = 0, tangents and
// normal of unit length, in the unknowns (t, u, v). Borrows the coordinate functions.
class PELMORA_EXPORT VekMathSystemSingCrvSur : public VekMathSystem {
 public:
  VekMathSystemSingCrvSur(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionX* x,
                          const VekMathFunctionX* y, const VekMathFunctionX* z, const VekMathFunctionXY* X,
                          const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;

 private:
  const VekMathFunctionX* curve_[3];
  const VekMathFunctionXY* surface_[3];
};
