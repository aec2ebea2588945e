/*
 * Replaces a costly function by polynomials on equal cells. Interpolate doubles the cell count
 * from 1 to 32 until every cell passes its check, and leaves cells empty if none of these counts
 * does. GetBernstein then cuts the piece for an interval out of one cell.
 */
#include "VekFunctionCells.h"

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekMathFunctionX.h"

VekFunctionCells VekFunctionCells::Interpolate(const VekMathFunctionX& f, double low, double high, double unit) {
  // Degree 11: equations may still square such a form. An error this small against the values' variation, or near their
  // rounding, counts as none.
  constexpr int kSamples = 6, kChecks = 3, kMostCells = 32;
  constexpr double kGoodFit = 1e-9, kRounding = 1e-14, kSafety = 2;
  VekFunctionCells result;
  result.low = low, result.high = high;
  for (int n = 1; n <= kMostCells && high > low; n *= 2) {
    result.cells.assign(n, VekMathBernstein());
    const double length = (high - low) / n;
    bool isGood = true;
    for (int i = 0; isGood && i < n; ++i) {
      const double start = low + i * length;
      double values[kSamples], slopes[kSamples], nodes[kSamples], least = HUGE_VAL, most = -HUGE_VAL, error = 0;
      for (int k = 0; k < kSamples; ++k) {
        // Nodes crowd towards the ends, about 0, 0.095, 0.345, 0.655, 0.905 and 1, which keeps the
        // interpolant from swinging there.
        nodes[k] = 0.5 - 0.5 * std::cos(VekPI * k / (kSamples - 1));
        f.Eval(start + nodes[k] * length, VekEvalUpToFirst, &values[k], &slopes[k], nullptr);
        least = std::min(least, values[k]), most = std::max(most, values[k]);
      }
      VekMathBernstein& form = result.cells[i];
      isGood = form.SetSamples(kSamples, values, slopes, length);
      for (int k = 0; isGood && k + 1 < kSamples; ++k)
        for (int j = 1; j <= kChecks; ++j) {
          const double s = nodes[k] + (nodes[k + 1] - nodes[k]) * j / (kChecks + 1);
          error = std::max(error, std::fabs(form.Eval(s) - f.Eval(start + s * length)));
        }
      const double size = std::max(std::fabs(least), std::fabs(most));
      // Doubled because the largest error may lie between the checked places.
      form.error = kSafety * error + 1e-15 * size;
      isGood = isGood && error <= kGoodFit * (most - least + unit) + kRounding * size;
    }
    if (isGood) return result;
  }
  result.cells.clear();
  return result;
}

bool VekFunctionCells::GetBernstein(double from, double to, VekMathBernstein& out) const {
  const double n = static_cast<double>(cells.size());
  // Also keeps an empty range from being divided by below.
  if (n == 0) return false;
  const double a = (from - low) / (high - low) * n, b = (to - low) / (high - low) * n;  // in cells
  // The midpoint chooses the cell, so an interval that ends on a border gets the right one: cells
  // 1 to 2 give 1.5 and cell 1.
  const double cell = std::clamp(std::floor(0.5 * (a + b)), 0., n - 1);
  constexpr double kRounding = 1e-12;
  if (a < cell - kRounding || b > cell + 1 + kRounding) return false;
  out = cells[static_cast<size_t>(cell)];
  out.Restrict(std::max(a - cell, 0.), std::min(b - cell, 1.));
  return true;
}
