#pragma once

#include "VekMathTransformation2D.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// The clothoid of parameter A by its length from the inflection: the curvature at s is s / A^2.
class VekClothoideEvaluator : public VekBasis2DCurveEvaluator {
 public:
  VekClothoideEvaluator(const Data& data, double A);
  VekClothoideEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration, double A, double start,
                        double end);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);

  const char* IsA() const override { return "VekClothoideEvaluator"; }
  long Eval(double s, double xy[2]) const override;
  long ComputeLength(double from, double to, double& length) const override;  // E_FAIL for reversed bounds
  long EvalFirstDerivInt(double s, double xy[2]) const override;
  long EvalSecondDerivInt(double s, double xy[2]) const override;
  long EvalThirdDerivInt(double s, double xy[2]) const override;
  long ComputeAngle(double from, double to, double& angle) const override;

 protected:
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  double A_, curvaturePerLength_;  // both 0 for a straight line, where A is no length
};

// A placed clothoid; where the configuration makes it one of the general spirals, that spiral. E_FAIL for a negative
// a2.
long VekCreateClothoideEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                 const VekMathTransformation2D& placement, double a2, double start, double end,
                                 VekBasis2DCurveEvaluator*& evaluator);
