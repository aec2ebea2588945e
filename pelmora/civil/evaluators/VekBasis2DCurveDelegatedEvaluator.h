/*
 * Adapts a function y(x) to the evaluator interface, so the parameter of the curve is the abscissa
 * x and not a length along it. The evaluator owns the function, while domain and tolerance stay
 * with the base class. A derived class such as VekCubicParabolaEvaluator builds the function first
 * and hands it to the constructor.
 */
#pragma once

#include <memory>

#include "VekCivilCurveFunction.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// A curve y(x) by its abscissa. Without a function every evaluation is a null fault and fails.
class VekBasis2DCurveDelegatedEvaluator : public VekBasis2DCurveEvaluator {
 public:
  // Takes the domain from data if the record had one. The function is moved in, so the caller's
  // pointer is null afterwards.
  VekBasis2DCurveDelegatedEvaluator(const Data& data, std::unique_ptr<VekCivilCurveFunction> function)
      : VekBasis2DCurveEvaluator(data), function_(std::move(function)) {}
  // Sets no domain; the deriving constructor narrows it with SetDomain.
  VekBasis2DCurveDelegatedEvaluator(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                    std::unique_ptr<VekCivilCurveFunction> function)
      : VekBasis2DCurveEvaluator(configuration, tolerance), function_(std::move(function)) {}
  // Borrowed: it lives no longer than this evaluator, and is null when none was given.
  const VekCivilCurveFunction* GetFunction() const { return function_.get(); }

  const char* IsA() const override { return "VekBasis2DCurveDelegatedEvaluator"; }
  int IsAKindOf(const char* name) const override;
  long Eval(double t, double xy[2]) const override;
  long ComputeLength(double from, double to, double& length) const override;
  long EvalFirstDerivInt(double t, double xy[2]) const override;
  long EvalSecondDerivInt(double t, double xy[2]) const override;
  long EvalThirdDerivInt(double t, double xy[2]) const override;
  long ComputeAngle(double from, double to, double& angle) const override;
  // Of the circle with that radius at the end of the domain.
  virtual long ComputeShiftingForRadius(double radius, double& shifting) const;

 protected:
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  bool HasFunction() const;

  std::unique_ptr<VekCivilCurveFunction> function_;
};
