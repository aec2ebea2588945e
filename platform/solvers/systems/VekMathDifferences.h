#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>

// Step of a central difference at x for a function that changes over lengths of about `scale`: balances the curvature
// of the function and the rounding of x, so that it also serves far from the origin.
inline double VekMathDifferenceStep(double x, double scale) {
  return scale * std::cbrt(3 * DBL_EPSILON * std::max(1.0, std::fabs(x) / scale));
}
