#pragma once

#include "VekArcPiece.h"

// A piece of a fillet whose contacts are a constant distance apart.
class VekChordalFilletPiece : public VekArcPiece {
 public:
  using VekArcPiece::VekArcPiece;
  bool IsTwistDetectionPertinent() const override;
  // Also a stretch whose arcs are straight, about: the supports are smooth to each other there, and nothing is to be
  // rounded. Neither of them is the cause.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;

 protected:
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;

 private:
  bool IsStraight(const VekCrvParam& start, const VekCrvParam& end, int support) const;
};
