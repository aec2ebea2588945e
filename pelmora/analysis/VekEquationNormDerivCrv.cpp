/*
 * Evaluates the length of a curve's first derivative as a function of the curve parameter. The
 * constructor fetches the three coordinate equations once; each evaluation differentiates them at
 * the parameter and takes the norm.
 */
#include "pelmora/analysis/VekEquationNormDerivCrv.h"

#include "VekCurve.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekIsGiven.h"

VekEquationNormDerivCrv::VekEquationNormDerivCrv(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                 const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 0, 1), configuration_(configuration) {
  if (curve) curve->GetEquation(c_[0], c_[1], c_[2]);
}

double VekEquationNormDerivCrv::Eval(const double& t) const {
  // A missing coordinate equation is reported and gives 0, not the norm of the other two.
  if (VekReportIf(!c_[0] || !c_[1] || !c_[2])) return 0;
  return VekMathVector(c_[0]->EvalFirstDeriv(t), c_[1]->EvalFirstDeriv(t), c_[2]->EvalFirstDeriv(t)).Norm();
}

VekMathFunctionX* VekCreateNormDerivFunction(VekSoftwareConfiguration* configuration, const VekCurve* curve) {
  if (VekIsGiven(curve)) return new VekEquationNormDerivCrv(configuration, curve, curve->GetToleranceObject());
  VekOzmnull();
  return nullptr;
}
