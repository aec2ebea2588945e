#pragma once

#include <vector>

#include "VekCreasedDescent.h"
#include "VekGetReach.h"

// Several pairs of places may be equally near, or equally far. Rounding must not choose the one that is told: a moved
// or turned model would get another one. The first one by its parameters is told.

// Places behind this value come later than the given one.
double VekGetLastBefore(double value, const VekCreasedDescent::Variable& variable);
// Whether a pair of places comes before another one. Of two surfaces, it does not matter which is the first one.
bool VekComesFirst(const double* places, const double* others,
                   const std::vector<VekCreasedDescent::Variable>& variables);
// The same for two places on one surface. `widths`: of the ranges of its parameters.
bool VekComesFirst(const double place[2], const double other[2], const double widths[2]);
