/*
 * Fixes the degree of a polynomial at 3.
 */
#include "VekMathCubicX.h"

VekMathCubicX::VekMathCubicX(const double c[4], double origin) : VekMathPolynomX(3, c, origin) {}

VekMathFunctionX* VekMathCubicX::Duplicate() const { return new VekMathCubicX(*this); }
