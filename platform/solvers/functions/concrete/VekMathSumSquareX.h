/*
 * Declares a function made of any number of parts, which the composite base holds; the class adds
 * no data of its own.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// Sum of f[i]^2.
class PELMORA_EXPORT VekMathSumSquareX
    : public VekMathCompositeFunction<VekMathSumSquareX, VekMathAnalyticFunctionX, VekMathFunctionX> {
 public:
  // n may be 0, which gives the zero function.
  VekMathSumSquareX(int n, const VekMathFunctionX* const* f);
  const char* IsA() const override { return "VekMathSumSquareX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;
};
