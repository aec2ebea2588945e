#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet between two surfaces whose sections stand across a spine. They stay there: a section is replaced
// by a given point only where it is nearly closed.
class VekVariableCircleFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void FinishPointing(VekPointingRecord& record) const override {
    if (record.status == VekPointingByInsertion) record.status = VekPointingUndeformed;
  }
};
