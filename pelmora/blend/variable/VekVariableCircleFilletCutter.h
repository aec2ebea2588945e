#pragma once

#include "VekConnectCutter.h"

class VekVariableCircleFilletTool;

// The rows of a fillet between two surfaces whose sections stand across a spine. They stay there: a section gives way
// to a given point only where it is as good as closed.
class VekVariableCircleFilletCutter : public VekConnectCutter {
 public:
  VekVariableCircleFilletCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekConnectComputer& computer, const VekVariableCircleFilletTool& tool)
      : VekConnectCutter(factory, configuration, computer), fillet_(tool) {}

 protected:
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void FinishPointing(VekPointingRecord& record) const override {
    if (record.status == VekPointingByInsertion) record.status = VekPointingUndeformed;
  }

 private:
  const VekVariableCircleFilletTool& fillet_;
};
