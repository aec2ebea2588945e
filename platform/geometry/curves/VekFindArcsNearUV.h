#pragma once

#include <vector>

#include "PelmoraExport.h"

class VekPCurve;
class VekSurParam;

// The arcs from `first` to `last` that may come within a distance of a place in the parameter plane, in increasing
// order. The cost depends on the number of arcs found, not on the number of arcs.
PELMORA_EXPORT std::vector<int> VekFindArcsNearUV(const VekPCurve& curve, const VekSurParam& place, int first, int last,
                                                  double distance);
