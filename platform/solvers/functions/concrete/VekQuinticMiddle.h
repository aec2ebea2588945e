#pragma once

#include <algorithm>
#include <cmath>

// Half way along a quintic that has the values and two derivatives of a curve at both ends of a stretch, h apart. T is
// a number or a vector.
template <class T>
struct VekQuinticMiddle {
  T value, slope;

  VekQuinticMiddle(double h, const T& a, const T& a1, const T& a2, const T& b, const T& b1, const T& b2)
      : value((a + b) * 0.5 + (a1 - b1) * (5 * h / 32) + (a2 + b2) * (h * h / 64)),
        slope((b - a) * (15 / (8 * h)) - (a1 + b1) * (7. / 16) + (b2 - a2) * (h / 32)) {}
};

// How far such a quintic strays from its curve, by how much their values and slopes differ half way. One that strays to
// both sides alike, as on a wave, meets the curve there.
inline double VekGetStray(double h, double value, double slope) {
  constexpr double kOfSlope = 0.119;  // the most of 64 s^3 (1 - s)^3 (s - 1/2)
  return std::max(value, kOfSlope * std::fabs(h) * slope);
}
