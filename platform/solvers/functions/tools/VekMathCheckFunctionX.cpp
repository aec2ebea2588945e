/*
 * Compares the derivatives a function computes natively with differences of the order just below,
 * at x and then at the middles of n equal slices of the interval. The lowest order that fails
 * anywhere is kept, since a wrong order also spoils the test of the next one.
 */
#include "VekMathCheckFunctionX.h"

#include <algorithm>
#include <cmath>

#include "VekMathFunctionX.h"
#include "VekMathInterval.h"

VekMathCheckFunctionX::VekMathCheckFunctionX(const VekMathFunctionX& f, double tolerance)
    : f_(f), tolerance_(tolerance) {}

int VekMathCheckFunctionX::CheckAll(double x, const VekMathInterval& domain, int n) {
  const int native = VekMathNativeOptions(f_);
  const double length = std::fabs(domain.Length()), h = 1e-3 * (length > 0.0 ? length : 1.0);
  int worst = 0;
  // Each order against differences of the order below, with one step of extrapolation.
  const auto check = [&](double t, int order, const auto& lower, double value) {
    const double wide = (lower(t + h) - lower(t - h)) / (2.0 * h),
                 narrow = (lower(t + 0.5 * h) - lower(t - 0.5 * h)) / h;
    // The error of a central difference falls with the square of the step, so halving it leaves a
    // quarter; this combination cancels that term.
    const double expected = narrow + (narrow - wide) / 3.0;
    const double size = std::max({1.0, std::fabs(value), std::fabs(lower(t)) / std::max(length, h)});
    // Written as a negation so that a NaN counts as a disagreement.
    if (!(std::fabs(expected - value) <= tolerance_ * size) && (worst == 0 || order < worst)) worst = order;
  };
  for (int i = -1; i < n; ++i) {
    // With n = 2 on [0, 1] the samples are x, 0.25 and 0.75.
    const double t = i < 0 ? x : domain.GetMin() + domain.Length() * (i + 0.5) / n;
    double first, second;
    f_.Eval(t, native & (VekEvalFirst | VekEvalSecond), nullptr, &first, &second);
    if (native & VekEvalFirst)
      check(
          t, 1, [&](double s) { return f_.Eval(s); }, first);
    if (native & VekEvalSecond)
      check(
          t, 2, [&](double s) { return f_.EvalFirstDeriv(s); }, second);
    if (native & VekEvalThird)
      check(
          t, 3, [&](double s) { return f_.EvalSecondDeriv(s); }, f_.EvalThirdDeriv(t));
  }
  return worst;
}
