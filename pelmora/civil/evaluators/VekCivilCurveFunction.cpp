/*
 * Derives radius, length, turning angle and shift of a transition from the point and derivative
 * functions that the concrete curve supplies.
 */
#include "VekCivilCurveFunction.h"

#include <cmath>

#include "VekCurveLengthIntegration.h"
#include "VekMathConstants.h"
#include "VekTolerance.h"

double VekCivilCurveFunction::GetRadiusOfCurvature(double x) const {
  const VekMathVector2D d1 = EvalFirstDeriv(x);
  // The division by speed cubed is needed because x is no arc length.
  const double speed = d1.Norm(), curvature = std::fabs(d1 ^ EvalSecondDeriv(x)) / (speed * speed * speed);
  return curvature < tolerance_->RelativeEpsilon() / tolerance_->Scale() ? VekMathInfinite : 1 / curvature;
}

double VekCivilCurveFunction::GetLength(double from, double to) const {
  return VekCurveLengthIntegration(configuration_, *this).Integrate(from, to);
}

double VekCivilCurveFunction::GetTangentAngle(double from, double to) const {
  const double angle = EvalFirstDeriv(from).GetAngleTo(EvalFirstDeriv(to));
  return angle < 0 ? angle + Vek2PI : angle;
}

// y - R (1 - cos angle), written so that a flat transition keeps its digits.
double VekCivilCurveFunction::GetShifting(double x, double radius) const {
  const VekMathVector2D d1 = EvalFirstDeriv(x);
  // Uses 1 - cos a = 2 sin^2(a / 2). At a = 1e-9 the cosine rounds to 1 and the difference to 0,
  // while this form keeps 5e-19.
  const double half = std::sin(0.5 * std::atan2(d1[1], d1[0]));
  return EvalPoint(x)[1] - 2 * radius * half * half;
}
