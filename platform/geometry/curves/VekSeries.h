#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathInterval.h"

// A truncated Taylor expansion in one variable: number k is the k-th derivative divided by k!. Written once for numbers
// and for intervals: over a stretch the same formulas give enclosures of all coefficients at once.
template <class T>
struct VekSeries {
  static constexpr int kHighestOrder = 5;
  T c[kHighestOrder + 1] = {};

  // Adds a multiple of the product of two expansions, up to an order.
  void AddProduct(int order, const VekSeries& a, const VekSeries& b, double factor = 1) {
    for (int k = 0; k <= order; ++k) {
      T sum = a.c[0] * b.c[k];
      for (int i = 1; i <= k; ++i) sum = sum + a.c[i] * b.c[k - i];
      c[k] = c[k] + factor * sum;
    }
  }
  VekSeries InverseRoot(int order) const {  // 1 / sqrt
    using std::sqrt;
    VekSeries r;
    const T inverse = Invert(c[0]);
    r.c[0] = Invert(sqrt(c[0]));
    for (int k = 1; k <= order; ++k) {
      T sum = T();
      for (int i = 1; i <= k; ++i) sum = sum + (0.5 * i - k) * (c[i] * r.c[k - i]);
      r.c[k] = (1. / k) * (sum * inverse);
    }
    return r;
  }

 private:
  static double Invert(double x) { return 1 / x; }
  static VekMathInterval Invert(const VekMathInterval& x) { return reciprocal(x); }
};

// Reduces enclosures over a stretch to those that follow from the values in its middle and the next coefficient. This
// is needed because interval arithmetic ignores that its operands vary together. `reach` is half the length.
inline void VekTighten(int order, VekSeries<VekMathInterval>& over, const VekSeries<double>& middle, double reach) {
  for (int k = order - 1; k >= 0; --k) {
    const VekMathInterval& next = over.c[k + 1];
    const double spread = (k + 1) * std::max(std::fabs(next.GetMin()), std::fabs(next.GetMax())) * reach;
    const double noise = 1e-14 * (std::fabs(middle.c[k]) + spread);
    const double low = std::max(over.c[k].GetMin(), middle.c[k] - spread - noise);
    const double high = std::min(over.c[k].GetMax(), middle.c[k] + spread + noise);
    if (low <= high) over.c[k] = VekMathInterval(low, high);
  }
}
