/*
 * Evaluates the squared length of a curve's first derivative, and the first and second derivatives
 * of that square, by summing over the coordinate equations. The curve is locked in the name of
 * each function object for as long as that object lives.
 */
#include "pelmora/analysis/VekEquationSquareNormDerivCrv.h"

#include "VekCurve.h"
#include "VekReportIf.h"
#include "pelmora/framework/VekGeoUtility.h"

VekEquationSquareNormDerivCrv::VekEquationSquareNormDerivCrv(VekSoftwareConfiguration* configuration,
                                                             const VekCurve* curve, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 0, 1), curve_(curve), configuration_(configuration) {
  if (VekReportIf(!curve_)) return;
  VekGeoUtility::Lock(curve_, this);
  curve_->GetEquation(c_[0], c_[1], c_[2]);
}

// The lock names its holder, so a copy needs its own: its destructor unlocks with its own address.
VekEquationSquareNormDerivCrv::VekEquationSquareNormDerivCrv(const VekEquationSquareNormDerivCrv& other)
    : VekMathBasisFunctionX(other),
      curve_(other.curve_),
      c_{other.c_[0], other.c_[1], other.c_[2]},
      configuration_(other.configuration_) {
  if (curve_) VekGeoUtility::Lock(curve_, this);
}

VekEquationSquareNormDerivCrv::~VekEquationSquareNormDerivCrv() {
  if (curve_) VekGeoUtility::UnLock(curve_, this);
}

double VekEquationSquareNormDerivCrv::Eval(const double& t) const {
  double sum = 0;
  for (const VekMathFunctionX* c : c_)
    if (c) {
      const double d = c->EvalFirstDeriv(t);
      sum += d * d;
    }
  return sum;
}

double VekEquationSquareNormDerivCrv::EvalFirstDeriv(const double& t) const {
  double sum = 0;
  // Half the derivative of x'², summed over the coordinates. For x = t² at t = 3 the term is 6 *
  // 2, and the result 24.
  for (const VekMathFunctionX* c : c_)
    if (c) sum += c->EvalFirstDeriv(t) * c->EvalSecondDeriv(t);
  return 2 * sum;
}

double VekEquationSquareNormDerivCrv::EvalSecondDeriv(const double& t) const {
  double sum = 0;
  for (const VekMathFunctionX* c : c_)
    if (c) {
      const double bend = c->EvalSecondDeriv(t);
      // Product rule on x' x''. For x = t² this is 2 * 2 + 0, and the result 8.
      sum += bend * bend + c->EvalFirstDeriv(t) * c->EvalThirdDeriv(t);
    }
  return 2 * sum;
}
