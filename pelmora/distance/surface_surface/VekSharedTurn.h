#pragma once

#include <optional>
#include <vector>

#include "VekMathAxis.h"
#include "VekSurLimits.h"

class VekSurface;

// Parts of two surfaces that are searched together.
struct VekSearchedParts {
  VekSurLimits limits[2];
  std::optional<VekMathAxis> notOn;  // places on this axis are no results of these parts
};

// What is enough to search for the distances between two basic surfaces. Where they turn about one axis, these are
// narrow strips, the best distance in the first of them; else the whole limits.
std::vector<VekSearchedParts> VekFindSearchedParts(const VekSurface* const surfaces[2], const VekSurLimits limits[2],
                                                   bool wantsFarthest);
