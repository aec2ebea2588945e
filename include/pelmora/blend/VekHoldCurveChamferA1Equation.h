#pragma once

#include "pelmora/blend/VekHoldCurveChamferEquation.h"

// A chamfer held by a curve, whose sections have a given angle to the face of that curve, in radians.
class PELMORA_EXPORT VekHoldCurveChamferA1Equation : public VekHoldCurveChamferEquation {
 public:
  VekHoldCurveChamferA1Equation(VekSoftwareConfiguration* configuration, const VekPCurve* held, int heldSide,
                                VekSurface* surface, int side, double value,
                                const VekMathAttrList* attributes = nullptr)
      : VekHoldCurveChamferEquation(configuration, held, heldSide, surface, side, Kind::kAngle, value, attributes) {}
};
