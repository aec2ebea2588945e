#include "VekConstantFilletPtSurEquation.h"

#include "VekMathNxNFullMatrix.h"

// Smaller sines of the section's angle count as none.
constexpr double kParallelSine = 1e-3;

VekConstantFilletPtSurEquation::VekConstantFilletPtSurEquation(VekSoftwareConfiguration* configuration,
                                                               const VekBlendSide& point, const VekBlendSide& surface,
                                                               double radius, const VekTolerance& tolerance)
    : VekConnectEquation(configuration, tolerance, 2),
      point_(point.EvalPoint(nullptr)),
      surface_(surface),
      radius_(radius),
      distance_(surface.GetSide() * radius) {}

void VekConstantFilletPtSurEquation::Eval(const double* x, double* f) { Eval(x, f, nullptr); }
void VekConstantFilletPtSurEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) { Eval(x, nullptr, J); }

void VekConstantFilletPtSurEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact contact;
  surface_.Eval(x, J != nullptr, contact);
  const VekMathVector arm = contact.P + contact.N * distance_ - point_;
  if (f) *f = (arm.SquareNorm() / radius_ - radius_) / 2;
  if (!J) return;
  J->SetCoef(0, 0, arm * (contact.Pu + contact.Nu * distance_) / radius_);
  J->SetCoef(0, 1, arm * (contact.Pv + contact.Nv * distance_) / radius_);
}

int VekConstantFilletPtSurEquation::IsSingularPoint(const double* x) {
  VekBlendContact contact;
  surface_.Eval(x, false, contact);
  const VekMathVector arm = contact.P + contact.N * distance_ - point_;
  return !contact.isRegular || (arm ^ contact.N).SquareNorm() <= kParallelSine * kParallelSine * radius_ * radius_;
}

int VekConstantFilletPtSurEquation::GetTangentOrientation(int sense, const double* x, const double* t) const {
  VekBlendContact contact;
  surface_.Eval(x, false, contact);
  const VekMathVector arm = contact.P + contact.N * distance_ - point_;
  const double along = (contact.Pu * t[0] + contact.Pv * t[1]) * (arm ^ contact.N);
  return (sense == 1 && along > 0) || (sense == -1 && along < 0) ? -1 : 1;
}

bool VekConstantFilletPtSurEquation::EvalBend(const double* x, const double* t, double* bend) const {
  constexpr double kStraight[2] = {0, 0};
  VekBlendMotion contact, normal;
  surface_.EvalAlong(x, t, kStraight, contact, normal);
  const VekMathVector arm = contact.value + normal.value * distance_ - point_;
  const VekMathVector first = contact.first + normal.first * distance_;
  *bend = (first.SquareNorm() + arm * (contact.second + normal.second * distance_)) / radius_;
  return true;
}
