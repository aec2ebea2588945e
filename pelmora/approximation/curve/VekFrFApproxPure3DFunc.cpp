/*
 * Evaluates a list of functions at one parameter into flat arrays, one entry per function; the
 * side plays no part.
 */
#include "VekFrFApproxPure3DFunc.h"

#include "VekMathFunctionX.h"

void VekFrFApproxPure3DFunc::Eval(double t, Side, double* value, double* first, double* second) {
  for (size_t k = 0; k < functions_.size(); ++k) {
    value[k] = functions_[k]->Eval(t);
    if (first) first[k] = functions_[k]->EvalFirstDeriv(t);
    if (second) second[k] = functions_[k]->EvalSecondDeriv(t);
  }
}
