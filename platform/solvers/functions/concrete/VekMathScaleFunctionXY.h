#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathParts.h"

// valueFactor * f(variableFactor * x, variableFactor * y).
class PELMORA_EXPORT VekMathScaleFunctionXY : public VekMathAnalyticFunctionXY {
 public:
  VekMathScaleFunctionXY(const VekMathFunctionXY* f, double valueFactor, double variableFactor);
  const char* IsA() const override { return "VekMathScaleFunctionXY"; }
  bool IsAKindOf(const char* name) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  VekMathFunctionXY* Duplicate() const override;
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
  const VekTolerance& GetTolerance() const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  VekMathParts<VekMathFunctionXY> parts_;
  double valueFactor_, variableFactor_;
};
