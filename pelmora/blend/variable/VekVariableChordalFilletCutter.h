#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet between two surfaces whose chord follows a law. A closed one has no end to be bent to a point.
class VekVariableChordalFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  bool CanPoint() const override;
  PointingWays FindPointingWays(const double* nearestRow) const override;
  void FinishPointing(VekPointingRecord& record) const override;

 private:
  bool IsStable() const;
};
