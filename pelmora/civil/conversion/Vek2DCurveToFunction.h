#pragma once

#include <vector>

#include "VekMathBasisFunctionX.h"
#include "VekMathDirection2D.h"

// A planar curve, given by its coordinates, as y(x) in a frame of its plane. It must not turn back along x, which is
// seen at the places given, from t0 to t1. Borrows the coordinates.
class Vek2DCurveToFunction : public VekMathBasisFunctionX {
 public:
  Vek2DCurveToFunction(const VekTolerance& tolerance, const VekMathPoint2D& origin, const VekMathDirection2D& x,
                       const VekMathDirection2D& y, const VekMathFunctionX& u, const VekMathFunctionX& v, double t0,
                       double t1, const std::vector<double>& places);
  const char* IsA() const override { return "Vek2DCurveToFunction"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & VekEvalUpToSecond) == options; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  double Eval(const double& x) const override;
  double EvalFirstDeriv(const double& x) const override;
  double EvalSecondDeriv(const double& x) const override;
  Vek2DCurveToFunction* Duplicate() const override { return new Vek2DCurveToFunction(*this); }

  bool IsFunction() const { return isFunction_; }  // whether the curve does run along x all the way
  double ParameterAt(double x) const;              // of the curve; that of an end for an x outside
  double GetX(double t) const;
  void GetAbscissaRange(double& low, double& high) const { low = x0_, high = x1_; }

 private:
  VekMathPoint2D origin_;
  VekMathDirection2D x_, y_;
  const VekMathFunctionX &u_, &v_;
  double t0_, t1_, x0_, x1_;  // t0 belongs to x0, the lower end
  bool isFunction_;
};
