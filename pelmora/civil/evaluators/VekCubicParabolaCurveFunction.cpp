/*
 * Keeps the cubic coefficient and compares, prints and records it as a, although it is set through
 * its reciprocal K.
 */
#include "VekCubicParabolaCurveFunction.h"

#include <cmath>

#include "VekCivilComparison.h"
#include "VekOzmStream.h"

void VekCubicParabolaCurveFunction::SetCoefficient(double K) {
  // A K near 0 would make the division blow up, so it gives the line. The sign of K survives, and
  // a negative one bends the curve to the right.
  a_ = std::fabs(K) > GetTolerance().SquareEpsg() ? 1 / K : 0;
}

bool VekCubicParabolaCurveFunction::Compare(const VekCivilCurveFunction& other, VekOzmOutput* out) const {
  const double recorded = static_cast<const VekCubicParabolaCurveFunction&>(other).a_;
  return VekCivilComparison{GetTolerance(), "Cubic parabola", out}.Value("coef-K", "K", a_, recorded);
}

void VekCubicParabolaCurveFunction::Dump(VekOzmOutput& out) const {
  out << " with cubic coef: " << VekGeoOpDebug::StringFromDouble(a_, VekGeoOpDebug::_ScaleInvSqLen) << "\n";
}

void VekCubicParabolaCurveFunction::Stream(VekOzmStream& stream) const { stream.WriteDouble(a_); }
