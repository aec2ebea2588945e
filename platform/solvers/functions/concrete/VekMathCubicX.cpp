#include "VekMathCubicX.h"

VekMathCubicX::VekMathCubicX(const double c[4], double origin) : VekMathPolynomX(3, c, origin) {}

bool VekMathCubicX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathCubicX") || VekMathPolynomX::IsAKindOf(name);
}

VekMathFunctionX* VekMathCubicX::Duplicate() const { return new VekMathCubicX(*this); }
