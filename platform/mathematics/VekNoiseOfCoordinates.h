#pragma once

#include <limits>

// The rounding error that differences of coordinates carry, as a part of the largest of them.
inline constexpr double kVekNoiseOfCoordinates = 16 * std::numeric_limits<double>::epsilon();
