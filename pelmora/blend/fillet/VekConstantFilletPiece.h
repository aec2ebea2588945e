#pragma once

#include <optional>

#include "pelmora/blend/VekConnectPieceCx2.h"

class VekConstantFilletTool;

// A piece of a fillet of constant radius, whatever its supports.
class VekConstantFilletPiece : public VekConnectPieceCx2 {
 public:
  VekConstantFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                         const VekBlendKind& kind, const VekConnectSupport* supports, const VekConstantFilletTool& tool,
                         int configuration, VekBlendArc arc);
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;
  void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support, int first,
                   int second) override;
  bool IsTwistDetectionPertinent() const override { return !(conicParameter_ && AreSurfaces()); }

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;

 private:
  VekSurface* CreateSectionSurface(const VekBlendArc& rows, int& orientation);

  const double radius_;
  std::optional<double> conicParameter_;  // of sections that are conics
};
