/*
 * Changes the points of a track and keeps the ranks that refer to them, and the data of its ends,
 * in step.
 */
#include "VekBlendTrack.h"

#include <algorithm>
#include <utility>

void VekBlendTrack::Insert(const double* x, const double* tangent, int rank) {
  points->InsertPointWithVector(x, tangent, rank);
  // Points from this rank on move up by one; an init of -1 stays.
  for (int& kept : pointsToKeep) kept += kept >= rank;
  init += init >= rank;
}

void VekBlendTrack::TurnRound() {
  const int last = points->GetNumberOfPoints() - 1;
  points->AutoInvert();
  std::swap(startDiagnostic, endDiagnostic), std::swap(startCode, endCode);
  for (int& kept : pointsToKeep) kept = last - kept;
  if (init >= 0) init = last - init;
}

void VekBlendTrack::Shorten(int first, int last) {
  // A start that is cut off moves to the nearest remaining end: from 2 to 5, 7 becomes 3.
  if (init >= 0) init = std::clamp(init, first, last) - first;
  std::erase_if(pointsToKeep, [=](int kept) { return kept < first || kept > last; });
  for (int& kept : pointsToKeep) kept -= first;
  while (points->GetNumberOfPoints() > last + 1) points->RemovePoint(points->GetNumberOfPoints() - 1);
  for (; first > 0; --first) points->RemovePoint(0);
}
