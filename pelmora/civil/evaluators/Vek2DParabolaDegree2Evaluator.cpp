/*
 * Handles the parabola y = c x^2 as the polynomials x = t and y = c t^2, which the base class
 * evaluates. The coefficient c is the one stored shape value; the parameter F is turned into it on
 * construction and won back from it in ExtractApex. Length has a closed form here, and comparison
 * looks at the placed apex, axis and F instead of the coefficients.
 */
#include "Vek2DParabolaDegree2Evaluator.h"

#include <cmath>

#include "VekCivilComparison.h"
#include "VekMathTransformation2D.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

Vek2DParabolaDegree2Evaluator::Vek2DParabolaDegree2Evaluator(const Data& data, double coefficient)
    : Vek2DPolynomialCurveEvaluator(data) {
  // The coefficient must stay last in the y list, where GetLeadingYCoefficient finds it.
  SetPolynomials({0, 1}, {0, 0, coefficient});
}

Vek2DParabolaDegree2Evaluator::Vek2DParabolaDegree2Evaluator(const VekTolerance& tolerance,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekMathInterval& domain, double F)
    : Vek2DPolynomialCurveEvaluator(configuration, tolerance, domain) {
  // F = 50 gives 0.01. An F within the tolerance of 0 would make the quotient explode, so it gives
  // 0, still as a list of three.
  SetPolynomials({0, 1}, {0, 0, std::fabs(F) > tolerance.Epsg() ? 1 / (2 * F) : 0});
}

// Integrates sqrt(1 + (2 c x)^2) from the apex to each end and subtracts. With c = 0.5 and x = 1
// the slope is 1 and the length (0.8814 + 1.4142) / 2 = 1.1478. The integral is odd in x, so a
// range across the apex works: -1 to 1 gives 2.2956.
long Vek2DParabolaDegree2Evaluator::ComputeLength(double from, double to, double& length) const {
  const double c = GetLeadingYCoefficient();
  const auto fromApex = [&](double x) {
    // The closed form divides by c. For a nearly flat curve the abscissa itself is the length; c
    // is one over a length, hence the limit is divided by the scale.
    if (!(std::fabs(c) > GetTolerance().RelativeEpsilon() / GetTolerance().Scale())) return x;
    const double slope = 2 * c * x;
    return (std::asinh(slope) + slope * std::sqrt(1 + slope * slope)) / (4 * c);
  };
  length = fromApex(to) - fromApex(from);
  return S_OK;
}

// Undoes the constructor: c = 0.01 gives F = 50. Without a placement the apex is the origin and
// the axis runs along x.
long Vek2DParabolaDegree2Evaluator::ExtractApex(const VekMathTransformation2D* place, Apex& apex) const {
  const double c = GetLeadingYCoefficient();
  if (!(std::fabs(c) > GetTolerance().RelativeEpsilon() / GetTolerance().Scale())) return E_FAIL;
  apex = {1 / (2 * c), {0, 0}, {1, 0}};
  if (place) {
    apex.point = *place * apex.point;
    apex.axis = *place * apex.axis;
    // A mirror in the x axis leaves the axis at (1, 0) but opens the curve downwards, which the
    // sign of F has to show.
    if (place->Determinant() < 0) apex.F = -apex.F;
  }
  return S_OK;
}

bool Vek2DParabolaDegree2Evaluator::CompareData(const VekBasis2DCurveEvaluator& other,
                                                const VekMathTransformation2D* place,
                                                const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const {
  const auto& recorded = static_cast<const Vek2DParabolaDegree2Evaluator&>(other);
  const VekCivilComparison compare{GetTolerance(), "Parabola (deg-2)", out};
  Apex own, reference;
  const long status = ExtractApex(place, own), recordedStatus = recorded.ExtractApex(otherPlace, reference);
  if (status != S_OK || recordedStatus != S_OK)
    return compare.Tell("extract status", "coef", VekGeoOpDebug::StringFromStatus(static_cast<int>(status)),
                        VekGeoOpDebug::StringFromStatus(static_cast<int>(recordedStatus)));
  // The slack for F grows with its size, so that rounding in a very flat curve does not count as a
  // difference, but it never falls below Epsg.
  return compare.Place("apex", own.point, reference.point) &&
         compare.Direction("direction", own.axis, reference.axis) &&
         (VekIsEqual(own.F, reference.F, std::max(GetTolerance().Epsg(), std::fabs(own.F) * compare.kRounding)) ||
          compare.Tell("parameter", "F", VekGeoOpDebug::StringFromDouble(own.F),
                       VekGeoOpDebug::StringFromDouble(reference.F)));
}

void Vek2DParabolaDegree2Evaluator::StreamData(VekOzmStream& stream) const {
  stream.WriteDouble(GetLeadingYCoefficient());
}

// The coefficient is one over a length, so it is read with -1 where the radius of a circle takes
// 1.
VekBasis2DCurveEvaluator* Vek2DParabolaDegree2Evaluator::Read(VekOzmStream& stream, int, const Data& data) {
  const double coefficient = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, -1);
  return new Vek2DParabolaDegree2Evaluator(data, coefficient);
}
