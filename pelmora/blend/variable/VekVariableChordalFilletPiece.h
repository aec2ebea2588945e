#pragma once

#include "VekArcPiece.h"

// A piece of a fillet between two surfaces whose contacts are a distance apart that varies along a spine.
class VekVariableChordalFilletPiece : public VekArcPiece {
 public:
  using VekArcPiece::VekArcPiece;
  bool IsTwistDetectionPertinent() const override;

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};
