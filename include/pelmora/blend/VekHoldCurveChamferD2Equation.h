#pragma once

#include "pelmora/blend/VekHoldCurveChamferEquation.h"

// A chamfer held by a curve, whose sections end at a given distance from the line in which the tangent planes meet.
class PELMORA_EXPORT VekHoldCurveChamferD2Equation : public VekHoldCurveChamferEquation {
 public:
  VekHoldCurveChamferD2Equation(VekSoftwareConfiguration* configuration, const VekPCurve* held, int heldSide,
                                VekSurface* surface, int side, double value,
                                const VekMathAttrList* attributes = nullptr)
      : VekHoldCurveChamferEquation(configuration, held, heldSide, surface, side, Kind::kDistance, value, attributes) {}
};
