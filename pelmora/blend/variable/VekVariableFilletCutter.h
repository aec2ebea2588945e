#pragma once

#include "VekConnectCutter.h"

class VekVariableFilletTool;

// The rows of a fillet between two surfaces whose radius follows a law. At smooth boundaries its contacts may run on in
// those of the next one.
class VekVariableFilletCutter : public VekConnectCutter {
 public:
  VekVariableFilletCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekConnectComputer& computer, const VekVariableFilletTool& tool)
      : VekConnectCutter(factory, configuration, computer), fillet_(tool) {}

 protected:
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) override;

 private:
  const VekVariableFilletTool& fillet_;
};
