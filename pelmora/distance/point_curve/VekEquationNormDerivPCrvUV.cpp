/*
 * Computes the speed of a curve within its parameter plane, the square root of u'^2 + v'^2, as a
 * number or as interval bounds. No surface enters into it, so this is not the speed in space.
 */
#include "pelmora/distance/VekEquationNormDerivPCrvUV.h"

#include <cmath>

#include "VekMathInterval.h"
#include "VekPCurve.h"

// Without a curve the parts report it, and stand still.
static VekMathParts<VekMathFunctionX> GetParts(const VekPCurve* curve, int arc) {
  const VekMathFunctionX *u = nullptr, *v = nullptr;
  if (curve) curve->GetArcEquationUV(arc, u, v);
  return {u, v};
}

VekEquationNormDerivPCrvUV::VekEquationNormDerivPCrvUV(VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                                                       int arc, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance), c_(GetParts(curve, arc)), configuration_(configuration) {}

bool VekEquationNormDerivPCrvUV::IsAKindOf(const char* name) const {
  return SameName(name, "VekEquationNormDerivPCrvUV") || VekMathBasisFunctionX::IsAKindOf(name);
}

double VekEquationNormDerivPCrvUV::Eval(const double& t) const {
  // hypot avoids overflow in the squares; slopes 3 and 4 give 5.
  return std::hypot(c_[0].EvalFirstDeriv(t), c_[1].EvalFirstDeriv(t));
}

VekMathInterval VekEquationNormDerivPCrvUV::Eval(const VekMathInterval& t) const {
  return sqrt(square(c_[0].EvalFirstDeriv(t)) + square(c_[1].EvalFirstDeriv(t)));
}

VekMathFunctionX* VekCreateEquationNormDerivPCrvUV(VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                                                   int arc) {
  // The constructor can cope with a null curve, but the tolerance is taken from the curve, so the
  // null case must be turned away here.
  if (curve) return new VekEquationNormDerivPCrvUV(configuration, curve, arc, curve->GetToleranceObject());
  VekOzmnull();
  return nullptr;
}
