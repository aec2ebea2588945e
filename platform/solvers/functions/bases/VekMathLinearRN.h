/*
 * Declares a linear function of n variables that holds its own copy of the coefficients, so the
 * array given to the constructor may go away afterwards.
 */
#pragma once

#include "VekMathFunctionRN.h"
#include "VekMathSmallArray.h"

// Sum of coefficients[i] x[i], plus a constant.
class PELMORA_EXPORT VekMathLinearRN : public VekMathFunctionRN {
 public:
  VekMathLinearRN(int n, const double* coefficients, double constant);
  const char* IsA() const override { return "VekMathLinearRN"; }
  bool IsAKindOf(const char* name) const override;
  // Accepts any mix of value, first and second order, and refuses a mask with any other bit set.
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  int IsATypeOf(int kind) const override { return kind == VekMathKindLinear; }
  using VekMathFunctionRN::Eval;
  using VekMathFunctionRN::EvalFirstDeriv;
  using VekMathFunctionRN::EvalSecondDeriv;
  double Eval(const double* x) const override;
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override;
  double EvalFirstDeriv(const int& i, const double* x) const override;
  double EvalSecondDeriv(const int& i, const int& j, const double* x) const override;
  VekMathFunctionRN* Duplicate() const override;
  bool Compose(const VekMathBernstein* inner, VekMathBernstein& out) const override;
  bool Compose(const VekMathBernsteinXY* inner, VekMathBernsteinXY& out) const override;

 private:
  // Up to eight coefficients lie inside the object; a longer array moves to the heap.
  VekMathSmallArray<double, 8> coefficients_;
  double constant_;
};
