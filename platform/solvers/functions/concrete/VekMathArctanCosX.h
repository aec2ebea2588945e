/*
 * Declares an analytic function given by five constants, evaluated as a jet: the value followed by
 * its derivatives.
 */
#pragma once

#include "VekMathAnalyticFunctionX.h"

// A atan(B cos(C t + D)) + E.
class PELMORA_EXPORT VekMathArctanCosX : public VekMathAnalyticFunctionX {
 public:
  VekMathArctanCosX(double A, double B, double C, double D, double E);
  const char* IsA() const override { return "VekMathArctanCosX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  // order may be 0 to 3, and jet needs room for order + 1 values.
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;

 private:
  double A_, B_, C_, D_, E_;
};
