#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathParts.h"

class VekMathTransformation2D;

// One coordinate (0: u, 1: v) of a planar curve after an affine map.
class PELMORA_EXPORT VekMathTransfo2DFunctionX : public VekMathAnalyticFunctionX {
 public:
  VekMathTransfo2DFunctionX(const VekMathTransformation2D&, const VekMathFunctionX* u, const VekMathFunctionX* v,
                            int output);
  const char* IsA() const override { return "VekMathTransfo2DFunctionX"; }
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
  friend class VekMathFunctionReader;
  VekMathTransfo2DFunctionX(double a, double b, double constant, const VekMathFunctionX* u, const VekMathFunctionX* v);
  VekMathParts<VekMathFunctionX> parts_;
  double a_, b_, constant_;  // a u + b v + constant
};
