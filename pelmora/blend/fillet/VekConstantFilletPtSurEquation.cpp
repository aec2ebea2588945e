/*
 * Evaluates the one equation in (u, v) that holds while the ball touches both the point and the
 * surface, together with its gradient, bend, end constraint and singular places. The centre is the
 * contact moved by distance_ along the normal, and its distance from point_ is compared with
 * radius_. Values, gradient, singularity and orientation take their contact from EvalContact,
 * which applies the side chosen with KeepFold; EvalBend makes the same choice through the sign of
 * the distance.
 */
#include "VekConstantFilletPtSurEquation.h"

#include "VekMathNxNFullMatrix.h"

VekConstantFilletPtSurEquation::VekConstantFilletPtSurEquation(VekSoftwareConfiguration* configuration,
                                                               const VekBlendSide& point, const VekBlendSide& surface,
                                                               double radius, const VekTolerance& tolerance)
    : VekConnectEquation(configuration, tolerance, 2),
      point_(point.EvalPoint(nullptr)),
      surface_(surface),
      radius_(radius),
      distance_(surface.GetSide() * radius) {}

void VekConstantFilletPtSurEquation::EvalContact(const double* x, bool withNormalDerivs,
                                                 VekBlendContact& contact) const {
  surface_.Eval(x, withNormalDerivs, contact);
  if (keptFold_ == 0 || keptFold_ * surface_.EvalFold(x) >= 0) return;
  // The derivatives turn together with the normal, else the gradient would no longer belong to the
  // value.
  contact.N = -contact.N, contact.Nu = -contact.Nu, contact.Nv = -contact.Nv;
}

void VekConstantFilletPtSurEquation::EvalConstraint(const double* x, double& g) {
  // At the fold itself there is no normal: the blend ends before.
  constexpr double kLeastArea = 1e-4;
  // With a kept fold the value falls to zero just before the fold: a fold measure of 0.5 gives
  // 0.4999 radii, 0 gives -0.0001 radii. Otherwise it is constant and ends nothing.
  g = keptFold_ == 0 || passesFolds_ ? radius_ : radius_ * (keptFold_ * surface_.EvalFold(x) - kLeastArea);
}

void VekConstantFilletPtSurEquation::Eval(const double* x, double* f) { Eval(x, f, nullptr); }
void VekConstantFilletPtSurEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) { Eval(x, nullptr, J); }

void VekConstantFilletPtSurEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact contact;
  EvalContact(x, J != nullptr, contact);
  const VekMathVector arm = contact.P + contact.N * distance_ - point_;
  // Near a solution this is about the error of the distance: radius 2 and an arm of 2.1 give (4.41
  // / 2 - 2) / 2 = 0.1025.
  if (f) *f = (arm.SquareNorm() / radius_ - radius_) / 2;
  if (!J) return;
  J->SetCoef(0, 0, arm * (contact.Pu + contact.Nu * distance_) / radius_);
  J->SetCoef(0, 1, arm * (contact.Pv + contact.Nv * distance_) / radius_);
}

int VekConstantFilletPtSurEquation::IsSingularPoint(const double* x) {
  VekBlendContact contact;
  EvalContact(x, false, contact);
  const VekMathVector arm = contact.P + contact.N * distance_ - point_;
  // On a solution the arm is as long as the radius, so the squared cross product is the squared
  // radius times the squared sine between arm and normal.
  return !contact.isRegular ||
         (arm ^ contact.N).SquareNorm() <= kVekParallelSine * kVekParallelSine * radius_ * radius_;
}

int VekConstantFilletPtSurEquation::GetTangentOrientation(int sense, const double* x, const double* t) const {
  VekBlendContact contact;
  EvalContact(x, false, contact);
  const VekMathVector arm = contact.P + contact.N * distance_ - point_;
  // Reversing t reverses the sign and so the answer. A way of zero gives 1 for either sense.
  const double along = contact.GetWay(t) * (arm ^ contact.N);
  return (sense == 1 && along > 0) || (sense == -1 && along < 0) ? -1 : 1;
}

bool VekConstantFilletPtSurEquation::EvalBend(const double* x, const double* t, double* bend) const {
  VekBlendMotion contact, normal;
  surface_.EvalAlong(x, t, contact, normal);
  // Turning the distance here does what EvalContact does by turning the normal with its
  // derivatives.
  const double distance = keptFold_ * surface_.EvalFold(x) < 0 ? -distance_ : distance_;
  const VekMathVector arm = contact.value + normal.value * distance - point_;
  const VekMathVector first = contact.first + normal.first * distance;
  *bend = (first.SquareNorm() + arm * (contact.second + normal.second * distance)) / radius_;
  return true;
}
