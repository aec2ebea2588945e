/*
 * Declares the restriction of a two-variable function to a line parallel to an axis, usable as a
 * VekMathFunctionX. The fixed value and variable are set at construction, and the class declares
 * no way to change them.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// A function of two variables with one of them fixed (0: x, 1: y).
class PELMORA_EXPORT VekMathFunctionXYToX
    : public VekMathCompositeFunction<VekMathFunctionXYToX, VekMathAnalyticFunctionX, VekMathFunctionX,
                                      VekMathFunctionXY> {
 public:
  VekMathFunctionXYToX(const VekMathFunctionXY* f, double fixedValue, int fixedVariable, const VekTolerance&);
  const char* IsA() const override { return "VekMathFunctionXYToX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override { return *tolerance_; }

 private:
  double fixedValue_;
  int fixedVariable_;
  // Not owned: the tolerance has to outlive this object, and it is also used for the interval jets
  // of the inner function.
  const VekTolerance* tolerance_;
};
