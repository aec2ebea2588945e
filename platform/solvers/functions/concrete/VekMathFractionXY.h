#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathParts.h"

// numerator / denominator; a pole has the value +-VekMathInfinite.
class PELMORA_EXPORT VekMathFractionXY : public VekMathAnalyticFunctionXY {
 public:
  VekMathFractionXY(const VekMathFunctionXY* num, const VekMathFunctionXY* den);
  const char* IsA() const override { return "VekMathFractionXY"; }
  bool IsAKindOf(const char* name) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  const VekMathFunctionXY* GetNumerator() const { return parts_.Data()[0]; }
  const VekMathFunctionXY* GetDenominator() const { return parts_.Data()[1]; }
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  VekMathFunctionXY* Duplicate() const override;
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
  const VekTolerance& GetTolerance() const override;

 private:
  VekMathParts<VekMathFunctionXY> parts_;
};
