/*
 * Bounds a scaled cosine by its end values, replaced by 1 or -1 where a crest or trough lies
 * between.
 */
#include "VekCosineImage.h"

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"

VekMathInterval VekCosineImage(double amplitude, double low, double high) {
  const double a = std::cos(low), b = std::cos(high);
  double least = std::min(a, b), most = std::max(a, b);
  // Finds the first crest at or after low: for [6, 7] that is 6.283, so the maximum is 1.
  if (std::ceil(low / Vek2PI) * Vek2PI <= high) most = 1;
  if (std::ceil((low - VekPI) / Vek2PI) * Vek2PI + VekPI <= high) least = -1;
  const double noise = 4e-16 * (1 + std::max(std::fabs(low), std::fabs(high)));  // of the argument, too
  least -= noise, most += noise;
  return amplitude < 0 ? VekMathInterval(amplitude * most, amplitude * least)
                       : VekMathInterval(amplitude * least, amplitude * most);
}
