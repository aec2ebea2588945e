#pragma once

#include <cmath>

// A number with its derivative by one variable: what is computed with it is derived along the way.
struct VekDual {
  double v = 0, d = 0;

  constexpr VekDual() = default;
  constexpr VekDual(double value, double derivative = 0) : v(value), d(derivative) {}
  friend constexpr VekDual operator+(const VekDual& a, const VekDual& b) { return {a.v + b.v, a.d + b.d}; }
  friend constexpr VekDual operator-(const VekDual& a, const VekDual& b) { return {a.v - b.v, a.d - b.d}; }
  friend constexpr VekDual operator*(const VekDual& a, const VekDual& b) { return {a.v * b.v, a.d * b.v + a.v * b.d}; }
  friend constexpr VekDual operator/(const VekDual& a, const VekDual& b) {
    return {a.v / b.v, (a.d - a.v / b.v * b.d) / b.v};
  }
  constexpr VekDual operator-() const { return {-v, -d}; }
};

inline VekDual sqrt(const VekDual& a) {
  const double root = std::sqrt(a.v);
  return {root, a.d / (2 * root)};
}
