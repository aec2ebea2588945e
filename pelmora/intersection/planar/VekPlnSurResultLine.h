#pragma once

#include "pelmora/intersection/VekSurSurResultCurve.h"

// A segment in a plane, straight also on the other surface; it may lie beside that one within the resolution.
class VekPlnSurResultLine : public VekSurSurResultCurve {
 public:
  VekPlnSurResultLine(std::shared_ptr<VekSurSurPair> pair, const double* start, const double* end, int creatorFlag);
  bool IsPLinePLine() override { return true; }
  bool IsPLinePCircle() override { return false; }
};
