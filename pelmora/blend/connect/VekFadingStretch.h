#pragma once

#include <algorithm>
#include <vector>

#include "VekBlendNumber.h"

// A part of a spine on which a rule holds, and fades out on both sides of it.
struct VekFadingStretch {
  double from, to, fade;
  void Add(double place) { from = std::min(from, place), to = std::max(to, place); }
};

// How much the other rule counts: 0 on the stretches, 1 far off them.
template <class Real>
Real VekEvalOff(const std::vector<VekFadingStretch>& stretches, const Real& place) {
  Real off = 1;
  for (const VekFadingStretch& stretch : stretches)
    off = off * VekRise((VekGetValue(place) < stretch.from ? Real(stretch.from) - place : place - Real(stretch.to)) *
                        Real(1 / stretch.fade));
  return off;
}
