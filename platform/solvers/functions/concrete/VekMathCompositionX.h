#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathParts.h"

// outer(inner(t)). Its direct components are the outer function, then the inner one.
class PELMORA_EXPORT VekMathCompositionX : public VekMathAnalyticFunctionX {
 public:
  VekMathCompositionX(const VekMathFunctionX* outer, const VekMathFunctionX* inner, bool owned = false);
  const char* IsA() const override { return "VekMathCompositionX"; }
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

 private:
  VekMathParts<VekMathFunctionX> parts_;
};
