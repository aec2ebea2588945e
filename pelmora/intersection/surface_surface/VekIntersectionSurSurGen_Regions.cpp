// Regions over which the surfaces lie on each other.

#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

void VekIntersectionSurSurGen::ComputeConfusedFaces() {}

int VekIntersectionSurSurGen::GetTangentDiagnostic(int* gap) {
  *gap = 0;
  return 0;
}
