#pragma once

#include "VekArcPiece.h"

// A piece of a fillet whose sections stand across a spine.
class VekVariableCircleFilletPiece : public VekArcPiece {
 public:
  explicit VekVariableCircleFilletPiece(const VekBlendPieceInput& input);
  bool IsTwistDetectionPertinent() const override;

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};
