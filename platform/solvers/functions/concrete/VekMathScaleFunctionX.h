/*
 * Declares a wrapper that stretches a function in value and in variable without altering it, so
 * one function can serve at several scales.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// valueFactor * f(variableFactor * x).
class PELMORA_EXPORT VekMathScaleFunctionX
    : public VekMathCompositeFunction<VekMathScaleFunctionX, VekMathAnalyticFunctionX, VekMathFunctionX> {
 public:
  VekMathScaleFunctionX(const VekMathFunctionX* f, double valueFactor, double variableFactor);
  const char* IsA() const override { return "VekMathScaleFunctionX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  // valueFactor_ multiplies the value and each derivative once, variableFactor_ once more for each
  // order of derivation.
  double valueFactor_, variableFactor_;
};
