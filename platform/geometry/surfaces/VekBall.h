#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekMathInterval.h"

// A number with the largest possible error: over a rectangle, the value in its middle and the most that it can differ
// from that. For long chains of formulas this is cheaper than intervals and no wider, because the middle is exact. A
// reach of VekMathInfinite or more means that nothing is known.
struct VekBall {
  double middle = 0, reach = 0;

  VekBall() = default;
  VekBall(double value) : middle(value) {}
  VekBall(double value, double away) : middle(value), reach(away) {}
  VekBall(double value, const VekMathInterval& range)
      : middle(value), reach(std::max(range.GetMax() - value, value - range.GetMin())) {}
  VekMathInterval GetInterval() const {
    if (!(std::fabs(middle) + reach < VekMathInfinite)) return {-VekMathInfinite, VekMathInfinite};
    return VekMathInterval::Outward(middle - reach, middle + reach);
  }
  double GetSize() const { return std::fabs(middle) + reach; }

  static constexpr double kRounding = 0x1p-51;
};

inline VekBall operator-(const VekBall& a) { return {-a.middle, a.reach}; }
inline VekBall operator+(const VekBall& a, const VekBall& b) {
  const double sum = a.middle + b.middle;
  return {sum, a.reach + b.reach + VekBall::kRounding * std::fabs(sum)};
}
inline VekBall operator-(const VekBall& a, const VekBall& b) { return a + -b; }
inline VekBall operator*(const VekBall& a, const VekBall& b) {
  const double size = std::fabs(a.middle), product = a.middle * b.middle;
  return {product,
          (size + a.reach) * b.reach + a.reach * std::fabs(b.middle) + VekBall::kRounding * std::fabs(product)};
}
inline VekBall operator*(double f, const VekBall& a) { return VekBall(f) * a; }
