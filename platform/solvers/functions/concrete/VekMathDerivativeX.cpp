/*
 * Presents the derivative of a function as a function itself, by passing each request to the
 * wrapped function one order higher. It keeps only a pointer to that function and a mask of native
 * orders. A Bernstein form is differentiated directly, but only for polynomials.
 */
#include "VekMathDerivativeX.h"

#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathInterval.h"

VekMathDerivativeX::VekMathDerivativeX(const VekMathFunctionX* f) : f_(f) {
  // Each order of f serves the order below; the value exists in any case.
  const int native = VekMathNativeOptions(*f);
  // With value, first and second native in f, bits 7 become 3: value and first here. The mask
  // stops the lowest bit of the upper group from sliding into the lower one.
  native_ = 1 | (native >> 1 & 0x77);
}

bool VekMathDerivativeX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathDerivativeX") || VekMathFunctionX::IsAKindOf(name);
}

int VekMathDerivativeX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  if (n >= 1 && components) components[0] = f_;
  return 1;
}

double VekMathDerivativeX::Eval(const double& t) const { return f_->EvalFirstDeriv(t); }

void VekMathDerivativeX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // The options move up one order, and so do the targets: f receives the first derivative and df
  // the second. The third does not fit this call and is fetched separately.
  if (options & VekEvalUpToFirst) f_->Eval(t, (options & VekEvalUpToFirst) << 1, nullptr, f, df);
  if (options & VekEvalSecond && d2f) *d2f = f_->EvalThirdDeriv(t);
}

VekMathInterval VekMathDerivativeX::Eval(const VekMathInterval& t) const { return f_->EvalFirstDeriv(t); }

double VekMathDerivativeX::EvalFirstDeriv(const double& t) const { return f_->EvalSecondDeriv(t); }

VekMathInterval VekMathDerivativeX::EvalFirstDeriv(const VekMathInterval& t) const { return f_->EvalSecondDeriv(t); }

double VekMathDerivativeX::EvalSecondDeriv(const double& t) const { return f_->EvalThirdDeriv(t); }

VekMathInterval VekMathDerivativeX::EvalSecondDeriv(const VekMathInterval& t) const { return f_->EvalThirdDeriv(t); }

// The copy refers to the same wrapped function.
VekMathFunctionX* VekMathDerivativeX::Duplicate() const { return new VekMathDerivativeX(*this); }

bool VekMathDerivativeX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  // An error bound does not hold for the derivative, unless the form is the function itself up to rounding.
  if (!f_->IsATypeOf(VekMathKindPolynomial) || !f_->GetBernstein(interval, out) || !out.IsPolynomial()) return false;
  const int n = out.degree;
  VekBernstein::Derivative(out.num, n, out.num);
  // A constant stays at degree 0 rather than dropping below it.
  out.degree = n > 0 ? n - 1 : 0;
  const double length = interval.Length();
  if (length == 0.0) return false;
  // The form's variable runs from 0 to 1, so the interval length must be divided out. For t^2 over
  // [0, 2], coefficients 0, 0, 4 become 0, 8 and then 0, 4, the ends of 2 t.
  out.Scale(1.0 / length);
  // A derivative coefficient is n times a difference of two, each of which may be off by the
  // error.
  out.error *= 2.0 * n;
  return true;
}

const VekTolerance& VekMathDerivativeX::GetTolerance() const { return f_->GetTolerance(); }

void VekMathDerivativeX::GetScaleOption(VekMathAttrScaleOption& out) const {
  VekMathAttrScaleOption of(1, 1);
  f_->GetScaleOption(of);
  // Differentiating takes away one power of x: if f and x both scale as lengths, the powers 1 and
  // 1 become 0 and 1.
  out = VekMathAttrScaleOption(of.GetCoordPowerScaleF(0) - of.GetCoordPowerScaleX(0), of.GetCoordPowerScaleX(0));
}
