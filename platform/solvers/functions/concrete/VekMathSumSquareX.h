#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathParts.h"

// Sum of f[i]^2.
class PELMORA_EXPORT VekMathSumSquareX : public VekMathAnalyticFunctionX {
 public:
  VekMathSumSquareX(int n, const VekMathFunctionX* const* f);
  const char* IsA() const override { return "VekMathSumSquareX"; }
  bool IsAKindOf(const char* name) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  VekMathParts<VekMathFunctionX> parts_;
};
