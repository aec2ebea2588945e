/*
 * Implements both overloads by allocating the matching combination class, so callers can build
 * sums knowing just the base types.
 */
#include "CreateCombination.h"

#include "VekMathCombinationX.h"
#include "VekMathCombinationXY.h"

VekMathFunctionX* CreateCombination(int n, const VekMathFunctionX* const* f, const double* c, double constant) {
  return new VekMathCombinationX(n, f, c, constant);
}

VekMathFunctionXY* CreateCombination(int n, const VekMathFunctionXY* const* f, const double* c, double constant) {
  return new VekMathCombinationXY(n, f, c, constant);
}
