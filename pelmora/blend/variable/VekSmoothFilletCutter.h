#pragma once

#include "VekConnectCutter.h"

// The rows of the smooth form of a fillet whose radius follows a law. Newer configurations bend it to a point only
// where the law leaves it a radius.
class VekSmoothFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  bool CanPoint() const override;
  PointingWays FindPointingWays(const double*) const override { return {.isStable = true}; }
  void FinishPointing(VekPointingRecord& record) const override;
};
