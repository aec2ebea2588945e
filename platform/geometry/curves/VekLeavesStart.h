#pragma once

#include "VekHoldsBetween.h"

// Whether a line leads away from its start anywhere: else it is a point. `eval(share)` gives its places, from 0 to 1.
template <class Eval>
bool VekLeavesStart(double resolution, const Eval& eval) {
  const auto start = eval(0.);
  const auto isThere = [&](double share) { return !(start.DistanceTo(eval(share)) > resolution); };
  return !VekHoldsBetween(isThere) || !isThere(1);
}
