/*
 * Lets the derivative of a function of one variable stand wherever a VekMathFunctionX is expected,
 * at points and over intervals. The value asked of this object is the first derivative of f_, and
 * its own first derivative is the second derivative of f_.
 */
#pragma once

#include "VekMathFunctionX.h"

// The derivative of a function, which it borrows.
class PELMORA_EXPORT VekMathDerivativeX : public VekMathFunctionX {
 public:
  explicit VekMathDerivativeX(const VekMathFunctionX* f);
  const char* IsA() const override { return "VekMathDerivativeX"; }
  bool IsAKindOf(const char* name) const override;
  // True only if each requested bit is set in native_; a request of 0 is therefore met.
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  VekMathFunctionX* Duplicate() const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  // Borrowed, so the function has to outlive this object.
  const VekMathFunctionX* f_;
  int native_;
};
