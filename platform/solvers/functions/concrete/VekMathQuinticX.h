#pragma once

#include "VekMathPolynomX.h"

// The polynomial of most curve arcs.
class PELMORA_EXPORT VekMathQuinticX : public VekMathPolynomX {
 public:
  VekMathQuinticX();  // zero
  explicit VekMathQuinticX(const double c[6], double origin = 0.0);
  // Value, first and second derivative at 0 and at `length`; see VekMathHermiteQuintic.
  VekMathQuinticX(double f0, double d0, double s0, double f1, double d1, double s1, double length);
  const char* IsA() const override { return "VekMathQuinticX"; }
  void SetCoefficients(const double c[6]);
  using VekMathPolynomX::GetCoefficients;
  void GetCoefficients(double c[6]) const;
  using VekMathPolynomX::Eval;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathFunctionX* Duplicate() const override;
};
