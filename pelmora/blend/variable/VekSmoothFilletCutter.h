#pragma once

#include "VekConnectCutter.h"

class VekVariableFilletTool;

// The rows of the smooth form of a fillet whose radius follows a law. Newer configurations bend it to a point only
// where the law leaves it a radius.
class VekSmoothFilletCutter : public VekConnectCutter {
 public:
  VekSmoothFilletCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                        const VekConnectComputer& computer, const VekVariableFilletTool& tool)
      : VekConnectCutter(factory, configuration, computer), fillet_(tool) {}

 protected:
  bool CanPoint() const override;
  PointingWays FindPointingWays(const double*) const override { return {.isStable = true}; }
  void FinishPointing(VekPointingRecord& record) const override;

 private:
  const VekVariableFilletTool& fillet_;
};
