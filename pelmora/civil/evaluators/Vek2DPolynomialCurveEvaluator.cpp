/*
 * Evaluates a curve from two lists of coefficients, one for x and one for y. Points and the first
 * three derivatives all run through EvalDerivative, which differs just in the order it is given.
 */
#include "Vek2DPolynomialCurveEvaluator.h"

#include <cstring>

#include "VekMathInterval.h"
#include "VekMathPolynomX.h"

Vek2DPolynomialCurveEvaluator::Vek2DPolynomialCurveEvaluator(VekSoftwareConfiguration* configuration,
                                                             const VekTolerance& tolerance,
                                                             const VekMathInterval& domain)
    : VekBasis2DCurveEvaluator(configuration, tolerance) {
  SetDomain(domain.GetMin(), domain.GetMax(), false);
}

int Vek2DPolynomialCurveEvaluator::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "Vek2DPolynomialCurveEvaluator") == 0) || VekBasis2DCurveEvaluator::IsAKindOf(name);
}

// Horner's scheme from the highest power down, each coefficient multiplied by the factor that
// deriving brings. For {1, 2, 3}, order 1 and t = 2 the sum goes 6, then 6 * 2 + 2 = 14, which is
// 2 + 6 t. An order above the degree skips the loop and gives 0.
long Vek2DPolynomialCurveEvaluator::EvalDerivative(double t, int order, double xy[2]) const {
  // Both lists are needed; on failure xy stays untouched.
  if (x_.empty() || y_.empty()) return E_FAIL;
  const auto horner = [&](const Coefficients& c) {
    double sum = 0;
    for (int k = static_cast<int>(c.size()) - 1; k >= order; --k) {
      double factor = 1;
      for (int i = 0; i < order; ++i) factor *= k - i;
      sum = sum * t + factor * c[k];
    }
    return sum;
  };
  xy[0] = horner(x_), xy[1] = horner(y_);
  return S_OK;
}

long Vek2DPolynomialCurveEvaluator::Eval(double t, double xy[2]) const { return EvalDerivative(t, 0, xy); }
long Vek2DPolynomialCurveEvaluator::EvalFirstDerivInt(double t, double xy[2]) const { return EvalDerivative(t, 1, xy); }
long Vek2DPolynomialCurveEvaluator::EvalSecondDerivInt(double t, double xy[2]) const {
  return EvalDerivative(t, 2, xy);
}
long Vek2DPolynomialCurveEvaluator::EvalThirdDerivInt(double t, double xy[2]) const { return EvalDerivative(t, 3, xy); }

// Hands over two new functions, x as u and y as v. The degree is one less than the number of
// coefficients.
void Vek2DPolynomialCurveEvaluator::CreateMathFunctionUV(VekMathFunctionX*& u, VekMathFunctionX*& v) const {
  u = new VekMathPolynomX(static_cast<int>(x_.size()) - 1, x_.data());
  v = new VekMathPolynomX(static_cast<int>(y_.size()) - 1, y_.data());
}
