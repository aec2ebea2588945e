#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet of constant radius, whatever its supports.
class VekConstantFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override;
  void DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) override;

 private:
  double MeasureBlockedBall() const;
};
