#pragma once

#include "VekToolCutter.h"

class VekVariableCircleFilletTool;

// The rows of a fillet between two surfaces whose sections stand across a spine. They stay there: a section is replaced
// by a given point only where it is nearly closed.
class VekVariableCircleFilletCutter : public VekToolCutter<VekVariableCircleFilletTool> {
 public:
  using VekToolCutter::VekToolCutter;

 protected:
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void FinishPointing(VekPointingRecord& record) const override {
    if (record.status == VekPointingByInsertion) record.status = VekPointingUndeformed;
  }
};
