/*
 * Declares the polynomial of degree 1.
 */
#pragma once

#include "VekMathPolynomX.h"

class PELMORA_EXPORT VekMathLinearX : public VekMathPolynomX {
 public:
  // The slope comes first here, the reverse of the array constructor.
  VekMathLinearX(double slope, double constant);
  explicit VekMathLinearX(const double coefficients[2]);  // the constant first, then the slope
  const char* IsA() const override { return "VekMathLinearX"; }
  // A line answers to both kinds, polynomial and linear.
  int IsATypeOf(int kind) const override { return kind == VekMathKindPolynomial || kind == VekMathKindLinear; }
  void SetCoefficients(double slope, double constant);
  VekMathFunctionX* Duplicate() const override;
};
