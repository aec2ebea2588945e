/*
 * Declares the evaluator of the sine half-wave transition and the function that creates it already
 * placed. The class adds only construction, reading and its name; evaluation comes from the
 * delegated base class.
 */
#pragma once

#include "VekBasis2DCurveDelegatedEvaluator.h"
#include "VekMathTransformation2D.h"

// The sine half-wave transition by its abscissa.
class VekSineHalfWaveDimTanEvaluator : public VekBasis2DCurveDelegatedEvaluator {
 public:
  // Sets no domain itself, unlike the constructor below.
  VekSineHalfWaveDimTanEvaluator(const Data& data, double radius, double X);
  // Radius and X must not be zero, for the function divides by both.
  VekSineHalfWaveDimTanEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration, double radius,
                                 double X);  // from 0 to X
  // Returns a new evaluator that the caller owns.
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);
  const char* IsA() const override { return "VekSineHalfWaveDimTanEvaluator"; }
};

// The transition, placed.
long VekCreateSineHalfWaveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                    const VekMathTransformation2D& placement, double X, double radius,
                                    VekBasis2DCurveEvaluator*& evaluator);
