/*
 * Joins several curves into one function of a common parameter, writing three coordinates per
 * curve one after another. Eval maps the common parameter to each curve's own, and ToCommon goes
 * the other way, so that cuts given on a curve can be placed on the common range.
 */
#include "VekFrFApproxMultiCurveFunc.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFrFApproxPure3DCurveFunc.h"
#include "VekMathCurveFunction.h"

// The own range must not be empty, as it divides. With own range 2 to 4 and common range 0 to 10,
// 2.5 gives 2.5, or 7.5 when reversed.
double VekFrFApproxMultiCurveFunc::ToCommon(int i, double own) const {
  const Element& element = elements_[i];
  const double part = (own - element.low) / (element.high - element.low);
  return low_ + (element.orientation < 0 ? 1 - part : part) * (high_ - low_);
}

double VekFrFApproxMultiCurveFunc::GetCutMargin(double low, double high) {
  if (std::all_of(elements_.begin(), elements_.end(), [](const Element& element) { return element.margin <= 0; }))
    return 0;
  std::vector<double> value(GetDimension()), first(GetDimension());
  Eval((low + high) / 2, kStart, value.data(), first.data(), nullptr);
  double margin = -1;
  for (size_t i = 0; i < elements_.size(); ++i) {
    const double speed = std::hypot(first[3 * i], first[3 * i + 1], first[3 * i + 2]);
    if (speed < 1e-6) continue;  // stands still: nothing to keep apart
    // Turns a length into a parameter step by the speed at the middle: 0.1 at speed 2 is 0.05.
    const double own = elements_[i].margin / speed;
    margin = margin < 0 ? own : takesSmallestMargin_ ? std::min(margin, own) : std::max(margin, own);
  }
  return std::max(margin, 0.0);
}

void VekFrFApproxMultiCurveFunc::Eval(double t, Side side, double* value, double* first, double* second) {
  for (const Element& element : elements_) {
    const bool isReversed = element.orientation < 0;
    const double part = (t - low_) / (high_ - low_);
    // The ends are taken as they are, so that rounding cannot lead outside the curve.
    const double own = part == 0   ? (isReversed ? element.high : element.low)
                       : part == 1 ? (isReversed ? element.low : element.high)
                                   : element.low + (isReversed ? 1 - part : part) * (element.high - element.low);
    const double speed = (isReversed ? -1 : 1) * (element.high - element.low) / (high_ - low_);
    VekMathPoint point;
    VekMathVector d1, d2;
    // Running backwards swaps the sides of a knot, so the other side must be evaluated.
    if (element.curve)
      element.curve->Eval(
          VekFindKnotAtParameter(*element.curve, own, isReversed ? (side == kStart ? kEnd : kStart) : side),
          VekCrvEvalCommand(VekEvalValue | (first ? VekEvalFirst : 0) | (second ? VekEvalSecond : 0)), &point,
          first ? &d1 : nullptr, second ? &d2 : nullptr);
    else
      element.function->Eval(own, &point, first ? &d1 : nullptr, second ? &d2 : nullptr);
    for (int k = 0; k < 3; ++k) {
      *value++ = point[k];
      // Chain rule: a reversed curve flips its first derivative, while the square leaves the
      // second's sign alone.
      if (first) *first++ = speed * d1[k];
      if (second) *second++ = speed * speed * d2[k];
    }
  }
}
