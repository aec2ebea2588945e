/*
 * Cuts a range of a curve at its breaks and takes three places in each piece.
 */
#include "VekPlacesInArcs.h"

#include <algorithm>
#include <cmath>

#include "VekFormulaBreaks.h"

std::vector<double> VekFindPlacesInArcs(const VekCurve* curve, double from, double to) {
  std::vector<double> bounds, places;
  VekAddFormulaBreaks(curve, std::min(from, to), std::max(from, to), bounds);
  if (bounds.empty()) return places;
  bounds.push_back(from), bounds.push_back(to);
  std::sort(bounds.begin(), bounds.end());
  // Equal bounds add nothing; bounds 0, 1 and 3 give 0.25, 0.5, 0.75, 1.5, 2 and 2.5.
  for (size_t i = 1; i < bounds.size(); ++i)
    for (const double share : {0.25, 0.5, 0.75})
      if (bounds[i] > bounds[i - 1]) places.push_back(std::lerp(bounds[i - 1], bounds[i], share));
  return places;
}
