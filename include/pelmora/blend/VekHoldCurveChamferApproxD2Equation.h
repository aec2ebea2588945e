#pragma once

#include "pelmora/blend/VekHoldCurveChamferEquation.h"

// A held chamfer whose sections end at a distance from the foot of the curve on the surface, measured in the tangent
// plane there: the value times the sine of the angle between both surfaces. At right angles that is the distance from
// the line where the tangent planes meet.
class PELMORA_EXPORT VekHoldCurveChamferApproxD2Equation : public VekHoldCurveChamferEquation {
 public:
  VekHoldCurveChamferApproxD2Equation(VekSoftwareConfiguration* configuration, const VekPCurve* held, int heldSide,
                                      VekSurface* surface, int side, double value,
                                      const VekMathAttrList* attributes = nullptr)
      : VekHoldCurveChamferEquation(configuration, held, heldSide, surface, side, Kind::kOffset, value, attributes) {}
};
