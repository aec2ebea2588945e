#pragma once

#include "VekMathFunctionRN.h"

// Base of the functions of n variables that compute all orders together: the single ones follow from that.
class PELMORA_EXPORT VekMathCombinedFunctionRN : public VekMathFunctionRN {
 public:
  using VekMathFunctionRN::Eval;
  using VekMathFunctionRN::EvalFirstDeriv;
  using VekMathFunctionRN::EvalSecondDeriv;
  using VekMathFunctionRN::VekMathFunctionRN;
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override = 0;
  double Eval(const double* x) const override;
  double EvalFirstDeriv(const int& i, const double* x) const override;
  double EvalSecondDeriv(const int& i, const int& j, const double* x) const override;
};
