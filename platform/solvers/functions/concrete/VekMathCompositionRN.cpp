/*
 * Evaluates a function of n variables whose arguments are themselves functions of t or of (x, y).
 * The inner functions are evaluated first, their values form the point at which Outer evaluates
 * the outer function once, and its First and Second then apply the chain rule. A request that
 * native_ does not cover goes whole to the base class. Bernstein forms take a separate path:
 * Compose gathers one form for each inner function and hands them to the outer function.
 */
#include "VekMathCompositionRN.h"

#include "VekMathBernstein.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval.h"
#include "VekMathInterval2D.h"

namespace {

// Up to second order through the chain rule; d and s are first and second derivatives of the inner functions along one
// or two directions.
struct Outer {
  // Empty at order 0, so First then returns 0.
  VekMathSmallArray<double, 8> gradient;
  // Stored by rows: the derivative by variables i and j is at i * n + j. Filled at order 2 only,
  // so Second may not be called below that.
  VekMathSmallArray<double, 64> hessian;
  double value = 0.0;
  // The point x must hold one value for each variable of f, and f must stay alive only during the
  // call.
  Outer(const VekMathFunctionRN& f, const double* x, int order)
      : gradient(order > 0 ? f.GetNumberOfVariables() : 0),
        hessian(order > 1 ? f.GetNumberOfVariables() * f.GetNumberOfVariables() : 0) {
    f.Eval(x,
           order == 0   ? VekEvalValue
           : order == 1 ? VekEvalUpToFirst
                        : VekEvalUpToSecond,
           &value, gradient.Data(), hessian.Data());
  }
  double First(const double* d) const {
    double sum = 0.0;
    for (int i = 0; i < gradient.Size(); ++i) sum += gradient[i] * d[i];
    return sum;
  }
  // The outer curvature along d and e, plus the gradient applied to the inner second derivatives
  // s. For f = u v with u = t, v = t^2 at t = 1: d = e = (1, 2), s = (0, 2) and the gradient is
  // (1, 1), so First(s) gives 2, the two mixed entries add 2 each, and the sum 6 is the second
  // derivative of t^3.
  double Second(const double* d, const double* e, const double* s) const {
    const int n = gradient.Size();
    double sum = First(s);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) sum += hessian[i * n + j] * d[i] * e[j];
    return sum;
  }
};

// The form over a range, where every part has one.
template <class F, class Range, class Form>
bool Compose(const VekMathFunctionRN& outer, const VekMathParts<F>& inner, const Range& range, Form& out) {
  constexpr int kMost = 8;
  // The forms sit in a fixed array, so more than eight inner functions have no form here, although
  // they can still be evaluated.
  if (inner.Size() > kMost) return false;
  Form forms[kMost];
  // Forms keep the order of the inner functions, since the outer function tells its variables
  // apart by position. One missing form ends the attempt.
  for (int i = 0; i < inner.Size(); ++i)
    if (!inner[i].GetBernstein(range, forms[i])) return false;
  return outer.Compose(forms, out);
}

// Whether a polynomial of polynomials is left, of a degree that a form can hold.
template <class F, class Range, class Form>
int IsBernstein(const VekMathFunctionRN& outer, const VekMathParts<F>& inner, const Range& range, Form& out) {
  // Checked before forms are built: a part may offer a form without being a polynomial, and that
  // does not count here.
  for (int i = 0; i < inner.Size(); ++i)
    if (!inner[i].IsATypeOf(VekMathKindPolynomial)) return 0;
  return Compose(outer, inner, range, out) && out.IsPolynomial();
}

}  // namespace

// A bit is native only when both the outer function and the inner ones report it, because the
// chain rule needs that order from both sides. The mask keeps the three lowest bits.
VekMathCompositionRNToX::VekMathCompositionRNToX(const VekMathFunctionRN* f, int n,
                                                 const VekMathFunctionX* const* inner)
    : outer_(f), inner_(n, inner), native_(VekMathNativeOptions(*f) & inner_.NativeOptions() & 7) {}

int VekMathCompositionRNToX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  // Written only when there is room for the outer function and all inner ones; a shorter array is
  // left untouched. The count is returned in any case, so a caller can pass null to learn the size
  // first.
  if (n > inner_.Size() && components) {
    components[0] = outer_;
    inner_.Components(n - 1, components + 1);
  }
  return inner_.Size() + 1;
}

