/*
 * Gets each single order from the combined evaluation, which must write the requested output
 * because the local variables start out unset.
 */
#include "VekMathCombinedFunctionX.h"

double VekMathCombinedFunctionX::Eval(const double& t) const {
  double f;
  Eval(t, VekEvalValue, &f, nullptr, nullptr);
  return f;
}

double VekMathCombinedFunctionX::EvalFirstDeriv(const double& t) const {
  double df;
  Eval(t, VekEvalFirst, nullptr, &df, nullptr);
  return df;
}

double VekMathCombinedFunctionX::EvalSecondDeriv(const double& t) const {
  double d2f;
  Eval(t, VekEvalSecond, nullptr, nullptr, &d2f);
  return d2f;
}
