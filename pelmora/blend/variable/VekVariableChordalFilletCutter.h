#pragma once

#include "VekConnectCutter.h"

class VekVariableChordalFilletTool;

// The rows of a fillet between two surfaces whose chord follows a law. A closed one has no end to be bent to a point.
class VekVariableChordalFilletCutter : public VekConnectCutter {
 public:
  VekVariableChordalFilletCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekConnectComputer& computer, const VekVariableChordalFilletTool& tool)
      : VekConnectCutter(factory, configuration, computer), fillet_(tool) {}

 protected:
  bool CanPoint() const override;
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void FinishPointing(VekPointingRecord& record) const override;

 private:
  bool IsStable() const;
  const VekVariableChordalFilletTool& fillet_;
};
