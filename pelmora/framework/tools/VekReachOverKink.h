#pragma once

#include <cmath>

// An arc may lead over a place where its curve changes its way, for one of length 1, by `kink`, and its bend by `jump`,
// as rounding and lines between patches do. Returns how far to both sides, so that it leaves the curve by `most`. The
// longer it is, the less it bends.
inline double VekGetReachOverKink(double kink, double jump, double most) {
  const double first = 3. / 16 * kink, second = jump / 16;  // the arc is off by these, times its reach and its square
  return 2 * most / (first + std::sqrt(first * first + 4 * second * most));
}
