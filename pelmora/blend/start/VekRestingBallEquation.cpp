/*
 * Follows the moving contact of a ball whose other contact is held in place. The constructor fixes
 * the ball's centre and picks the unknown along which the moving contact runs. Eval and
 * EvalJacobian then give three conditions for four unknowns, which leaves a curve. Correct brings
 * a nearby place onto it, and MeasureMove tells how far the centre has strayed.
 */
#include "VekRestingBallEquation.h"

#include <algorithm>

#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"

VekRestingBallEquation::VekRestingBallEquation(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                               const VekBlendSide& second, const double radii[2], int resting,
                                               const double* x, const VekTolerance& tolerance)
    : VekConnectEquation(configuration, tolerance, 4),
      moving_(resting == 0 ? second : first),
      above_(moving_.GetSide() * radii[1 - resting]),
      rest_(2 * resting),
      move_(2 - rest_),
      place_{x[rest_], x[rest_ + 1]} {
  const VekBlendSide& side = resting == 0 ? first : second;
  VekBlendContact rest, contact;
  side.Eval(x + rest_, true, rest);
  centre_ = rest.P + rest.N * (side.GetSide() * radii[resting]);
  const double speeds[2] = {rest.Pu.Norm(), rest.Pv.Norm()};
  for (int k = 0; k < 2; ++k)
    lengths_[k] = speeds[k] > nullLength_ ? speeds[k] : 1;  // at a pole one counts for nothing
  // Along one parameter the centre stays where it is.
  moving_.Eval(x + move_, true, contact);
  const VekMathVector steps[2] = {contact.Pu + contact.Nu * above_, contact.Pv + contact.Nv * above_};
  // Compares how far the centre moves for each length of the contact's way, multiplied out so that
  // a pole does not divide by zero. On a cylinder whose radius is the ball's, steps around it
  // leave the centre alone, and aside_ points along the axis.
  const bool staysAlongU = steps[0].Norm() * contact.Pv.Norm() < steps[1].Norm() * contact.Pu.Norm();
  along_ = staysAlongU ? move_ : move_ + 1;
  aside_ = steps[staysAlongU ? 1 : 0];
  aside_.Normalize();
}

void VekRestingBallEquation::Eval(const double* x, double* f) {
  VekBlendContact contact;
  moving_.Eval(x + move_, false, contact);
  for (int k = 0; k < 2; ++k) f[k] = (x[rest_ + k] - place_[k]) * lengths_[k];
  f[2] = (contact.P + contact.N * above_ - centre_) * aside_;
}

void VekRestingBallEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  VekBlendContact contact;
  moving_.Eval(x + move_, true, contact);
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 4; ++k) J->SetCoef(i, k, 0);
  for (int k = 0; k < 2; ++k) J->SetCoef(k, rest_ + k, lengths_[k]);
  J->SetCoef(2, move_, (contact.Pu + contact.Nu * above_) * aside_);
  J->SetCoef(2, move_ + 1, (contact.Pv + contact.Nv * above_) * aside_);
}

bool VekRestingBallEquation::Correct(const VekMathIntervalND& domain, double* x, double* tangent) {
  double plane[4] = {0, 0, 0, 0}, way[4];
  // Holds the unknown along the way at its present value while the others are solved.
  plane[along_] = 1;
  // This is written even when the result is false, whereas the tangent changes only on success.
  std::copy_n(place_, 2, x + rest_);
  if (SolveOnHyperPlane(domain, plane, -x[along_], x) != VekMathOK || EvalTangent(x, way) != VekMathOK) return false;
  const double sense = way[along_] * tangent[along_] < 0 ? -1 : 1;
  for (int k = 0; k < 4; ++k) tangent[k] = sense * way[k];
  return true;
}

double VekRestingBallEquation::MeasureMove(const double* x) const {
  VekBlendContact contact;
  moving_.Eval(x + move_, false, contact);
  return (contact.P + contact.N * above_ - centre_).Norm();
}
