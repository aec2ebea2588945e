#include "VekBlendTrack.h"

#include <utility>

void VekBlendTrack::TurnRound() {
  const int last = points->GetNumberOfPoints() - 1;
  points->AutoInvert();
  std::swap(startDiagnostic, endDiagnostic), std::swap(startCode, endCode);
  for (int& kept : pointsToKeep) kept = last - kept;
  if (init >= 0) init = last - init;
}
