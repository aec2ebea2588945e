/*
 * Declares the polynomial in two variables as a function that supplies points, boxes and Bernstein
 * forms to code that knows only the base class. The degrees and the shifts are set by the
 * constructor, and after that only the coefficient of the constant term can be changed through the
 * public methods.
 */
#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathSmallArray.h"

// Sum of c[i * (ny + 1) + j] (x - x0)^i (y - y0)^j.
class PELMORA_EXPORT VekMathPolynomXY : public VekMathAnalyticFunctionXY {
 public:
  VekMathPolynomXY(int nx, int ny, const double* c, double x0, double y0);
  const char* IsA() const override { return "VekMathPolynomXY"; }
  int IsATypeOf(int kind) const override { return kind == VekMathKindPolynomial; }
  void Stream(VekMathStream&, const char* label = "") const override;
  int GetDegreeX() const { return nx_; }
  int GetDegreeY() const { return ny_; }
  const double* GetCoefficients() const { return c_.Data(); }
  double GetShiftX() const { return x0_; }
  double GetShiftY() const { return y0_; }
  void AddConstant(double constant) { c_[0] += constant; }
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  // Evaluates the three functions of xyz, not this object; false means that the caller has to
  // evaluate them one by one.
  bool EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order, double* jet) const override;
  VekMathFunctionXY* Duplicate() const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;

 private:
  // Declared before c_, since the constructor computes the size of c_ from them and members are
  // initialised in order of declaration.
  int nx_, ny_;
  double x0_, y0_;
  VekMathSmallArray<double, 16> c_;
};
