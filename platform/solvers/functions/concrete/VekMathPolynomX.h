#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathSmallArray.h"

// Sum of c[k] (x - origin)^k. Coefficients up to degree 9 lie inside the object.
class PELMORA_EXPORT VekMathPolynomX : public VekMathAnalyticFunctionX {
 public:
  explicit VekMathPolynomX(int degree = 0, const double* c = nullptr, double origin = 0.0);  // null: all zero
  const char* IsA() const override { return "VekMathPolynomX"; }
  bool IsAKindOf(const char* name) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindPolynomial; }
  void Stream(VekMathStream&, const char* label = "") const override;

  int GetDegree() const { return c_.Size() - 1; }
  const double* GetCoefficients() const { return c_.Data(); }
  double GetOrigin() const { return origin_; }
  void SetCoefficients(int degree, const double* c);
  void AddConstant(double constant) { c_[0] += constant; }
  VekMathPolynomX FirstDeriv() const;
  void ApplyShiftOnVariable(double d);                         // p(x) becomes p(x + d) by moving the origin: exact
  void ApplyFormalShiftOnVariable(double d);                   // the same with new coefficients about the same origin
  void ApplyFormalLinearChangeOnVariable(double a, double b);  // p(x) becomes p(a x + b)
  void FormalLinearChangeVariable(double a, double b) { ApplyFormalLinearChangeOnVariable(a, b); }
  VekMathPolynomX* Square() const;  // the caller's

  using VekMathAnalyticFunctionX::Eval;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  double Integrate(const VekMathInterval& fromTo, double absoluteTolerance) const override;
  VekMathFunctionX* CreateDeriv() const override;
  VekMathFunctionX* Duplicate() const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;

 protected:
  double origin_;
  VekMathSmallArray<double, 10> c_;  // at least one
};
