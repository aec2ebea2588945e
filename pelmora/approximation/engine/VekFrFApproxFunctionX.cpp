/*
 * Supplies the defaults for a function to be approximated: values evaluated one by one, each for
 * the stretch that starts there, and the Euclidean distance.
 */
#include "VekFrFApproxFunctionX.h"

#include <cmath>

void VekFrFApproxFunctionX::EvalAt(int n, const double* t, double* values) {
  const int dimension = GetDimension();
  // At dimension 3, row 2 begins at values[6].
  for (int i = 0; i < n; ++i) Eval(t[i], kStart, values + i * dimension, nullptr, nullptr);
}

double VekFrFApproxFunctionX::Distance(int /*component*/, const double* a, const double* b) const {
  double sum = 0;
  for (int k = 0; k < GetComponentDimension(); ++k) sum += (a[k] - b[k]) * (a[k] - b[k]);
  return std::sqrt(sum);
}
