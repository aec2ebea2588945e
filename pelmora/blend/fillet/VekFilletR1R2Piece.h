#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece of a fillet with two radii.
class VekFilletR1R2Piece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;
  // There is no twist test for this kind: it finds none.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};
