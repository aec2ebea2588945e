#include "VekMathCombinedFunctionX.h"

double VekMathCombinedFunctionX::Eval(const double& t) const {
  double f;
  Eval(t, 1, &f, nullptr, nullptr);
  return f;
}

double VekMathCombinedFunctionX::EvalFirstDeriv(const double& t) const {
  double df;
  Eval(t, 2, nullptr, &df, nullptr);
  return df;
}

double VekMathCombinedFunctionX::EvalSecondDeriv(const double& t) const {
  double d2f;
  Eval(t, 4, nullptr, nullptr, &d2f);
  return d2f;
}
