/*
 * Measures how high the centre for the place w lies above the plane of centres, by its product
 * with the plane's normal less the offset. The normal is constant, so the same product turns the
 * centre's speed into the derivative.
 */
#include "VekConstantFilletInitFunctionX.h"

#include "VekConstantFilletInitSystem.h"

double VekConstantFilletInitFunctionX::Eval(const double& w) const {
  return system_.EvalCentre(w, nullptr) * normal_ - offset_;
}

double VekConstantFilletInitFunctionX::EvalFirstDeriv(const double& w) const {
  VekMathVector derivative;
  system_.EvalCentre(w, &derivative);
  return derivative * normal_;
}

void VekConstantFilletInitFunctionX::Eval(const double& w, int options, double* f, double* df, double* d2f) const {
  VekMathVector derivative;
  // Without VekEvalFirst the derivative is not computed; it is read below under the same flag.
  const VekMathVector centre = system_.EvalCentre(w, options & VekEvalFirst ? &derivative : nullptr);
  if (options & VekEvalValue && f) *f = centre * normal_ - offset_;
  if (options & VekEvalFirst && df) *df = derivative * normal_;
  if (options & VekEvalSecond && d2f) *d2f = EvalSecondDeriv(w);
}
