#pragma once

#include "VekMathPolynomX.h"

class PELMORA_EXPORT VekMathCubicX : public VekMathPolynomX {
 public:
  explicit VekMathCubicX(const double c[4], double origin = 0.0);
  const char* IsA() const override { return "VekMathCubicX"; }
  bool IsAKindOf(const char* name) const override;
  VekMathFunctionX* Duplicate() const override;
};
