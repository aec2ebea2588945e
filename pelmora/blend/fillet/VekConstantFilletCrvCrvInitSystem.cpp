/*
 * Sets up two equations for a ball that touches a given point of one curve and some point of
 * another. The constructor builds a frame across the tangent at the given point, and EvalCentre
 * runs on a circle in it, so the first contact holds by construction and only F and G remain to be
 * solved. Their derivatives by s rest on EvalTurn.
 */
#include "VekConstantFilletCrvCrvInitSystem.h"

#include <cmath>

VekConstantFilletCrvCrvInitSystem::VekConstantFilletCrvCrvInitSystem(VekSoftwareConfiguration* configuration,
                                                                     const VekBlendSide& fixed, double t,
                                                                     const VekBlendSide& searched, double radius,
                                                                     const VekTolerance& tolerance)
    : VekMathSystemXY(configuration, tolerance), searched_(searched), radius_(radius) {
  VekMathVector c[4];
  fixed.EvalCurve(t, c);
  place_ = c[0];
  const VekMathVector tangent = c[1] / c[1].Norm();
  // Any axis that is far from the tangent.
  const VekMathVector axis = std::fabs(tangent[0]) < 0.7 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
  // The sine between tangent and axis is at least 0.7, so the product cannot vanish. For the
  // tangent (0, 0, 1) second_ is (0, 1, 0) and first_ is (1, 0, 0).
  second_ = tangent ^ axis, second_ = second_ / second_.Norm();
  first_ = second_ ^ tangent;
}

// Values and first derivatives.
bool VekConstantFilletCrvCrvInitSystem::IsOption(int mask) const { return (mask & ~0x33) == 0; }

VekMathVector VekConstantFilletCrvCrvInitSystem::EvalCentre(double s) const {
  const double angle = s / radius_;
  return place_ + (first_ * std::cos(angle) + second_ * std::sin(angle)) * radius_;
}
VekMathVector VekConstantFilletCrvCrvInitSystem::EvalTurn(double s) const {
  const double angle = s / radius_;
  // The radius cancels against the 1 / radius_ of the angle, which leaves a unit vector.
  return second_ * std::cos(angle) - first_ * std::sin(angle);
}

double VekConstantFilletCrvCrvInitSystem::EvalF(double s, double w) const {
  VekMathVector c[4];
  searched_.EvalCurve(w, c);
  return (EvalCentre(s) - c[0]) * c[1] / c[1].Norm();
}
double VekConstantFilletCrvCrvInitSystem::EvalG(double s, double w) const {
  // Near a root this is close to distance minus radius: radius 2 and distance 2.1 give 0.1025.
  return ((EvalCentre(s) - searched_.EvalPoint(&w)).SquareNorm() / radius_ - radius_) / 2;
}
double VekConstantFilletCrvCrvInitSystem::EvalFirstDerivFX(double s, double w) const {
  VekMathVector c[4];
  searched_.EvalCurve(w, c);
  return EvalTurn(s) * c[1] / c[1].Norm();
}
double VekConstantFilletCrvCrvInitSystem::EvalFirstDerivFY(double s, double w) const {
  VekMathVector c[4];
  searched_.EvalCurve(w, c);
  const double speed = c[1].Norm();
  const VekMathVector tangent = c[1] / speed;
  // The second derivative loses its part along the tangent, as the unit tangent can only turn; the
  // last term comes from the contact's own motion.
  return (EvalCentre(s) - c[0]) * (c[2] - tangent * (tangent * c[2])) / speed - speed;
}
double VekConstantFilletCrvCrvInitSystem::EvalFirstDerivGX(double s, double w) const {
  return (EvalCentre(s) - searched_.EvalPoint(&w)) * EvalTurn(s) / radius_;
}
double VekConstantFilletCrvCrvInitSystem::EvalFirstDerivGY(double s, double w) const {
  VekMathVector c[4];
  searched_.EvalCurve(w, c);
  // Equals -F times the speed over the radius, so it vanishes at a root.
  return -((EvalCentre(s) - c[0]) * c[1]) / radius_;
}
