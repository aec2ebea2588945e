/*
 * Builds a straight line as a polynomial of degree 1, storing the constant in c_[0] and the slope
 * in c_[1].
 */
#include "VekMathLinearX.h"

VekMathLinearX::VekMathLinearX(double slope, double constant) : VekMathPolynomX(1) { SetCoefficients(slope, constant); }

VekMathLinearX::VekMathLinearX(const double coefficients[2]) : VekMathPolynomX(1, coefficients) {}

void VekMathLinearX::SetCoefficients(double slope, double constant) { c_[0] = constant, c_[1] = slope; }

VekMathFunctionX* VekMathLinearX::Duplicate() const { return new VekMathLinearX(*this); }
