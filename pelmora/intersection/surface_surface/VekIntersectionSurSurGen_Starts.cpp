// Where marches start: on borders and creases, and where a loop turns back.

#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

void VekIntersectionSurSurGen::ComputeBorderPoints() {
  const VekSurSurPair& pair = RequirePair();
  VekSurSurSearch search(pair, this);
  for (int k = 0; k < 4; ++k)
    for (const double bound : {pair.domain.GetMin(k), pair.domain.GetMax(k)})
      for (const VekSurSurSearch::Find& find : search.FindOnLine(k, bound))
        StorePointSolution(find.x, PtBothWays, InitBorderSurface);
}

void VekIntersectionSurSurGen::ComputeReturningPoints() {
  VekSurSurSearch search(RequirePair(), this);
  for (const VekSurSurSearch::Find& find : search.FindTurns()) StorePointSolution(find.x, PtBothWays, InitLoop);
}

void VekIntersectionSurSurGen::ComputePolePolePoints() {}
