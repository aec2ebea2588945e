#pragma once

#include "VekConnectCutter.h"
#include "pelmora/blend/VekConstantFilletTool.h"

// The rows of a fillet of constant radius, whatever its supports.
class VekConstantFilletCutter : public VekConnectCutter {
 public:
  VekConstantFilletCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekConnectComputer& computer, const VekConstantFilletTool& tool)
      : VekConnectCutter(factory, configuration, computer),
        radius_(tool.GetRadius()),
        isCircular_(tool.GetSectionType() == 0) {}

 protected:
  std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override;
  double GetSectionSize() const override { return radius_; }
  void DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) override;

 private:
  double MeasureBlockedBall() const;

  const double radius_;
  const bool isCircular_;
};
