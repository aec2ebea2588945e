/*
 * Gives y(x) and its first three derivatives in closed form for a transition whose second
 * derivative rises from 0 at x = 0 to 1 / radius at x = X. The methods are successive derivatives
 * of one formula, so a change to one must be carried through the others. Radius and X are both
 * divisors and must be set to nonzero values before any evaluation.
 */
#include "VekSineHalfWaveCurveFunction.h"

#include <cmath>

#include "VekCivilComparison.h"
#include "VekMathConstants.h"
#include "VekOzmStream.h"

VekMathPoint2D VekSineHalfWaveCurveFunction::EvalPoint(double x) const {
  // The squared sine of the half angle stands for (1 - cos) / 2, which would lose digits by
  // cancellation near x = 0.
  const double u = x / X_, half = std::sin(VekPI * u / 2) / VekPI;
  return {x, X_ * X_ / radius_ * (u * u / 4 - half * half)};
}
VekMathVector2D VekSineHalfWaveCurveFunction::EvalFirstDeriv(double x) const {
  // At x = X the sine vanishes and the slope is X / (2 radius): 0.1 for X = 100 and radius 500.
  return {1, x / (2 * radius_) - X_ / (Vek2PI * radius_) * std::sin(VekPI * x / X_)};
}
VekMathVector2D VekSineHalfWaveCurveFunction::EvalSecondDeriv(double x) const {
  const double half = std::sin(VekPI * x / (2 * X_));
  // With the same numbers this is 0 at x = 0, 0.001 at 50 and 0.002 at 100.
  return {0, half * half / radius_};
}
VekMathVector2D VekSineHalfWaveCurveFunction::EvalThirdDeriv(double x) const {
  // Zero at both ends, so the second derivative starts and stops without a kink.
  return {0, VekPI * std::sin(VekPI * x / X_) / (2 * radius_ * X_)};
}

bool VekSineHalfWaveCurveFunction::Compare(const VekCivilCurveFunction& other, VekOzmOutput* out) const {
  const auto& recorded = static_cast<const VekSineHalfWaveCurveFunction&>(other);
  const VekCivilComparison compare{GetTolerance(), "Sine-Half-Wave", out};
  return compare.Length("RADIUS", radius_, recorded.radius_) && compare.Length("X", X_, recorded.X_);
}

void VekSineHalfWaveCurveFunction::Dump(VekOzmOutput& out) const {
  out << " with R: " << VekGeoOpDebug::StringFromDouble(radius_) << "\n  and X: " << VekGeoOpDebug::StringFromDouble(X_)
      << "\n";
}

void VekSineHalfWaveCurveFunction::Stream(VekOzmStream& stream) const {
  // The radius goes first; the evaluator that reads these two numbers back relies on it.
  stream.WriteDouble(radius_);
  stream.WriteDouble(X_);
}
