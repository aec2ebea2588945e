/*
 * Declares one output row of a planar affine map applied to two functions; a mapped curve takes
 * two such objects, one for each coordinate.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// A forward declaration is enough, as the map appears here just as a reference.
class VekMathTransformation2D;

// One coordinate (0: u, 1: v) of a planar curve after an affine map.
class PELMORA_EXPORT VekMathTransfo2DFunctionX
    : public VekMathCompositeFunction<VekMathTransfo2DFunctionX, VekMathAnalyticFunctionX, VekMathFunctionX> {
 public:
  VekMathTransfo2DFunctionX(const VekMathTransformation2D&, const VekMathFunctionX* u, const VekMathFunctionX* v,
                            int output);
  const char* IsA() const override { return "VekMathTransfo2DFunctionX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;

 private:
  // Gives access to the constructor below, which takes the three numbers directly and so needs no
  // map.
  friend class VekMathFunctionReader;
  VekMathTransfo2DFunctionX(double a, double b, double constant, const VekMathFunctionX* u, const VekMathFunctionX* v);
  double a_, b_, constant_;  // a u + b v + constant
};
