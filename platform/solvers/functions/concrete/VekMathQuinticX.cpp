/*
 * Specialises the general polynomial for degree 5, with evaluation written out instead of looped.
 * Coefficients and origin live in the base class, whose other methods work on them unchanged.
 * Because the base can also be given another number of coefficients, each evaluation checks for
 * six and otherwise hands over to the general loop.
 */
#include "VekMathQuinticX.h"

#include <algorithm>

#include "VekMathHermite.h"

VekMathQuinticX::VekMathQuinticX() : VekMathPolynomX(5) {}

VekMathQuinticX::VekMathQuinticX(const double c[6], double origin) : VekMathPolynomX(5, c, origin) {}

VekMathQuinticX::VekMathQuinticX(double f0, double d0, double s0, double f1, double d1, double s1, double length)
    : VekMathPolynomX(5) {
  // The polynomial starts at origin 0, so the end conditions hold at t = 0 and t = length.
  VekMathHermiteQuintic(f0, d0, s0, f1, d1, s1, length, c_.Data());
}

void VekMathQuinticX::SetCoefficients(const double c[6]) { std::copy_n(c, 6, c_.Data()); }

void VekMathQuinticX::GetCoefficients(double c[6]) const { std::copy_n(c_.Data(), 6, c); }

double VekMathQuinticX::Eval(const double& t) const {
  if (c_.Size() != 6) [[unlikely]]  // given other coefficients as a general polynomial
    return VekMathPolynomX::Eval(t);
  const double x = t - origin_, *c = c_.Data();
  return ((((c[5] * x + c[4]) * x + c[3]) * x + c[2]) * x + c[1]) * x + c[0];
}

void VekMathQuinticX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (c_.Size() != 6) [[unlikely]]
    return VekMathPolynomX::Eval(t, options, f, df, d2f);
  const double x = t - origin_, *c = c_.Data();
  if (options & VekEvalValue && f) *f = ((((c[5] * x + c[4]) * x + c[3]) * x + c[2]) * x + c[1]) * x + c[0];
  if (options & VekEvalFirst && df)
    *df = (((5.0 * c[5] * x + 4.0 * c[4]) * x + 3.0 * c[3]) * x + 2.0 * c[2]) * x + c[1];
  // Horner on the differentiated coefficients: x^5 gives 5 * 4 = 20, x^4 gives 4 * 3 = 12. Unlike
  // the base class, this computes just the results asked for.
  if (options & VekEvalSecond && d2f) *d2f = ((20.0 * c[5] * x + 12.0 * c[4]) * x + 6.0 * c[3]) * x + 2.0 * c[2];
}

VekMathFunctionX* VekMathQuinticX::Duplicate() const { return new VekMathQuinticX(*this); }