double VekMathCompositionRNToX::Eval(const double& t) const {
  VekMathSmallArray<double, 8> x(inner_.Size());
  for (int i = 0; i < inner_.Size(); ++i) x[i] = inner_[i].Eval(t);
  return outer_->Eval(x.Data());
}

void VekMathCompositionRNToX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // The highest requested order that is native. Lower orders are computed along with it, as a
  // second derivative also needs the inner values and first derivatives.
  const int order = options & native_ & VekEvalSecond ? 2 : options & native_ & VekEvalFirst ? 1 : 0;
  // One requested order that is not native is enough to send the whole request to the base class,
  // so results of the two ways are not mixed within a call.
  if (options & VekEvalUpToSecond & ~native_) return VekMathFunctionX::Eval(t, options, f, df, d2f);
  if (!(options & VekEvalUpToSecond)) return;
  const int n = inner_.Size();
  VekMathSmallArray<double, 8> x(n), d(n), s(n);
  for (int i = 0; i < n; ++i)
    inner_[i].Eval(t,
                   order == 0   ? VekEvalValue
                   : order == 1 ? VekEvalUpToFirst
                                : VekEvalUpToSecond,
                   &x[i], &d[i], &s[i]);
  // The inner values are the point, so this must follow the loop above.
  const Outer outer(*outer_, x.Data(), order);
  if (options & VekEvalValue && f) *f = outer.value;
  if (options & VekEvalFirst && df) *df = outer.First(d.Data());
  // The same direction is passed twice, as there is a single parameter.
  if (options & VekEvalSecond && d2f) *d2f = outer.Second(d.Data(), d.Data(), s.Data());
}

double VekMathCompositionRNToX::EvalFirstDeriv(const double& t) const {
  // Past this test the bit is native, so the call below reaches the chain rule and sets d.
  if (!(native_ & VekEvalFirst)) return VekMathFunctionX::EvalFirstDeriv(t);
  double d;
  Eval(t, VekEvalFirst, nullptr, &d, nullptr);
  return d;
}

double VekMathCompositionRNToX::EvalSecondDeriv(const double& t) const {
  if (!(native_ & VekEvalSecond)) return VekMathFunctionX::EvalSecondDeriv(t);
  double s;
  Eval(t, VekEvalSecond, nullptr, nullptr, &s);
  return s;
}

int VekMathCompositionRNToX::IsATypeOf(int kind) const {
  // The form is built over the unit interval merely as a trial and then dropped; the answer is
  // whether it came out as a polynomial.
  VekMathBernstein form;
  return kind == VekMathKindComposite ||
         (kind == VekMathKindBernstein && IsBernstein(*outer_, inner_, VekMathInterval(0.0, 1.0), form));
}

bool VekMathCompositionRNToX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  return Compose(*outer_, inner_, interval, out);
}

// The copy points to the same outer function, which must outlive both.
VekMathFunctionX* VekMathCompositionRNToX::Duplicate() const { return new VekMathCompositionRNToX(*this); }

const VekTolerance& VekMathCompositionRNToX::GetTolerance() const { return outer_->GetTolerance(); }

// The native bits follow the same rule as for one parameter: outer and inner functions must both
// report them.
VekMathCompositionRNToXY::VekMathCompositionRNToXY(const VekMathFunctionRN* f, int n,
                                                   const VekMathFunctionXY* const* inner)
    : outer_(f), inner_(n, inner), native_(VekMathNativeOptions(*f) & inner_.NativeOptions() & 7) {}

int VekMathCompositionRNToXY::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  // As above, nothing is written unless the outer function and all inner ones fit.
  if (n > inner_.Size() && components) {
    components[0] = outer_;
    inner_.Components(n - 1, components + 1);
  }
  return inner_.Size() + 1;
}

double VekMathCompositionRNToXY::Eval(const double& x, const double& y) const {
  VekMathSmallArray<double, 8> p(inner_.Size());
  for (int i = 0; i < inner_.Size(); ++i) p[i] = inner_[i].Eval(x, y);
  return outer_->Eval(p.Data());
}

