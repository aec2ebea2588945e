#pragma once

#include "VekChamferPiece.h"

// A piece of a chamfer that a curve holds: it is as wide as it gets.
class VekHoldCurveChamferPiece : public VekChamferPiece {
 public:
  using VekChamferPiece::VekChamferPiece;
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;
};
