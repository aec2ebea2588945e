/*
 * Answers queries about a set of laid-down points, namely their greatest value and the cuts, and
 * stores or clears the cut indices.
 */
#include "pelmora/projection/VekSetOfLayDownPoint.h"

#include <algorithm>

// An empty set gives 0, which is also the least possible result.
double VekSetOfLayDownPoint::GetMaxValue() const {
  double most = 0;
  for (const VekLayDownPoint& point : points_) most = std::max(most, point.GetValue());
  return most;
}

// Without cuts it returns 0 and leaves both pointers untouched; otherwise the caller must release
// both arrays with delete[].
int VekSetOfLayDownPoint::GetCuts(int& count, int*& positions, int*& sides) const {
  count = cutPositions_.GetNumberOfElements();
  if (count == 0) return 0;
  positions = new int[static_cast<size_t>(count)], sides = new int[static_cast<size_t>(count)];
  for (int i = 0; i < count; ++i) positions[i] = cutPositions_.GetElement(i), sides[i] = cutSides_.GetElement(i);
  return 1;
}

void VekSetOfLayDownPoint::SetCutIndices(const VekMathSetOfLongs& first, const VekMathSetOfLongs& second) {
  firstCutIndices_ = first, secondCutIndices_ = second;
  areCutIndicesGiven_ = true;
}

void VekSetOfLayDownPoint::Reset() {
  points_.clear();
  firstCutIndices_.Reset(), secondCutIndices_.Reset();
  areCutIndicesGiven_ = isIsoParameter_ = isClosedForm_ = false;
}
