/*
 * Declares a weighted sum of functions of x and y with an added constant, so that the sum can be
 * used as one function. The weights and the constant are kept here, while the functions themselves
 * are handled by the composite base. Values and derivatives, for numbers or ranges, come from
 * EvalJet.
 */
#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathCompositeFunction.h"

// Sum of c[i] f[i], plus a constant.
class PELMORA_EXPORT VekMathCombinationXY
    : public VekMathCompositeFunction<VekMathCombinationXY, VekMathAnalyticFunctionXY, VekMathFunctionXY> {
 public:
  VekMathCombinationXY(int n, const VekMathFunctionXY* const* f, const double* c, double constant);
  const char* IsA() const override { return "VekMathCombinationXY"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  using VekMathAnalyticFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  // One weight for each function, in the order the functions were given.
  VekMathSmallArray<double, 4> c_;
  double constant_;
};
