#pragma once

#include "VekArcPiece.h"

// A piece of a blend whose sections are circles across the tool's spine.
class VekHoldCurveCircleFilletPiece : public VekArcPiece {
 public:
  using VekArcPiece::VekArcPiece;
  bool IsTwistDetectionPertinent() const override;  // only up to an edge

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};
