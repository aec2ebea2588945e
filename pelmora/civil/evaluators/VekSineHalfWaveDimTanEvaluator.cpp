/*
 * Wraps the sine half-wave function in an evaluator whose parameter is the abscissa. MakeFunction
 * builds the function with its parameters already set, and the delegated base class takes it over
 * and evaluates through it. The curve starts at the origin of its own frame; the creating function
 * at the end puts it into a placement.
 */
#include "VekSineHalfWaveDimTanEvaluator.h"

#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekOzmStream.h"
#include "VekSineHalfWaveCurveFunction.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// A free function, because the result is needed as a base class argument, before the evaluator
// itself exists.
static std::unique_ptr<VekCivilCurveFunction> MakeFunction(VekSoftwareConfiguration* configuration,
                                                           const VekTolerance& tolerance, double radius, double X) {
  auto function = std::make_unique<VekSineHalfWaveCurveFunction>(configuration, tolerance);
  function->SetParameters(radius, X);
  return function;
}

VekSineHalfWaveDimTanEvaluator::VekSineHalfWaveDimTanEvaluator(const Data& data, double radius, double X)
    : VekBasis2DCurveDelegatedEvaluator(data, MakeFunction(data.configuration, *data.tolerance, radius, X)) {}

VekSineHalfWaveDimTanEvaluator::VekSineHalfWaveDimTanEvaluator(const VekTolerance& tolerance,
                                                               VekSoftwareConfiguration* configuration, double radius,
                                                               double X)
    : VekBasis2DCurveDelegatedEvaluator(configuration, tolerance, MakeFunction(configuration, tolerance, radius, X)) {
  // X is the end of the domain as well as a parameter of the shape, so the evaluator covers
  // exactly the whole transition.
  SetDomain(0, X, false);
}

VekBasis2DCurveEvaluator* VekSineHalfWaveDimTanEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  // Read in the order in which the function streams them. Both are lengths and go through the
  // scale manager.
  const double radius = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1);
  const double X = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1);
  return new VekSineHalfWaveDimTanEvaluator(data, radius, X);
}

// Takes X before the radius, whereas the evaluator's constructor takes the radius first; both are
// doubles, so the compiler will not notice a swap.
long VekCreateSineHalfWaveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                    const VekMathTransformation2D& placement, double X, double radius,
                                    VekBasis2DCurveEvaluator*& evaluator) {
  // The placement owns the new inner evaluator, and the caller receives the outer one to release.
  evaluator = new VekLinearTransformed2DCurveEvaluator(
      tolerance, configuration, placement, new VekSineHalfWaveDimTanEvaluator(tolerance, configuration, radius, X));
  return S_OK;
}
