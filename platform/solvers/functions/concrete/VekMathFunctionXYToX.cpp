/*
 * Turns a function of x and y into a function of one variable by holding the other at fixedValue_.
 * Evaluation calls the two-variable function and picks from its jet the derivatives along the free
 * variable. The Bernstein form is reduced in the same spirit, to one line of coefficients.
 */
#include "VekMathFunctionXYToX.h"

#include <algorithm>
#include <memory>

#include "VekMathBernstein.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval2D.h"
#include "VekMathJets.h"

namespace {

// Where the derivatives along x and along y stand in a jet of two variables.
constexpr int kAlong[2][4] = {{0, 2, 5, 9}, {0, 1, 3, 6}};

}  // namespace

// Any nonzero fixedVariable means y, which keeps the index into kAlong at 0 or 1.
VekMathFunctionXYToX::VekMathFunctionXYToX(const VekMathFunctionXY* f, double fixedValue, int fixedVariable,
                                           const VekTolerance& tolerance)
    : VekMathCompositeFunction({f}),
      fixedValue_(fixedValue),
      fixedVariable_(fixedVariable ? 1 : 0),
      tolerance_(&tolerance) {
  native_ = parts_.NativeOptions();
}

void VekMathFunctionXYToX::EvalJet(double t, int order, double* jet) const {
  double f[10];
  VekMathJet::Of(parts_[0], fixedVariable_ ? t : fixedValue_, fixedVariable_ ? fixedValue_ : t, order, f);
  // The row follows the fixed variable: with x fixed, entries 0, 2, 5 and 9 are the value and the
  // derivatives along y.
  for (int k = 0; k <= order; ++k) jet[k] = f[kAlong[fixedVariable_][k]];
}

void VekMathFunctionXYToX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval f[10];
  const VekMathInterval fixed(fixedValue_, fixedValue_);
  const int known = std::min(order, 2);
  VekMathJet::Of(parts_[0], fixedVariable_ ? t : fixed, fixedVariable_ ? fixed : t, *tolerance_, known, f);
  for (int k = 0; k <= known; ++k) jet[k] = f[kAlong[fixedVariable_][k]];
  // Entry 3 comes from the base class, called by its qualified name, because the jet above stops
  // at order 2.
  if (order > 2) jet[3] = VekMathFunctionX::EvalThirdDeriv(t);
}

VekMathFunctionX* VekMathFunctionXYToX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathFunctionXYToX>(*this);
  if (tolerance) copy->tolerance_ = tolerance;
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathFunctionXYToX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const VekMathInterval fixed(fixedValue_, fixedValue_);
  VekMathBernsteinXY form;
  if (!parts_[0].GetBernstein(VekMathInterval2D(fixedVariable_ ? interval : fixed, fixedVariable_ ? fixed : interval),
                              form))
    return false;
  // Over a box without width all lines are equal: take the first.
  const auto line = [this](const double* c, int nx, int ny, double* to) {
    // Coefficients lie with y running fastest. For degrees 2 in x and 3 in y, a fixed y takes
    // entries 0, 4 and 8, and a fixed x takes 0 to 3.
    const int n = fixedVariable_ ? nx : ny, step = fixedVariable_ ? ny + 1 : 1;
    for (int i = 0; i <= n; ++i) to[i] = c[i * step];
    return n;
  };
  out.degree = line(form.num, form.degreeX, form.degreeY, out.num);
  // A denominator degree of -1 marks a polynomial, whose denominator is not read.
  out.denDegree = form.IsPolynomial() ? -1 : line(form.den, form.denDegreeX, form.denDegreeY, out.den);
  out.error = form.error;
  return true;
}
