#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet with two distances from a spine.
class VekTwoDistancesCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override;
  double GetSectionSize() const override;
};
