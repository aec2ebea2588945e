#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

class VekFilletR1R2Tool;

// A piece of a fillet with two radii.
class VekFilletR1R2Piece : public VekConnectPieceCx2 {
 public:
  VekFilletR1R2Piece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration, const VekBlendKind& kind,
                     const VekConnectSupport* supports, const VekFilletR1R2Tool& tool, int rest, VekBlendArc arc);
  // There is no twist test for this kind: it finds none.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;

 private:
  const double radii_[2];
};
