#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathNxNFullMatrix.h"

// Step of a central difference at x for a function that changes over lengths of about `scale`: balances the curvature
// of the function and the rounding of x, so that it also serves far from the origin.
inline double VekMathDifferenceStep(double x, double scale) {
  return scale * std::cbrt(3 * DBL_EPSILON * std::max(1.0, std::fabs(x) / scale));
}

// The Jacobian by central differences of `rows` functions of n unknowns, at most kRoom, that eval(x, f) computes.
template <int kRoom, class Eval>
void VekMathDifferenceJacobian(int n, int rows, const double* x, double scale, const Eval& eval,
                               VekMathNxNFullMatrix& J) {
  double at[kRoom], plus[kRoom], minus[kRoom];
  std::copy_n(x, n, at);
  for (int k = 0; k < n; ++k) {
    const double h = VekMathDifferenceStep(x[k], scale);
    const double high = x[k] + h, low = x[k] - h;
    at[k] = high;
    eval(at, plus);
    at[k] = low;
    eval(at, minus);
    at[k] = x[k];
    for (int i = 0; i < rows; ++i) J.SetCoef(i, k, (plus[i] - minus[i]) / (high - low));
  }
}
