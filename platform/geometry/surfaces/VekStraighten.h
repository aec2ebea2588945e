#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathAxis.h"

// An axis system with right angles, about the same third direction. Directions that were typed, or lead to the contacts
// of typed surfaces, have few decimals; a pipe would not be round, and a turned surface would miss its profile.
inline VekMathAxis VekStraighten(const VekMathAxis& axis) {
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  if (std::max({std::fabs(x * y), std::fabs(y * z), std::fabs(z * x)}) <= 1e-12) return axis;
  const VekMathVector second = (z ^ x) * ((z ^ x) * y < 0 ? -1 : 1);
  return {axis.GetOrigin(), x - z * (x * z), second, z};
}
