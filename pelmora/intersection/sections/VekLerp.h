#pragma once

#include <array>
#include <cmath>

// The place at a share of the way between two others, given by two parameters.
inline std::array<double, 2> VekLerp(const std::array<double, 2>& from, const std::array<double, 2>& to, double share) {
  return {std::lerp(from[0], to[0], share), std::lerp(from[1], to[1], share)};
}
