/*
 * Computes the cross product of the vector from the point to the curve with the curve's
 * derivative, and its first two derivatives. One template serves both plain numbers and intervals,
 * so the two kinds of evaluation follow the same formulas. GetBernstein offers the same function
 * in Bernstein form where both coordinates have one.
 */
#include "VekTangentLinePtPCrvEquation.h"

#include "VekMathBernstein.h"
#include "VekMathInterval.h"

template <class Number>
Number VekTangentLinePtPCrvEquation::Compute(const Number& t, int order) const {
  const Number x = x_->Eval(t) - point_[0], y = y_->Eval(t) - point_[1];
  if (order == 0) return x * y_->EvalFirstDeriv(t) - y * x_->EvalFirstDeriv(t);
  const Number x2 = x_->EvalSecondDeriv(t), y2 = y_->EvalSecondDeriv(t);
  // Differentiating gives P' x P' as well, which is zero, so only (P - S) x P'' remains. The
  // second derivative below keeps P' x P'' beside (P - S) x P'''.
  if (order == 1) return x * y2 - y * x2;
  return x * y_->EvalThirdDeriv(t) - y * x_->EvalThirdDeriv(t) + x_->EvalFirstDeriv(t) * y2 -
         y_->EvalFirstDeriv(t) * x2;
}

double VekTangentLinePtPCrvEquation::Eval(const double& t) const { return Compute(t, 0); }
double VekTangentLinePtPCrvEquation::EvalFirstDeriv(const double& t) const { return Compute(t, 1); }
double VekTangentLinePtPCrvEquation::EvalSecondDeriv(const double& t) const { return Compute(t, 2); }
VekMathInterval VekTangentLinePtPCrvEquation::Eval(const VekMathInterval& t) const { return Compute(t, 0); }
VekMathInterval VekTangentLinePtPCrvEquation::EvalFirstDeriv(const VekMathInterval& t) const { return Compute(t, 1); }
VekMathInterval VekTangentLinePtPCrvEquation::EvalSecondDeriv(const VekMathInterval& t) const { return Compute(t, 2); }

void VekTangentLinePtPCrvEquation::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (options & VekEvalUpToFirst) {
    double x, dx, d2x = 0, y, dy, d2y = 0;
    // The value of f already needs first derivatives of the coordinates, and its derivative needs
    // their second ones, which are requested only in that case.
    x_->Eval(t, options & VekEvalFirst ? VekEvalUpToSecond : VekEvalUpToFirst, &x, &dx, &d2x);
    y_->Eval(t, options & VekEvalFirst ? VekEvalUpToSecond : VekEvalUpToFirst, &y, &dy, &d2y);
    x -= point_[0], y -= point_[1];
    if (options & VekEvalValue && f) *f = x * dy - y * dx;
    if (options & VekEvalFirst && df) *df = x * d2y - y * d2x;
  }
  if (options & VekEvalSecond && d2f) *d2f = Compute(t, 2);
}

bool VekTangentLinePtPCrvEquation::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein x, y;
  if (!x_->GetBernstein(interval, x) || !y_->GetBernstein(interval, y)) return false;
  x.AddConstant(-point_[0]), y.AddConstant(-point_[1]);
  VekMathBernstein dx = x;
  out = y;
  // Here out starts as y and becomes x times y', while dx becomes x' times y and is subtracted.
  // The interval's length scales the derivatives. The chain stops at the first failure, so out is
  // usable only when the result is true.
  return dx.Differentiate(interval.Length()) && out.Differentiate(interval.Length()) && out.Multiply(x) &&
         dx.Multiply(y) && out.Add(dx, -1);
}
