#pragma once

#include "pelmora/intersection/VekSurSurResultCurve.h"

// A segment that two planes have in common: known by its ends, straight in both parameter planes and in space.
class VekPlnPlnResultCurve : public VekSurSurResultCurve {
 public:
  VekPlnPlnResultCurve(std::shared_ptr<VekSurSurPair> pair, const double* start, const double* end, int creatorFlag);
  bool IsPLinePLine() override { return true; }  // also where the planes lie a little apart
  bool IsPLinePCircle() override { return false; }
  VekIntersectionCrossing GetTangencyType(int) override { return VekIntersectionCrossingTrue; }
  VekIntersectionCrossing GetTangencyType(VekSurface*) override { return VekIntersectionCrossingTrue; }
};
