/*
 * Represents the derivative of a given function of one variable; a null function is swapped for a
 * neutral one before the base class receives it.
 */
#include "pelmora/distance/VekEquationDistancePtCrvDeriv.h"

#include "VekMathParts.h"

static const VekMathFunctionX* GetPart(const VekMathFunctionX* f) {
  if (!f) VekOzmnull(), VekMathGetNeutralPart(f);
  return f;
}

VekEquationDistancePtCrvDeriv::VekEquationDistancePtCrvDeriv(VekSoftwareConfiguration* configuration,
                                                             const VekTolerance& tolerance, const VekMathFunctionX* f)
    : VekMathDerivativeX(GetPart(f)), configuration_(configuration), tolerance_(&tolerance) {}
