#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekMathInterval.h"

// The range of the cosine over an interval of angles, rounded outward.
inline VekMathInterval VekMathCosineOf(const VekMathInterval& angle) {
  constexpr double kMargin = 0x1p-51;
  const double low = angle.GetMin(), high = angle.GetMax();
  if (!(high - low < Vek2PI) || std::fabs(low) > 1e8) return VekMathInterval(-1.0, 1.0);
  const double a = std::cos(low), b = std::cos(high);
  // The first multiple of pi at or above the low end, found with room for rounding: a hit too many only widens.
  const double first = std::ceil(low / VekPI - 1e-12), last = std::floor(high / VekPI + 1e-12);
  double least = std::min(a, b) - kMargin, most = std::max(a, b) + kMargin;
  for (double k = first; k <= last; ++k) (std::fmod(k, 2.0) == 0.0 ? most : least) = std::fmod(k, 2.0) == 0.0 ? 1 : -1;
  return VekMathInterval(std::max(least, -1.0), std::min(most, 1.0));
}
