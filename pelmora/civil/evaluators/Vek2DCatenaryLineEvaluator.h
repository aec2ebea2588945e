/*
 * Treats a taut cable as a straight line while it still counts as a catenary. The base keeps the
 * ends, the length and the domain, with a coefficient of 0; points and derivatives come from
 * line_, built from the same start and the chord. line_ gets no domain here, so a range is read
 * from the base.
 */
#pragma once

#include "Vek2DCatenaryEvaluator.h"
#include "Vek2DLineEvaluator.h"

// A cable that is as long as its chord: straight, by length from its start.
class Vek2DCatenaryLineEvaluator : public Vek2DCatenaryEvaluator {
 public:
  // The chord gives the direction, so start and end must be different places.
  Vek2DCatenaryLineEvaluator(const Data& data, const VekMathPoint2D& start, const VekMathPoint2D& end, double length)
      : Vek2DCatenaryEvaluator(data, start, end, length, 0), line_(data, start, VekMathDirection2D(end - start)) {}
  Vek2DCatenaryLineEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                             const VekMathPoint2D& start, const VekMathPoint2D& end, double length, double from,
                             double to)
      : Vek2DCatenaryEvaluator(tolerance, configuration, start, end, length, 0, from, to),
        line_(tolerance, configuration, start, VekMathDirection2D(end - start)) {}

  const char* IsA() const override { return "Vek2DCatenaryLineEvaluator"; }
  long Eval(double t, double xy[2]) const override { return line_.Eval(t, xy); }
  long EvalFirstDerivInt(double t, double xy[2]) const override { return line_.EvalFirstDerivInt(t, xy); }
  long EvalSecondDerivInt(double t, double xy[2]) const override { return line_.EvalSecondDerivInt(t, xy); }
  long EvalThirdDerivInt(double t, double xy[2]) const override { return line_.EvalThirdDerivInt(t, xy); }
  // The plain difference holds when the parameter is a length; otherwise the call fails and leaves
  // length untouched.
  long ComputeLength(double from, double to, double& length) const override {
    return IsByLength() ? line_.ComputeLength(from, to, length) : E_INVALIDARG;
  }
  // Does not ask IsByLength: a domain from 2 to 7 gives 5.
  long EvalCurLength(double& length) const override {
    double start = 0, end = 0;
    GetDomain(start, end);
    return line_.ComputeLength(start, end, length);
  }
  long ParamToLength(double, double& length) const override {
    length = 0;
    return E_INVALIDARG;
  }
  // The base reports 1 for a coefficient of 0, which is the normal state here.
  long GetExtractStatus() const override { return S_OK; }

 protected:
  void DumpData(VekOzmOutput& out) const override;

 private:
  Vek2DLineEvaluator line_;
};
