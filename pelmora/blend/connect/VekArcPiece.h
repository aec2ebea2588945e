#pragma once

#include <optional>

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece whose sections are arcs, or conics when the tool requires these. A kind makes the surface of the arcs.
class VekArcPiece : public VekConnectPieceCx2 {
 public:
  explicit VekArcPiece(const VekBlendPieceInput& input);
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;
  void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support, int first,
                   int second) override;
  bool IsTwistDetectionPertinent() const override { return !(conicParameter_ && AreSurfaces()); }

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
  virtual VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) = 0;
  VekGeometry* GetContactOn(int support) const;  // as such surfaces take it: a curve, or the point that is the support

  std::optional<double> radius_;  // of all sections, when they have one

 private:
  VekSurface* CreateConicSurface(const VekBlendArc& rows, int& orientation) const;

  std::optional<double> conicParameter_;  // of sections that are conics
};
