#pragma once

#include <algorithm>
#include <cmath>

#include "PelmoraExport.h"
#include "VekPooled.h"

// Two ends, kept as given: a reversed pair stays reversed (integration bounds and images rely on it); arithmetic and
// Contains expect them in order. (0, 0) by default, which also stands for an interval that does not exist.
//
// The arithmetic encloses: every operation rounds outward by at most two units in the last place an end, so that a
// search which discards boxes never loses a solution. Results are finite, never NaN. An end that is exactly 0 stays 0.
// Products below 1e-290, where doubles run out of digits, may round inward, but never across 0.
class PELMORA_EXPORT VekMathInterval : public VekPooled {
 public:
  constexpr VekMathInterval() : low_(0), high_(0) {}
  constexpr VekMathInterval(double low, double high) : low_(low), high_(high) {}

  constexpr double GetMin() const { return low_; }  // the first end, also of a reversed pair
  constexpr double GetMax() const { return high_; }
  void GetExtremities(double& low, double& high) const { low = low_, high = high_; }
  void Set(double low, double high) { low_ = low, high_ = high; }
  constexpr double Length() const { return high_ - low_; }
  constexpr double Middle() const { return 0.5 * low_ + 0.5 * high_; }
  constexpr int Contains(double x, double tol = 0) const { return x >= low_ - tol && x <= high_ + tol; }

  // The interval with its ends moved outward by the rounding error of one operation.
  static VekMathInterval Outward(double low, double high) {
    // The order of the arguments of min and max turns the NaN of an overflowed end into the largest number.
    low = std::max(-kLargest, std::min(kLargest, low - std::fabs(low) * kRounding));
    high = std::min(kLargest, std::max(-kLargest, high + std::fabs(high) * kRounding));
    return {low, high};
  }

 private:
  static constexpr double kRounding = 0x1p-52, kLargest = 0x1.fffffffffffffp1023;
  double low_, high_;
};

inline VekMathInterval operator+(const VekMathInterval& a, const VekMathInterval& b) {
  return VekMathInterval::Outward(a.GetMin() + b.GetMin(), a.GetMax() + b.GetMax());
}
inline VekMathInterval operator-(const VekMathInterval& a, const VekMathInterval& b) {
  return VekMathInterval::Outward(a.GetMin() - b.GetMax(), a.GetMax() - b.GetMin());
}
inline VekMathInterval operator-(const VekMathInterval& a) { return {-a.GetMax(), -a.GetMin()}; }
// Of independent factors: the lower end of an interval times itself may be negative. See square.
inline VekMathInterval operator*(const VekMathInterval& a, const VekMathInterval& b) {
  const double ll = a.GetMin() * b.GetMin(), lh = a.GetMin() * b.GetMax();
  const double hl = a.GetMax() * b.GetMin(), hh = a.GetMax() * b.GetMax();
  return VekMathInterval::Outward(std::min(std::min(ll, lh), std::min(hl, hh)),
                                  std::max(std::max(ll, lh), std::max(hl, hh)));
}
inline VekMathInterval operator*(double f, const VekMathInterval& a) {
  const double l = f * a.GetMin(), h = f * a.GetMax();
  return VekMathInterval::Outward(std::min(l, h), std::max(l, h));
}
inline VekMathInterval operator*(const VekMathInterval& a, double f) { return f * a; }
inline VekMathInterval operator+(const VekMathInterval& a, double x) {
  return VekMathInterval::Outward(a.GetMin() + x, a.GetMax() + x);
}
inline VekMathInterval operator+(double x, const VekMathInterval& a) { return a + x; }
inline VekMathInterval operator-(const VekMathInterval& a, double x) { return a + -x; }
inline VekMathInterval operator-(double x, const VekMathInterval& a) { return -a + x; }

// The true square: [0, ...] when 0 is inside.
inline VekMathInterval square(const VekMathInterval& a) {
  const double l = a.GetMin() * a.GetMin(), h = a.GetMax() * a.GetMax();
  return VekMathInterval::Outward(a.Contains(0) ? 0 : std::min(l, h), std::max(l, h));
}
// The negative part is cut off at 0.
inline VekMathInterval sqrt(const VekMathInterval& a) {
  return VekMathInterval::Outward(std::sqrt(std::max(0.0, a.GetMin())), std::sqrt(std::max(0.0, a.GetMax())));
}
// 1 / a; [-VekMathInfinite, VekMathInfinite] when 0 is inside.
PELMORA_EXPORT VekMathInterval reciprocal(const VekMathInterval& a);
