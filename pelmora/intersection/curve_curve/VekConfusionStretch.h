#pragma once

#include <cstddef>
#include <functional>

#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "pelmora/intersection/VekCrvCrvSolution.h"

// A stretch that two curves share, as the curve-curve intersection keeps it while it runs and afterwards.
struct VekConfusionStretch {
  VekCrvCrvSolution record;
  std::function<VekEdgeCurve*()> MakeEdgeCurve;  // keeps alive what found the stretch
  double ends[2][2] = {};                        // its start and end, by global values on both curves
  VekMathPoint places[2] = {};                   // there, on the first one
  VekMathBox reach = {};                         // holds all pairs of values that count as on it
  double best[2] = {0, 0};                       // where the curves come closest in it: global values on both
  bool hasBest = false;
  size_t number = 0;  // its rank among all that were found
};
