/*
 * Declares two functions that put n inner functions into one function of n variables, the first
 * over a single parameter t and the second over a pair (x, y). Both keep a pointer to the outer
 * function, the inner functions as parts, and a mask of the derivative orders they can form
 * themselves. IsOption answers from that mask, and the evaluation methods use it to choose between
 * the chain rule and the base class.
 */
#pragma once

#include "VekMathFunctionRN.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathParts.h"

// t -> f(x1(t), ..., xn(t)).
class PELMORA_EXPORT VekMathCompositionRNToX : public VekMathFunctionX {
 public:
  // The order of the inner functions is the order of the variables of f, and n should match their
  // number.
  VekMathCompositionRNToX(const VekMathFunctionRN* f, int n, const VekMathFunctionX* const* inner);
  const char* IsA() const override { return "VekMathCompositionRNToX"; }
  // True only if no requested bit lies outside native_; a request for nothing is also true.
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  int IsATypeOf(int kind) const override;  // also a Bernstein polynomial, when it is one
  // The outer function comes first, then the inner ones in order.
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override;
  const VekTolerance& GetTolerance() const override;

 private:
  // Not deleted here, so it must outlive this object and its copies.
  const VekMathFunctionRN* outer_;
  VekMathParts<VekMathFunctionX> inner_;
  // Set once in the constructor from the outer and inner functions, and relied on by the single
  // derivative methods.
  int native_;
};

// (x, y) -> f(x1(x, y), ..., xn(x, y)).
class PELMORA_EXPORT VekMathCompositionRNToXY : public VekMathFunctionXY {
 public:
  // The inner functions share the parameters x and y; their order is again that of the variables
  // of f.
  VekMathCompositionRNToXY(const VekMathFunctionRN* f, int n, const VekMathFunctionXY* const* inner);
  const char* IsA() const override { return "VekMathCompositionRNToXY"; }
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  int IsATypeOf(int kind) const override;  // also a Bernstein polynomial, when it is one
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  using VekMathFunctionXY::Eval;
  using VekMathFunctionXY::EvalFirstDerivX;
  using VekMathFunctionXY::EvalFirstDerivY;
  using VekMathFunctionXY::EvalSecondDerivX2;
  using VekMathFunctionXY::EvalSecondDerivXY;
  using VekMathFunctionXY::EvalSecondDerivY2;
  double Eval(const double& x, const double& y) const override;
  void Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override;
  double EvalFirstDerivX(const double& x, const double& y) const override;
  double EvalFirstDerivY(const double& x, const double& y) const override;
  double EvalSecondDerivX2(const double& x, const double& y) const override;
  double EvalSecondDerivXY(const double& x, const double& y) const override;
  double EvalSecondDerivY2(const double& x, const double& y) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
  VekMathFunctionXY* Duplicate() const override;
  const VekTolerance& GetTolerance() const override;

 private:
  // Held by pointer without ownership, and shared with copies.
  const VekMathFunctionRN* outer_;
  VekMathParts<VekMathFunctionXY> inner_;
  int native_;
};
