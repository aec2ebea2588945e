#pragma once

#include <limits>

// How far rounding may leave products of unit vectors from 0 and 1.
constexpr double kVekUnitNoise = 8 * std::numeric_limits<double>::epsilon();
