/*
 * Describes a transition of length 1 by its ratio and finds the ratio that gives a wanted angle,
 * shifting or chord direction. At builds the curve for a ratio and measures its end. The inverse
 * functions run a search over At, starting from the answer for a nearly flat transition.
 */
#include "VekTransitionShape.h"

#include <cmath>

#include "VekCivilRoots.h"
#include "VekCubicParabolaCurveFunction.h"
#include "VekMathConstants.h"
#include "VekSineHalfWaveCurveFunction.h"
#include "VekThetaSpiralEvaluator.h"
#include "VekTolerance.h"

bool VekTransitionShape::IsCartesian() const {
  return type_ == VekCivilCurve_Parabola_3 || type_ == VekCivilCurve_SineHalfWavelengthDiminishingTangent;
}

// The abscissa up to which a curve y(x) of this kind is 1 long.
template <class Function>
static double FindExtent(Function& curve, double radius) {
  // Each trial reshapes the curve, since x is one of its own parameters.
  const auto excess = [&](double x) {
    curve.SetParameters(radius, x);
    return curve.GetLength(0, x) - 1;
  };
  // A curve over the abscissas 0 to 1 is at least 1 long, so the solution lies at or below 1.
  return VekPolishRoot(excess, 1e-3, excess(1e-3), 1, excess(1));
}

VekTransitionShape::End VekTransitionShape::At(double ratio) const {
  // Written as a negation so that NaN is refused too.
  if (!(ratio >= 0) || (!IsCartesian() && ratio > kMostRatio)) return {NAN, NAN, NAN, NAN, NAN};
  // The straight line, taken apart because its radius would be a division by zero.
  if (ratio == 0) return {0, 0, 1, 0, 1};
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  const double radius = 1 / ratio;
  if (!IsCartesian()) {
    const auto spiral = VekNewThetaSpiralEvaluator(tolerance, configuration_, type_, 1, 0, ratio, false);
    if (!spiral) return {NAN, NAN, NAN, NAN, NAN};  // no such transition
    double end[2];
    spiral->Eval(1, end);
    // The curvature grows from 0 to the ratio and averages half of it, so over length 1 a ratio of
    // 0.5 turns by 0.25.
    return {ratio / 2, spiral->ComputeShifting(), end[0], end[1], 1};
  }
  const auto describe = [&](const VekCivilCurveFunction& curve, double x) {
    const VekMathVector2D tangent = curve.EvalFirstDeriv(x);
    const VekMathPoint2D end = curve.EvalPoint(x);
    // The half angle gives radius * (1 - cos) without subtracting nearly equal numbers. For a
    // ratio of 0.1 the shifting is about 0.0042.
    const double angle = std::atan2(tangent[1], tangent[0]), half = std::sin(angle / 2);
    return End{angle, end[1] - 2 * radius * half * half, end[0], end[1], x};
  };
  if (type_ == VekCivilCurve_SineHalfWavelengthDiminishingTangent) {
    VekSineHalfWaveCurveFunction curve(configuration_, tolerance);
    const double x = FindExtent(curve, radius);
    // The search leaves the curve as its last trial set it, which need not be the solution.
    curve.SetParameters(radius, x);
    return describe(curve, x);
  }
  VekCubicParabolaCurveFunction curve(configuration_, tolerance);
  curve.SetCoefficient(6 * radius);
  // The coefficient depends on the radius alone, so trials leave this curve as it is.
  const auto excess = [&](double x) { return curve.GetLength(0, x) - 1; };
  return describe(curve, VekPolishRoot(excess, 0, -1, 1, excess(1)));
}

template <class F>
double VekTransitionShape::Find(const F& value, double wanted, double guess) const {
  return VekFindRise([&](double ratio) { return value(ratio, At(ratio)); }, wanted, guess);
}

double VekTransitionShape::FromAngle(double angle) const {
  if (!IsCartesian()) return 2 * angle;
  // The tangent of a curve y(x) does not reach the vertical.
  if (!(angle < VekPIBY2)) return NAN;
  return Find([](double, const End& end) { return end.angle; }, angle, 2 * angle);
}

// Setting ratio / 24 * ratio^power equal to the value gives the first guess: 0.24 for power 0 and
// value 0.01.
double VekTransitionShape::FromShifting(double power, double value) const {
  // Flat transitions have a shifting of about a 24th of the ratio.
  return Find([&](double ratio, const End& end) { return end.shifting * std::pow(ratio, power); }, value,
              std::pow(24 * value, 1 / (1 + power)));
}

double VekTransitionShape::FromChord(double angle) const {
  // A flat transition ends near x = 1 and y = ratio / 6, hence the factor.
  return Find([](double, const End& end) { return std::atan2(end.y, end.x); }, angle, 6 * angle);
}
