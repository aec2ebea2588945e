#pragma once

#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// A cable that hangs between two points under its own weight: y = a cosh(x / a), with its lowest point at (0, a).
//
// The parameter is the length from the lowest point; older configurations count S exp(x / a) instead, S being the scale
// of the model.
class Vek2DCatenaryEvaluator : public VekBasis2DCurveEvaluator {
 public:
  Vek2DCatenaryEvaluator(const Data& data, const VekMathPoint2D& start, const VekMathPoint2D& end, double length,
                         double coefficient);
  Vek2DCatenaryEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                         const VekMathPoint2D& start, const VekMathPoint2D& end, double length, double coefficient,
                         double from, double to);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);

  // The cable between two points, moved so that it starts at the origin; a straight one when it can not sag. 1, and
  // null, for a cable that is too short, for one place and for places above each other.
  static long CreateCatenaryEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                      const VekMathPoint2D& start, const VekMathPoint2D& end, double length,
                                      VekBasis2DCurveEvaluator*& evaluator);
  // Its coefficient, 0 for a straight one, and the lengths at its ends (abscissas, for older configurations). 0, or 1.
  static int ComputeCatenaryCoef(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                 const VekMathPoint2D& start, const VekMathPoint2D& end, double length,
                                 double& coefficient, double& from, double& to);

  const char* IsA() const override { return "Vek2DCatenaryEvaluator"; }
  int IsAKindOf(const char* name) const override;
  long Eval(double t, double xy[2]) const override;  // as the derivatives: 1 without a coefficient
  long ComputeLength(double from, double to, double& length) const override;
  long EvalFirstDerivInt(double t, double xy[2]) const override;
  long EvalSecondDerivInt(double t, double xy[2]) const override;
  long EvalThirdDerivInt(double t, double xy[2]) const override;
  long ComputeAngle(double from, double to, double& angle) const override {
    return ComputeAngleDefault(from, to, angle);
  }
  virtual long EvalCurLength(double& length) const;  // over the domain
  virtual long ParamToLength(double t, double& length) const;
  virtual long GetExtractStatus() const;  // 1 without a coefficient

 protected:
  bool CompareDomains() const override { return false; }
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;
  bool IsByLength() const;

 private:
  VekMathPoint2D startPoint_, endPoint_;
  double length_, coefficient_;
};
