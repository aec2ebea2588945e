/*
 * Evaluates the squared length of the normal of the surface that a profile sweeps about an axis,
 * with two derivatives along the profile. It falls to 0 where the profile meets the axis, or where
 * its tangent vanishes or points along the circle of rotation. Each evaluation gets the profile
 * vectors from EvalProfile and combines them with the axis direction by the product rule.
 */
#include "pelmora/analysis/VekEquationTwistRevol.h"

#include "VekCurve.h"
#include "VekMathAxis.h"
#include "VekOzmnull.h"

VekEquationTwistRevol::VekEquationTwistRevol(VekSoftwareConfiguration* configuration, const VekCurve* profile,
                                             const VekMathAxis& axis, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 2, 1),
      origin_(axis.GetOrigin()),
      direction_(axis.GetThirdDirection()),
      configuration_(configuration) {
  if (profile)
    profile->GetEquation(c_[0], c_[1], c_[2]);
  else
    VekOzmnull();
}

VekMathVector VekEquationTwistRevol::EvalProfile(int order, double t) const {
  VekMathVector result;
  for (int i = 0; i < 3; ++i) {
    if (!c_[i]) continue;
    // Only the position is taken relative to the axis origin; the origin is constant and drops out
    // of the derivatives.
    result[i] = order == 0   ? c_[i]->Eval(t) - origin_[i]
                : order == 1 ? c_[i]->EvalFirstDeriv(t)
                : order == 2 ? c_[i]->EvalSecondDeriv(t)
                             : c_[i]->EvalThirdDeriv(t);
  }
  return result;
}

// The normal is (D ^ (C - O)) ^ C'.
double VekEquationTwistRevol::Eval(const double& t) const {
  // A line parallel to the axis at distance 2, run at unit speed, gives 4.
  return ((direction_ ^ EvalProfile(0, t)) ^ EvalProfile(1, t)).SquareNorm();
}

double VekEquationTwistRevol::EvalFirstDeriv(const double& t) const {
  const VekMathVector c1 = EvalProfile(1, t), round = direction_ ^ EvalProfile(0, t);
  const VekMathVector slope = ((direction_ ^ c1) ^ c1) + (round ^ EvalProfile(2, t));
  return 2 * ((round ^ c1) * slope);
}

double VekEquationTwistRevol::EvalSecondDeriv(const double& t) const {
  const VekMathVector c1 = EvalProfile(1, t), c2 = EvalProfile(2, t);
  const VekMathVector round = direction_ ^ EvalProfile(0, t), round1 = direction_ ^ c1;
  const VekMathVector slope = (round1 ^ c1) + (round ^ c2);
  // The middle product arises from both terms of the slope, hence the factor 2.
  const VekMathVector bend = ((direction_ ^ c2) ^ c1) + 2 * (round1 ^ c2) + (round ^ EvalProfile(3, t));
  return 2 * (slope.SquareNorm() + (round ^ c1) * bend);
}
