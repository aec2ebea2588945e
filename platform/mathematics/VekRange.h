/*
 * Interval arithmetic with middle and radius, in which results enclose all possible values apart
 * from rounding.
 */
#pragma once

#include <algorithm>
#include <cmath>

// A value known up to a radius: products take fewer multiplications than with both ends.
struct VekRange {
  double m, r;
  VekRange(double middle = 0, double radius = 0) : m(middle), r(radius) {}
  double GetLow() const { return m - r; }
  double GetHigh() const { return m + r; }
  void Join(const VekRange& other) {
    const double low = std::min(GetLow(), other.GetLow()), high = std::max(GetHigh(), other.GetHigh());
    m = 0.5 * (low + high), r = 0.5 * (high - low);
  }
};
inline VekRange operator+(VekRange a, VekRange b) { return {a.m + b.m, a.r + b.r}; }
// Radii add here too, so a range minus itself is not 0.
inline VekRange operator-(VekRange a, VekRange b) { return {a.m - b.m, a.r + b.r}; }
inline VekRange operator*(VekRange a, VekRange b) {
  // The radius covers the worst case: 2 ± 1 times 3 ± 1 gives 6 ± 6, though the true products span
  // 2 to 12.
  return {a.m * b.m, std::fabs(a.m) * b.r + a.r * (std::fabs(b.m) + b.r)};
}
inline VekRange operator*(double f, VekRange a) { return {f * a.m, std::fabs(f) * a.r}; }
