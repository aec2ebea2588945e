#pragma once

#include <limits>

// The largest rounding error of products of unit vectors, which should be 0 or 1.
constexpr double kVekUnitNoise = 8 * std::numeric_limits<double>::epsilon();
