/*
 * Declares the composition of two functions of one variable, with values and derivatives delivered
 * as jets for numbers and ranges.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// outer(inner(t)). Its direct components are the outer function, then the inner one.
class PELMORA_EXPORT VekMathCompositionX
    : public VekMathCompositeFunction<VekMathCompositionX, VekMathAnalyticFunctionX, VekMathFunctionX> {
 public:
  // The arguments become parts 0 and 1, on which evaluation relies, so they cannot be swapped.
  VekMathCompositionX(const VekMathFunctionX* outer, const VekMathFunctionX* inner, bool owned = false);
  const char* IsA() const override { return "VekMathCompositionX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
};
