#pragma once

#include "VekSweepComputer.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

class VekSweepCircleTool;

// Marches circles of one radius that touch a surface and pass through a curve.
class VekSweepCircleComputer : public VekSweepComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekSweepCircleComputer(const VekBlendInput& input);
  double GetReach() const override { return radius_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;

 private:
  const double radius_;
};

class VekSweepCirclePiece : public VekConnectPieceCx2 {
 public:
  VekSweepCirclePiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration, const VekBlendKind& kind,
                      const VekConnectSupport* supports, const VekSweepCircleTool& tool, int configuration,
                      VekBlendArc arc);

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};
