#pragma once

#include "VekArcPiece.h"

// A piece of a fillet of constant radius, whatever its supports.
class VekConstantFilletPiece : public VekArcPiece {
 public:
  explicit VekConstantFilletPiece(const VekBlendPieceInput& input);

 protected:
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};
