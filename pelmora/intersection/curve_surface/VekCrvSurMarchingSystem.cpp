/*
 * Adds to the equations of the foot what a march along their solutions needs: a bound on the
 * distance between curve and surface, and a step length. The bound is a function that turns
 * negative once the gap exceeds the maximum. The step follows the curvature of the curve, within
 * limits set either per variable or as one length, depending on the constructor.
 */
#include "pelmora/intersection/VekCrvSurMarchingSystem.h"

#include <algorithm>
#include <cmath>

#include "VekCrvSurPlace.h"
#include "VekGivenArray.h"
#include "VekTolerance.h"

VekCrvSurMarchingSystem::VekCrvSurMarchingSystem(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x,
                                                 const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                 const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                 const VekMathFunctionXY* Z, double maxDistance,
                                                 const double maxSteps[3], double minStep,
                                                 const VekTolerance& tolerance, const VekMathAttrList* attributes)
    : VekCrvSurImplicitSystem(configuration, x, y, z, X, Y, Z, tolerance, attributes),
      maxDistance_(maxDistance),
      minStep_(minStep),
      stepLength_(0) {
  std::copy_n(VekGivenArray(maxSteps), 3, maxSteps_);
}

VekCrvSurMarchingSystem::VekCrvSurMarchingSystem(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x,
                                                 const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                 const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                 const VekMathFunctionXY* Z, double maxDistance, double stepLength,
                                                 double minStep, const VekTolerance& tolerance,
                                                 const VekMathAttrList* attributes)
    : VekCrvSurImplicitSystem(configuration, x, y, z, X, Y, Z, tolerance, attributes),
      maxDistance_(maxDistance),
      minStep_(minStep),
      stepLength_(stepLength) {
  // Equal shares whose diagonal is the step length again: 3 gives 1.732 for each variable, and the
  // root of 3 * 1.732^2 is 3.
  std::fill(maxSteps_, maxSteps_ + 3, stepLength / std::sqrt(3.0));
}

void VekCrvSurMarchingSystem::EvalConstraint(const double* x, double& g, double* gradient) {
  Place p;
  Evaluate(x, false, p);
  // Squares avoid a root, whose derivative fails at a crossing, where the gap is null. With a
  // maximum of 2, a gap of 1.5 gives 4 - 2.25 = 1.75.
  g = maxDistance_ * maxDistance_ - p.gap.SquareNorm();
  gradient[0] = -2 * (p.gap * p.along), gradient[1] = 2 * (p.gap * p.su), gradient[2] = 2 * (p.gap * p.sv);
}

void VekCrvSurMarchingSystem::EvalConstraint(const double* x, double& g) {
  double gradient[3];
  EvalConstraint(x, g, gradient);
}

void VekCrvSurMarchingSystem::EvalConstraintJacobian(const double* x, double* gradient) {
  double g;
  EvalConstraint(x, g, gradient);
}

double VekCrvSurMarchingSystem::GetLongestStep(const double* tangent) const {
  // A null step length marks the constructor with limits per variable.
  if (stepLength_ != 0) return stepLength_;
  double longest = 0;
  for (int k = 0; k < 3; ++k) {
    // A variable that hardly changes sets no limit, and its division would overflow. With limits
    // {1, 2, 4} and a tangent {0.5, 0.8, 0}, the others allow 2 and 2.5, so the step is 2.
    if (!(std::fabs(tangent[k]) > GetTolerance().RelativeEpsilon())) continue;
    const double own = maxSteps_[k] / std::fabs(tangent[k]);
    longest = longest > 0 ? std::min(longest, own) : own;
  }
  return longest > 0 ? longest : std::hypot(maxSteps_[0], maxSteps_[1], maxSteps_[2]);
}

double VekCrvSurMarchingSystem::EvalStep(double /*minStep*/, double /*maxStep*/, const double* x,
                                         const double* tangent) {
  Place p;
  Evaluate(x, true, p);
  const double square = p.along.SquareNorm();
  // Without a first derivative the curvature below would divide by zero.
  if (square == 0) return minStep_;
  const double longest = GetLongestStep(tangent);
  // The squared curvature of the curve, independent of its parametrization.
  const double squareBend = (p.along ^ p.bend).SquareNorm() / (square * square * square);
  const double squareSpeed = (tangent[1] * p.su + tangent[2] * p.sv).SquareNorm();
  // A straight curve, or a foot that stands still, gives no measure for the step.
  if (!(squareBend > 0 && squareSpeed > 0)) return longest;
  constexpr double kStretch = 30;
  const double reach = kStretch * minStep_, root = std::sqrt(1 / (reach * reach * squareBend) + 1);
  // The root of squareSpeed turns a length on the surface into a step along the tangent. With
  // minStep_ 0.01, reach is 0.3; a radius of 0.4 makes root 5/3, and at speed 1 the step is 0.6 *
  // 2.309 = 1.386. The longest step is applied last, so it wins even over minStep_.
  return std::min(std::max(2 * reach * std::sqrt((2 * root + 2) / squareSpeed), minStep_), longest);
}
