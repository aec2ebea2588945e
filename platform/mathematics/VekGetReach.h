#pragma once

#include "VekTolerance.h"

// Rounding must not decide what is found: a moved or turned model would get another answer.

// Distances that differ by less are equal but for rounding.
inline double VekGetRoundingOfDistances(const VekTolerance& model) {
  constexpr double kRounding = 1e-7;  // resolutions
  return kRounding * model.Resolution();
}

// How far to search for all that is no farther away than a bound, also for what is exactly that far away.
inline double VekGetReach(double bound, const VekTolerance& model) { return bound + VekGetRoundingOfDistances(model); }
