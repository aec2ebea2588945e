#pragma once

#include <vector>

#include "PelmoraExport.h"

class VekPCurve;
class VekSurParam;

// The arcs from `first` to `last` that may come within a distance of a place in the parameter plane, in turn. The cost
// follows what is found and not how many arcs there are.
PELMORA_EXPORT std::vector<int> VekFindArcsNearUV(const VekPCurve& curve, const VekSurParam& place, int first, int last,
                                                  double distance);
