#pragma once

#include <algorithm>

// The shortest step along a way that quintics follow within a tolerance. Shorter ones lead nowhere, unless the way is
// so long that they follow its bends.
inline double VekGetLeastStep(double way, double tolerance) {
  constexpr double kOfWay = 1e-4, kShort = 1000;  // tolerances
  return std::min(kOfWay * way, kShort * tolerance);
}
