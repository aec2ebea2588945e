/*
 * Evaluates (alpha - alphaMin) * (beta - betaMin) * r1 * r2 - smoothing², where each r is a
 * softened distance from a support point to the point on the third element. Eval reads the three
 * points from the sides, which take their parameters from x one after the other behind the two
 * angles, and derives the gradient from the same intermediate results by the chain rule.
 */
#include "VekMixingFunctionIdeal.h"

#include <algorithm>
#include <cmath>

#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDebugTrace.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekSurface.h"
#include "VekTolerance.h"

constexpr int kGradient = 2, kHessian = 4;

static VekBlendSide MakeSide(const VekGeometry* element) {
  VekConnectSupport support;
  // The cast that does not fit leaves null, which tells curves from surfaces.
  support.surface = dynamic_cast<VekSurface*>(const_cast<VekGeometry*>(element));
  support.curve = dynamic_cast<VekCurve*>(const_cast<VekGeometry*>(element));
  return VekBlendSide(support);
}

VekMixingFunctionIdeal::VekMixingFunctionIdeal(VekSoftwareConfiguration* configuration, double alphaMin, double betaMin,
                                               double smoothing, int variables, const VekGeometry* const (&elements)[3])
    : VekMathFunctionRN(variables, configuration, &elements[2]->GetToleranceObject()),
      configuration_(configuration),
      least_{alphaMin, betaMin},
      elements_{elements[0], elements[1], elements[2]},
      sides_{MakeSide(elements[0]), MakeSide(elements[1]), MakeSide(elements[2])} {
  SetSmoothing(smoothing);
}

VekMixingFunctionIdeal::~VekMixingFunctionIdeal() = default;

void VekMixingFunctionIdeal::SetSmoothing(double smoothing) {
  smoothing_ = std::max(smoothing, GetTolerance().Resolution());
  // When both support points coincide with the third point, r1 * r2 is just softness_, and f is 0
  // with both angles at a right angle. The lower bound on the smoothing keeps softness_ above 0,
  // so that the gradient can divide by r. Both least angles must be below a right angle.
  softness_ = smoothing_ * smoothing_ / ((VekPIBY2 - least_[0]) * (VekPIBY2 - least_[1]));
}

double VekMixingFunctionIdeal::Eval(const double* x) const {
  double f;
  Eval(x, VekEvalValue, &f, nullptr, nullptr);
  return f;
}

void VekMixingFunctionIdeal::Eval(const double* x, int options, double* f, double* gradient, double*) const {
  // Such a request is only traced; value and gradient are still delivered.
  if (options & kHessian)
    VekGetDebugTrace() << "#WARNING : " << IsA() << " - Second derivative calculation not implemented \n";
  VekMathVector points[3], derivatives[3][2];
  for (int i = 0, k = 2; i < 3; k += sides_[i++].GetNumberOfParams()) {
    if (sides_[i].GetCurve()) {
      VekMathVector curve[4];
      sides_[i].EvalCurve(x[k], curve);
      points[i] = curve[0], derivatives[i][0] = curve[1];
    } else {
      const VekBlendContact contact = sides_[i].Eval(x + k, false);
      points[i] = contact.P, derivatives[i][0] = contact.Pu, derivatives[i][1] = contact.Pv;
    }
  }
  const VekMathVector away[2] = {points[0] - points[2], points[1] - points[2]};
  const double r[2] = {std::sqrt(softness_ + away[0].SquareNorm()), std::sqrt(softness_ + away[1].SquareNorm())};
  const double excess[2] = {x[0] - least_[0], x[1] - least_[1]}, product = excess[0] * excess[1];
  // With smoothing 0.1 and both distances 10, a zero needs a product of about 1e-4: if one angle
  // exceeds its least by 0.5, the other does by 0.0002.
  if (f) *f = product * r[0] * r[1] - smoothing_ * smoothing_;
  if (!(options & kGradient) || !gradient) return;
  gradient[0] = excess[1] * r[0] * r[1], gradient[1] = excess[0] * r[0] * r[1];
  // By a move of each point.
  const VekMathVector by[2] = {away[0] * (product * r[1] / r[0]), away[1] * (product * r[0] / r[1])};
  // Only differences to the third point count, so moving it acts like the opposite move of both
  // others.
  const VekMathVector moves[3] = {by[0], by[1], -(by[0] + by[1])};
  for (int i = 0, k = 2; i < 3; ++i)
    for (int j = 0; j < sides_[i].GetNumberOfParams(); ++j) gradient[k++] = moves[i] * derivatives[i][j];
}
