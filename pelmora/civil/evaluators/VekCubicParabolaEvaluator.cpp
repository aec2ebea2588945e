/*
 * Makes, records and reads back cubic parabolas y = x^3 / K. The evaluation itself lies in the
 * function object handed to the delegated base class; this class adds the accuracy option.
 * VekCreateCubicParabolaEvaluator checks the extent and wraps the curve, which starts at the
 * origin, in its placement.
 */
#include "VekCubicParabolaEvaluator.h"

#include "VekCubicParabolaCurveFunction.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/civil/VekCivilVersioning.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Builds the function completely before the base constructor runs, as that one takes it over.
static std::unique_ptr<VekCivilCurveFunction> MakeFunction(VekSoftwareConfiguration* configuration,
                                                           const VekTolerance& tolerance, double K) {
  auto function = std::make_unique<VekCubicParabolaCurveFunction>(configuration, tolerance);
  function->SetCoefficient(K);
  return function;
}

VekCubicParabolaEvaluator::VekCubicParabolaEvaluator(const Data& data, double K, bool accurate)
    : VekBasis2DCurveDelegatedEvaluator(data, MakeFunction(data.configuration, *data.tolerance, K)),
      accurate_(accurate) {}

VekCubicParabolaEvaluator::VekCubicParabolaEvaluator(const VekTolerance& tolerance,
                                                     VekSoftwareConfiguration* configuration, double start, double end,
                                                     double K, bool accurate)
    : VekBasis2DCurveDelegatedEvaluator(configuration, tolerance, MakeFunction(configuration, tolerance, K)),
      accurate_(accurate) {
  SetDomain(start, end, false);
}

void VekCubicParabolaEvaluator::DumpData(VekOzmOutput& out) const {
  VekBasis2DCurveDelegatedEvaluator::DumpData(out);
  out << " with option _IsAccurate: " << VekGeoOpDebug::StringFromVekBoolean(accurate_) << "\n";
}

void VekCubicParabolaEvaluator::StreamData(VekOzmStream& stream) const {
  // The option precedes the data of the base class, and Read depends on that order.
  stream.WriteBoolean(accurate_);
  VekBasis2DCurveDelegatedEvaluator::StreamData(stream);
}

VekBasis2DCurveEvaluator* VekCubicParabolaEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  const bool accurate = stream.Read<bool>();
  // The coefficient is an inverse squared length, hence the power -2 for a change of scale.
  const double a = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, -2);
  // The record holds a but the constructor wants K = 1 / a. A straight curve has a = 0; it is
  // passed on as K = 0, which SetCoefficient turns into a = 0 again.
  return new VekCubicParabolaEvaluator(data, a != 0 ? 1 / a : 0, accurate != 0);
}

long VekCreateCubicParabolaEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                     const VekMathTransformation2D& placement, double a2, double start, double end,
                                     bool accurate, VekBasis2DCurveEvaluator*& evaluator) {
  // Beyond this part of the length the radius grows again.
  constexpr double kSmallestRadius = 0.04395409801;
  evaluator = nullptr;
  // The flag decides whether a2 is K / 6, which is radius times length, or K itself: 10000 gives K
  // = 60000 or 10000.
  const double K = VekCivilVersioning::IsActive_R48_IR818547() ? 6 * a2 : a2;
  // With K / 6 = 10000 an end of 400 passes, as the limit is about 7033; an end of 500 needs 10989
  // and returns 1 with a null evaluator. A negative K is refused here too.
  if (K / 6 < kSmallestRadius * end * end) return 1;
  evaluator = new VekLinearTransformed2DCurveEvaluator(
      tolerance, configuration, placement,
      new VekCubicParabolaEvaluator(tolerance, configuration, start, end, K, accurate));
  return S_OK;
}
