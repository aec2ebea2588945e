#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekTolerance.h"

// The three ways in which values are compared with their own magnitude in view.

// |a - b| <= max(|a|, |b|) * relative epsilon of the default tolerance + absolute
inline bool VekIsEqual(double a, double b, double absolute) {
  return std::fabs(a - b) <= std::max(std::fabs(a), std::fabs(b)) * 1e-12 + absolute;
}
// |a - b| <= (|a| + scale) * relative epsilon
inline bool VekIsEqualAtScale(double a, double b, const VekTolerance& tolerance) {
  return std::fabs(a - b) <= (std::fabs(a) + tolerance.Scale()) * tolerance.RelativeEpsilon();
}
// |a - b| <= (max(|a|, |b|) + 1) * relative epsilon of the default tolerance
inline bool VekIsEqualNumber(double a, double b) {
  return std::fabs(a - b) <= (std::max(std::fabs(a), std::fabs(b)) + 1) * 1e-12;
}

// The gap below which two parallel forms (planes, lines) without a tolerance of their own are one: what coordinates of
// this magnitude are trusted to, and near the origin what is left of coordinates that cancelled.
constexpr double VekSamePlaceGap(double magnitude) { return 1e-9 * magnitude + VekHardTol(1e-10); }
