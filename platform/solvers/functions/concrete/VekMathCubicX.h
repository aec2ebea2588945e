/*
 * Declares a polynomial of degree 3 whose copies keep their own type.
 */
#pragma once

#include "VekMathPolynomX.h"

class PELMORA_EXPORT VekMathCubicX : public VekMathPolynomX {
 public:
  explicit VekMathCubicX(const double c[4], double origin = 0.0);
  const char* IsA() const override { return "VekMathCubicX"; }
  VekMathFunctionX* Duplicate() const override;
};
