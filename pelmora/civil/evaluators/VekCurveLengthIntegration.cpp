/*
 * Integrates the curve's speed over its abscissa, asking for an accuracy that scales with the
 * span.
 */
#include "VekCurveLengthIntegration.h"

#include <cmath>

#include "VekCivilCurveFunction.h"

void VekCurveLengthIntegration::Eval(const double& x, double* speed) const { *speed = curve_.GetSpeed(x); }

double VekCurveLengthIntegration::Integrate(double from, double to) {
  // The curve is never shorter than its span in x, so this share of the span is at most the same
  // share of the length.
  constexpr double kPart = 1e-14;  // of the length
  double length = 0;
  Integration(from, to, kPart * std::fabs(to - from), length);
  return length;
}
