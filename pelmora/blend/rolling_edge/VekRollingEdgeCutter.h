#pragma once

#include "VekConnectCutter.h"

// Blends of balls that roll on an edge could be bent to a given point long before those between surfaces.
class VekRollingEdgeCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  PointingWays FindPointingWays(const double* nearestRow) const override;
};
