#pragma once

#include "VekArcPiece.h"

// A piece of a fillet whose radius varies along a spine, whatever its supports.
class VekVariableFilletPiece : public VekArcPiece {
 public:
  using VekArcPiece::VekArcPiece;
  // That of the ball: sections of the smooth form are smaller where it varies.
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;

 protected:
  std::vector<VekBlendTwistZone> FindTwists(const VekBlendLayout& layout) const override;
  VekCurve* GetSpine() const override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};
