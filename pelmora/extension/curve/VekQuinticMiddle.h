#pragma once

#include <algorithm>

// The value half way, over a length h, of the quintic that has a value and two derivatives at either end.
inline double VekQuinticMiddle(double h, double a, double a1, double a2, double b, double b1, double b2) {
  return (a + b) / 2 + 5 * h * (a1 - b1) / 32 + h * h * (a2 + b2) / 64;
}

// The shortest step along a way that such quintics follow within a tolerance. Shorter ones lead nowhere, unless the way
// is so long that they follow its bends.
inline double VekGetLeastStep(double way, double tolerance) {
  constexpr double kOfWay = 1e-4, kShort = 1000;  // tolerances
  return std::min(kOfWay * way, kShort * tolerance);
}
