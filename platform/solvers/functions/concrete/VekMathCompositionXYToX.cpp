/*
 * Evaluates a function of x and y along a curve given by x(t) and y(t). The jets of the two curve
 * functions are found first, and their values fix where the outer jet is taken; Chain joins them
 * up to second order, and the third order is added for numbers alone. When the outer function is a
 * polynomial, its Bernstein form is built from those of the curve functions.
 */
#include "VekMathCompositionXYToX.h"

#include <algorithm>
#include <memory>

#include "VekMathBernstein.h"
#include "VekMathJets.h"
#include "VekMathPolynomXY.h"

namespace {

// f is the jet of the outer function at (x, y), x and y those of the inner ones.
template <class T>
void Chain(const T* f, const T* x, const T* y, int order, T* jet) {
  // The outer jet is ordered as value, x, y, xx, xy, yy.
  jet[0] = f[0];
  if (order > 0) jet[1] = f[1] * x[1] + f[2] * y[1];
  if (order > 1)
    jet[2] = f[3] * VekMathJet::SquareOf(x[1]) + 2.0 * (f[4] * (x[1] * y[1])) + f[5] * VekMathJet::SquareOf(y[1]) +
             f[1] * x[2] + f[2] * y[2];
}

}  // namespace

VekMathCompositionXYToX::VekMathCompositionXYToX(const VekMathFunctionXY* f, const VekMathFunctionX* x,
                                                 const VekMathFunctionX* y)
    : outer_(1, &f), inner_({x, y}) {
  native_ = outer_.NativeOptions() & inner_.NativeOptions();
}

int VekMathCompositionXYToX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  if (n >= 3 && components) {
    outer_.Components(1, components);
    inner_.Components(2, components + 1);
  }
  return 3;
}

void VekMathCompositionXYToX::EvalJet(double t, int order, double* jet) const {
  double x[4], y[4], f[10];
  VekMathJet::Of(inner_[0], t, order, x);
  VekMathJet::Of(inner_[1], t, order, y);
  VekMathJet::Of(outer_[0], x[0], y[0], order, f);
  Chain(f, x, y, order, jet);
  if (order > 2) {
    const double a = x[1], b = y[1];
    // Entries 6 to 9 are the third derivatives xxx, xxy, xyy and yyy. For f = x y with x = t, y =
    // t^2, at t = 1 only 3 f[4] a y[2] = 3 * 1 * 1 * 2 is left, giving 6 as for t^3.
    jet[3] = f[6] * a * a * a + 3.0 * f[7] * a * a * b + 3.0 * f[8] * a * b * b + f[9] * b * b * b +
             3.0 * (f[3] * a * x[2] + f[4] * (a * y[2] + b * x[2]) + f[5] * b * y[2]) + f[1] * x[3] + f[2] * y[3];
  }
}

void VekMathCompositionXYToX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval x[4], y[4], f[10];
  // Over ranges the chain rule stops at second order; the third comes from the base class.
  const int known = std::min(order, 2);
  VekMathJet::Of(inner_[0], t, known, x);
  VekMathJet::Of(inner_[1], t, known, y);
  VekMathJet::Of(outer_[0], x[0], y[0], GetTolerance(), known, f);
  Chain(f, x, y, known, jet);
  if (order > 2) jet[3] = VekMathFunctionX::EvalThirdDeriv(t);
}

VekMathFunctionX* VekMathCompositionXYToX::Duplicate() const { return new VekMathCompositionXYToX(*this); }

VekMathFunctionX* VekMathCompositionXYToX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  // Held by a unique pointer until both sets of parts have been replaced by copies, then handed to
  // the caller.
  auto copy = std::make_unique<VekMathCompositionXYToX>(*this);
  copy->outer_.OwnCopies(tolerance);
  copy->inner_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathCompositionXYToX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const auto* polynomial = dynamic_cast<const VekMathPolynomXY*>(&outer_[0]);
  VekMathBernstein x, y;
  if (!polynomial || !inner_[0].GetBernstein(interval, x) || !inner_[1].GetBernstein(interval, y)) return false;
  const int nx = polynomial->GetDegreeX(), ny = polynomial->GetDegreeY();
  // The highest possible degree: a term of degree 3 in x and 3 in y along a cubic curve needs 18.
  if (nx * x.degree + ny * y.degree > VekMathBernstein::kMaxDegree) return false;
  // The coefficients belong to powers of x and y measured from the shifts.
  x.AddConstant(-polynomial->GetShiftX());
  y.AddConstant(-polynomial->GetShiftY());
  const double* c = polynomial->GetCoefficients();
  out.SetConstant(0.0);
  // Horner's scheme in x, with one in y for each row. With both degrees 1 the result is (c[3] y +
  // c[2]) x + (c[1] y + c[0]).
  for (int i = nx; i >= 0; --i) {
    VekMathBernstein row;
    row.SetConstant(c[i * (ny + 1) + ny]);
    for (int j = ny - 1; j >= 0; --j) {
      if (!row.Multiply(y)) return false;
      row.AddConstant(c[i * (ny + 1) + j]);
    }
    // Skipped in the first round, when out is still zero and multiplying would serve no purpose.
    if (i < nx && !out.Multiply(x)) return false;
    if (!out.Add(row)) return false;
  }
  return true;
}

const VekTolerance& VekMathCompositionXYToX::GetTolerance() const { return outer_[0].GetTolerance(); }
