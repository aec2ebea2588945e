#pragma once

#include "VekBlendNumber.h"
#include "VekMathNxNFullMatrix.h"

// The values of a formula's conditions, and their Jacobian; either may be null.
template <int Conditions, class Formula>
void VekEvalFormula(const Formula& formula, const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!J) return formula(x, f);
  constexpr int kUnknowns = Formula::kUnknowns;
  using Real = VekGradient<kUnknowns>;
  Real unknowns[kUnknowns], values[Conditions];
  for (int k = 0; k < kUnknowns; ++k) unknowns[k].value = x[k], unknowns[k].d[k] = 1;
  formula(unknowns, values);
  for (int i = 0; i < Conditions; ++i) {
    if (f) f[i] = values[i].value;
    for (int k = 0; k < kUnknowns; ++k) J->SetCoef(i, k, values[i].d[k]);
  }
}
