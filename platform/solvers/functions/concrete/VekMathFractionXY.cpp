/*
 * Evaluates the quotient of two functions of x and y, and its Bernstein form over a box, from the
 * same results for numerator and denominator. At points, poles are replaced by a signed
 * VekMathInfinite; the interval version leaves the result of the quotient as it is.
 */
#include "VekMathFractionXY.h"

#include <cmath>

#include "VekMathBernsteinXY.h"
#include "VekMathConstants.h"
#include "VekMathJets.h"

VekMathFractionXY::VekMathFractionXY(const VekMathFunctionXY* num, const VekMathFunctionXY* den)
    : VekMathCompositeFunction({num, den}) {
  native_ = parts_.NativeOptions();
}

void VekMathFractionXY::EvalJet(double x, double y, int order, double* jet) const {
  // Room for order 3: 1 value and 2 + 3 + 4 partial derivatives.
  double n[10], d[10];
  VekMathJet::Of(parts_[0], x, y, order, n);
  VekMathJet::Of(parts_[1], x, y, order, d);
  VekMathJet::QuotientXY(n, d, 1.0 / d[0], order, jet);
  // The negated test also catches the NaN of 0 / 0.
  if (!(std::fabs(jet[0]) < VekMathInfinite)) {
    jet[0] = std::signbit(n[0]) != std::signbit(d[0]) ? -VekMathInfinite : VekMathInfinite;
    for (int k = 1; k < VekMathJet::kSize[order]; ++k)
      if (!std::isfinite(jet[k])) jet[k] = 0.0;
  }
}

void VekMathFractionXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                                VekMathInterval* jet) const {
  VekMathInterval n[10], d[10];
  VekMathJet::Of(parts_[0], x, y, GetTolerance(), order, n);
  VekMathJet::Of(parts_[1], x, y, GetTolerance(), order, d);
  VekMathJet::QuotientXY(n, d, reciprocal(d[0]), order, jet);
}

bool VekMathFractionXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  VekMathBernsteinXY den;
  return parts_[0].GetBernstein(box, out) && parts_[1].GetBernstein(box, den) && out.Divide(den);
}
