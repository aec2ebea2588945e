#pragma once

#include "VekMathCombinedFunctionX.h"

// The function a (x^2 + y^2) - b z^2 - c z - d along a curve (x(t), y(t), z(t)). It is 0 where the curve meets a
// quadric of revolution about the z axis. Normalises the coefficients. Borrows the functions.
class PELMORA_EXPORT VekLineRevolEquationX : public VekMathCombinedFunctionX {
 public:
  VekLineRevolEquationX(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x, const VekMathFunctionX* y,
                        const VekMathFunctionX* z, double a, double b, double c, double d,
                        const VekTolerance& tolerance);
  const char* IsA() const override { return "VekLineRevolEquationX"; }
  bool IsOption(int options) const override;

  using VekMathCombinedFunctionX::Eval;
  void Eval(const double& t, int options, double* f, double* first, double* second) const override;
  VekMathFunctionX* Duplicate() const override { return new VekLineRevolEquationX(*this); }

 private:
  const VekMathFunctionX* xyz_[3];
  double a_, b_, c_, d_;
};
