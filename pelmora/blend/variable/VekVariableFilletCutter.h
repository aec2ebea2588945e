#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet between two surfaces whose radius follows a law. At smooth boundaries its contacts may run on in
// those of the next one.
class VekVariableFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) override;
};
