/*
 * Declares the two-variable counterpart of the scaled function; a single variable factor applies
 * to x and y, so the shape of a box is kept.
 */
#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathCompositeFunction.h"

// valueFactor * f(variableFactor * x, variableFactor * y).
class PELMORA_EXPORT VekMathScaleFunctionXY
    : public VekMathCompositeFunction<VekMathScaleFunctionXY, VekMathAnalyticFunctionXY, VekMathFunctionXY> {
 public:
  VekMathScaleFunctionXY(const VekMathFunctionXY* f, double valueFactor, double variableFactor);
  const char* IsA() const override { return "VekMathScaleFunctionXY"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  // Derivatives of total order k are multiplied by valueFactor_ * variableFactor_^k, however the
  // order is split between x and y.
  double valueFactor_, variableFactor_;
};
