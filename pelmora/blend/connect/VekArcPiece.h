#pragma once

#include <optional>

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece whose sections are arcs, or conics when the tool requires these. A kind makes the surface of the arcs.
class VekArcPiece : public VekConnectPieceCx2 {
 public:
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;
  void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support, int first,
                   int second) override;
  bool IsTwistDetectionPertinent() const override { return !(conicParameter_ && AreSurfaces()); }

 protected:
  // `radius`: the one of all sections, when they have one.
  VekArcPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration, const VekBlendKind& kind,
              const VekConnectSupport* supports, const VekConnectTool& tool, int rest, VekBlendArc arc,
              std::optional<double> radius = std::nullopt);
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
  virtual VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) = 0;
  VekGeometry* GetContactOn(int support) const;  // as such surfaces take it: a curve, or the point that is the support

 private:
  VekSurface* CreateConicSurface(const VekBlendArc& rows, int& orientation) const;

  const std::optional<double> radius_;
  std::optional<double> conicParameter_;  // of sections that are conics
};
