/*
 * Answers the ball equations for two planes from a linear form instead of the surfaces. The
 * constructor evaluates the base class once, in the middle of both limits, and keeps the value and
 * the slopes there; the evaluations then extend these to other parameters.
 */
#include "VekConstantFilletEquationPlnPln.h"

#include <algorithm>

#include "VekMathNxNFullMatrix.h"
#include "VekSurface.h"

VekConstantFilletEquationPlnPln::VekConstantFilletEquationPlnPln(VekSoftwareConfiguration* configuration,
                                                                 VekSurface* plane1, int side1, VekSurface* plane2,
                                                                 int side2, double radius1, double radius2,
                                                                 const VekTolerance& tolerance)
    : VekConstantFilletEquation(configuration, plane1, side1, plane2, side2, radius1, radius2, tolerance) {
  plane1->GetLimits().GetMiddle(origin_[0], origin_[1]);
  plane2->GetLimits().GetMiddle(origin_[2], origin_[3]);
  VekMathNxNFullMatrix J(4);
  // The base class must be named: a plain call would reach the override below, which reads slopes_
  // before it is filled.
  VekConstantFilletEquation::Eval(origin_, value_, &J);
  isSingular_ = VekConstantFilletEquation::IsSingularPoint(origin_);
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 4; ++k) slopes_[i][k] = J.GetCoef(i, k);
}

void VekConstantFilletEquationPlnPln::Eval(const double* x, double* f) {
  for (int i = 0; i < 3; ++i) {
    f[i] = value_[i];
    for (int k = 0; k < 4; ++k) f[i] += slopes_[i][k] * (x[k] - origin_[k]);
  }
}

void VekConstantFilletEquationPlnPln::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (f) Eval(x, f);
  if (J) EvalJacobian(x, J);
}

void VekConstantFilletEquationPlnPln::EvalJacobian(const double*, VekMathNxNFullMatrix* J) {
  // Rows 0 to 2 are written, one per coordinate; a fourth row of the matrix is left as the caller
  // has it.
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 4; ++k) J->SetCoef(i, k, slopes_[i][k]);
}

bool VekConstantFilletEquationPlnPln::EvalBend(const double*, const double*, double* bend) const {
  // Linear equations have no second derivative, whatever the direction.
  std::fill_n(bend, 3, 0.0);
  return true;
}