void VekMathCompositionRNToXY::Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy,
                                    double* fxx, double* fxy, double* fyy) const {
  // This test comes first, so the order below can be read from the options without masking them by
  // native_.
  if (options & VekEvalUpToSecond & ~native_) return VekMathFunctionXY::Eval(x, y, options, f, fx, fy, fxx, fxy, fyy);
  if (!(options & VekEvalUpToSecond)) return;
  const int order = options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, n = inner_.Size();
  // Six rows of n numbers: values, then derivatives by x, y, xx, xy and yy. Inner function i fills
  // column i, so each row can serve directly as a point or a direction. With n = 2, the y
  // derivatives are at 4 and 5.
  VekMathSmallArray<double, 48> jets(6 * n);
  double* const p = jets.Data();
  for (int i = 0; i < n; ++i)
    inner_[i].Eval(x, y,
                   order == 0   ? VekEvalValue
                   : order == 1 ? VekEvalUpToFirst
                                : VekEvalUpToSecond,
                   p + i, p + n + i, p + 2 * n + i, p + 3 * n + i, p + 4 * n + i, p + 5 * n + i);
  // The first row, the inner values, is the point.
  const Outer outer(*outer_, p, order);
  if (options & VekEvalValue && f) *f = outer.value;
  if (options & VekEvalFirst) {
    if (fx) *fx = outer.First(p + n);
    if (fy) *fy = outer.First(p + 2 * n);
  }
  if (options & VekEvalSecond) {
    if (fxx) *fxx = outer.Second(p + n, p + n, p + 3 * n);
    // The mixed derivative takes one direction from the x row and the other from the y row, with
    // the inner xy derivatives as s.
    if (fxy) *fxy = outer.Second(p + n, p + 2 * n, p + 4 * n);
    if (fyy) *fyy = outer.Second(p + 2 * n, p + 2 * n, p + 5 * n);
  }
}

// The five methods from here on each ask the combined Eval for one result and pass null for the
// rest. They do so only when the order is native, which ensures that the local variable is set.
double VekMathCompositionRNToXY::EvalFirstDerivX(const double& x, const double& y) const {
  if (!(native_ & VekEvalFirst)) return VekMathFunctionXY::EvalFirstDerivX(x, y);
  double d;
  Eval(x, y, VekEvalFirst, nullptr, &d, nullptr, nullptr, nullptr, nullptr);
  return d;
}

double VekMathCompositionRNToXY::EvalFirstDerivY(const double& x, const double& y) const {
  if (!(native_ & VekEvalFirst)) return VekMathFunctionXY::EvalFirstDerivY(x, y);
  double d;
  Eval(x, y, VekEvalFirst, nullptr, nullptr, &d, nullptr, nullptr, nullptr);
  return d;
}

double VekMathCompositionRNToXY::EvalSecondDerivX2(const double& x, const double& y) const {
  if (!(native_ & VekEvalSecond)) return VekMathFunctionXY::EvalSecondDerivX2(x, y);
  double s;
  Eval(x, y, VekEvalSecond, nullptr, nullptr, nullptr, &s, nullptr, nullptr);
  return s;
}

double VekMathCompositionRNToXY::EvalSecondDerivXY(const double& x, const double& y) const {
  if (!(native_ & VekEvalSecond)) return VekMathFunctionXY::EvalSecondDerivXY(x, y);
  double s;
  Eval(x, y, VekEvalSecond, nullptr, nullptr, nullptr, nullptr, &s, nullptr);
  return s;
}

double VekMathCompositionRNToXY::EvalSecondDerivY2(const double& x, const double& y) const {
  if (!(native_ & VekEvalSecond)) return VekMathFunctionXY::EvalSecondDerivY2(x, y);
  double s;
  Eval(x, y, VekEvalSecond, nullptr, nullptr, nullptr, nullptr, nullptr, &s);
  return s;
}

int VekMathCompositionRNToXY::IsATypeOf(int kind) const {
  const VekMathInterval unit(0.0, 1.0);
  VekMathBernsteinXY form;
  // A trial over the unit square, built only when this kind is asked for.
  return kind == VekMathKindComposite ||
         (kind == VekMathKindBernstein && IsBernstein(*outer_, inner_, VekMathInterval2D(unit, unit), form));
}

// Asks less than IsATypeOf: inner functions need a form over the box, but need not be polynomials.
bool VekMathCompositionRNToXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  return Compose(*outer_, inner_, box, out);
}

VekMathFunctionXY* VekMathCompositionRNToXY::Duplicate() const { return new VekMathCompositionRNToXY(*this); }

const VekTolerance& VekMathCompositionRNToXY::GetTolerance() const { return outer_->GetTolerance(); }
