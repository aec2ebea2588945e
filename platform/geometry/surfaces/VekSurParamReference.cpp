/*
 * Finds the patch that holds a parameter value: the constructor notes, for even cells of the
 * range, the patch in which each cell begins, and Locate starts from that note and corrects it by
 * steps or a binary search.
 */
#include "VekSurParamReference.h"

#include <algorithm>
#include <utility>

VekSurPatchAxis::VekSurPatchAxis(std::vector<double> patchEnds, int firstPatch)
    : ends(std::move(patchEnds)), first(firstPatch) {
  if (ends.size() < 3) return;
  // One cell a patch, so that even knots are found without a search.
  const size_t cells = ends.size() - 1;
  const double length = ends.back() - ends.front();
  hintsPerUnit = static_cast<double>(cells) / length;
  hints.resize(cells);
  int patch = 0;
  for (size_t cell = 0; cell < cells; ++cell) {
    const double low = ends.front() + length * (static_cast<double>(cell) / static_cast<double>(cells));
    while (patch + 2 < static_cast<int>(ends.size()) && ends[static_cast<size_t>(patch) + 1] <= low) ++patch;
    // With ends 0, 1, 4 the cells begin at 0 and 2 and get the hints 0 and 1.
    hints[cell] = patch;
  }
}

int VekSurPatchAxis::Locate(double value) const {
  if (ends.size() < 3) return first;
  const int last = static_cast<int>(ends.size()) - 2;
  const double cell = (value - ends.front()) * hintsPerUnit;
  if (!(cell > 0)) return first;  // below, or not a number
  // With ends 0, 1, 4 and first = 1, the value 1.5 lies in cell 0 with hint 0, passes the end 1
  // and gives patch 2.
  int patch = cell >= static_cast<double>(hints.size()) ? last : hints[static_cast<size_t>(cell)];
  const double* const low = ends.data();
  if (patch < last && value >= low[patch + 1]) {
    if (value >= low[std::min(patch + 8, last)])  // uneven knots: many in one cell
      patch = static_cast<int>(std::upper_bound(low + patch, low + last + 1, value) - low) - 1;
    else
      while (patch < last && value >= low[patch + 1]) ++patch;
  }
  while (patch > 0 && value < low[patch]) --patch;  // rounding of the cell
  return first + patch;
}
