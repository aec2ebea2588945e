#pragma once

#include "VekArcPiece.h"

// A piece of a fillet whose radius follows a curve that holds it.
class VekHoldCurveFilletPiece : public VekArcPiece {
 public:
  using VekArcPiece::VekArcPiece;
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;  // of the ball

 protected:
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};
