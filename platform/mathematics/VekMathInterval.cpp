/*
 * Bounds 1 / a by swapping ends: [2, 4] gives about [0.25, 0.5].
 */
#include "VekMathInterval.h"

#include "VekMathConstants.h"

VekMathInterval reciprocal(const VekMathInterval& a) {
  if (a.Contains(0)) return {-VekMathInfinite, VekMathInfinite};
  return VekMathInterval::Outward(1 / a.GetMax(), 1 / a.GetMin());
}
