#pragma once

#include "VekPlnSurResultLine.h"

// A segment that two planes have in common, also where these lie a little apart.
class VekPlnPlnResultCurve : public VekPlnSurResultLine {
 public:
  using VekPlnSurResultLine::VekPlnSurResultLine;
  VekIntersectionCrossing GetTangencyType(int) override { return VekIntersectionCrossingTrue; }
  VekIntersectionCrossing GetTangencyType(VekSurface*) override { return VekIntersectionCrossingTrue; }
};
