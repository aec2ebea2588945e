#pragma once

#include "pelmora/blend/VekHoldCurveChamferEquation.h"

// A chamfer held by a curve, whose sections end at a given distance from the projection of the curve on the surface,
// measured in the tangent plane there. The distance is the value times the sine of the angle between both surfaces; at
// a right angle, it is the distance from the line in which the tangent planes meet.
class PELMORA_EXPORT VekHoldCurveChamferApproxD2Equation : public VekHoldCurveChamferEquation {
 public:
  VekHoldCurveChamferApproxD2Equation(VekSoftwareConfiguration* configuration, const VekPCurve* held, int heldSide,
                                      VekSurface* surface, int side, double value,
                                      const VekMathAttrList* attributes = nullptr)
      : VekHoldCurveChamferEquation(configuration, held, heldSide, surface, side, Kind::kOffset, value, attributes) {}
};
