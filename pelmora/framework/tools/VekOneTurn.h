#pragma once

#include <algorithm>

#include "VekConic.h"
#include "VekCrvLimits.h"
#include "VekPConic.h"

// Limits that lead round a closed conic more than once name the same places again: a search needs one turn of them, the
// curve's own if possible.
inline VekCrvLimits VekGetOneTurn(const VekCurve& curve, const VekCrvLimits& limits) {
  double period = 0, low, high;
  if (const auto* const conic = dynamic_cast<const VekConic*>(&curve)) period = conic->GetPeriod();
  if (const auto* const conic = dynamic_cast<const VekPConic*>(&curve)) period = conic->GetPeriod();
  limits.GetExtremities(low, high);
  if (!(period > 0 && high - low > period * (1 + 1e-9))) return limits;
  const double start = std::clamp(curve.GetMaxLimits().GetLowParam(), low, high - period);
  return VekCrvLimits(start, start + period, curve.GetParamReference());
}
