/*
 * Gets a single value or derivative from the combined evaluation, requesting one order and passing
 * null for the other outputs.
 */
#include "VekMathCombinedFunctionRN.h"

#include "VekMathSmallArray.h"

double VekMathCombinedFunctionRN::Eval(const double* x) const {
  double f = 0;
  Eval(x, VekEvalValue, &f, nullptr, nullptr);
  return f;
}

double VekMathCombinedFunctionRN::EvalFirstDeriv(const int& i, const double* x) const {
  if (i < 0 || i >= _NbVariables) return 0;
  VekMathSmallArray<double, 4> gradient(_NbVariables);
  Eval(x, VekEvalFirst, nullptr, gradient.Data(), nullptr);
  return gradient[i];
}

double VekMathCombinedFunctionRN::EvalSecondDeriv(const int& i, const int& j, const double* x) const {
  const int n = _NbVariables;
  if (i < 0 || i >= n || j < 0 || j >= n) return 0;
  // The whole Hessian is computed for one entry, so callers needing several should use the
  // combined call.
  VekMathSmallArray<double, 16> hessian(n * n);
  Eval(x, VekEvalSecond, nullptr, nullptr, hessian.Data());
  return hessian[n * i + j];
}
