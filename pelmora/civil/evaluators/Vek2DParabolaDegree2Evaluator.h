#pragma once

#include "Vek2DPolynomialCurveEvaluator.h"

// The parabola y = x^2 / 2F by its abscissa: a vertical curve between two grades.
class Vek2DParabolaDegree2Evaluator : public Vek2DPolynomialCurveEvaluator {
 public:
  Vek2DParabolaDegree2Evaluator(const Data& data, double coefficient);  // y = coefficient x^2
  // A parameter F that is too small for a length gives a straight line.
  Vek2DParabolaDegree2Evaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                const VekMathInterval& domain, double F);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);

  const char* IsA() const override { return "Vek2DParabolaDegree2Evaluator"; }
  long ComputeLength(double from, double to, double& length) const override;
  long ComputeAngle(double from, double to, double& angle) const override {
    return ComputeAngleDefault(from, to, angle);
  }

 protected:
  bool CompareDomains() const override { return false; }
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput&) const override {}
  void StreamData(VekOzmStream& stream) const override;

 private:
  struct Apex {
    double F;  // negative when the placement mirrors
    VekMathPoint2D point;
    VekMathVector2D axis;  // along x
  };
  long ExtractApex(const VekMathTransformation2D* place, Apex& apex) const;  // E_FAIL for a straight one
};
