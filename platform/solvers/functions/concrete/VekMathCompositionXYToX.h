/*
 * Declares the function obtained by following a function of two variables along a plane curve.
 * Outer and inner functions are kept as separate sets of parts because their types differ.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathParts.h"

// t -> f(x(t), y(t)): a surface function along a curve of its parameter plane.
class PELMORA_EXPORT VekMathCompositionXYToX : public VekMathAnalyticFunctionX {
 public:
  VekMathCompositionXYToX(const VekMathFunctionXY* f, const VekMathFunctionX* x, const VekMathFunctionX* y);
  const char* IsA() const override { return "VekMathCompositionXYToX"; }
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  // Gives f, x and y in this order, and needs room for all three.
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;
  // Unlike Duplicate, asks both sets of parts for their own copies.
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override;

 private:
  // Holds a single function, whose tolerance is also that of the composition.
  VekMathParts<VekMathFunctionXY> outer_;
  // x at 0 and y at 1.
  VekMathParts<VekMathFunctionX> inner_;
};
