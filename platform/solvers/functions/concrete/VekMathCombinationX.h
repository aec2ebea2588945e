#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// Sum of c[i] f[i], plus a constant. Keeps to its parts as they are, without simplifying: they may change later.
class PELMORA_EXPORT VekMathCombinationX
    : public VekMathCompositeFunction<VekMathCombinationX, VekMathAnalyticFunctionX, VekMathFunctionX> {
 public:
  VekMathCombinationX(const VekMathFunctionX* f, double c, double constant);
  VekMathCombinationX(int n, const VekMathFunctionX* const* f, const double* c, double constant);
  const char* IsA() const override { return "VekMathCombinationX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  VekMathSmallArray<double, 4> c_;
  double constant_;
};
