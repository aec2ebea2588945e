#pragma once

#include "VekMathPoint.h"
#include "VekProfileEquation.h"

// The squared distance from a point to the ruling of a tabulated cylinder through the directrix point C(t): that from
// the point to the directrix, both seen along the rulings. Moving the point along them changes nothing.
class VekEquationDistPtTabCyl : public VekProfileEquation {
 public:
  // The direction of the rulings is a unit vector.
  VekEquationDistPtTabCyl(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                          const VekMathVector& direction, const VekMathFunctionX& x, const VekMathFunctionX& y,
                          const VekMathFunctionX& z, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationDistPtTabCyl"; }
  void EvalJet(double t, int order, double* jet) const override;  // up to the third
  using VekProfileEquation::EvalThirdDeriv;
  double EvalThirdDeriv(const double& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationDistPtTabCyl(*this); }

 private:
  const VekMathFunctionX* c_[3];
  VekMathPoint p_;
  VekMathVector across_[2];  // two directions across the rulings: no digits are lost on a point far along them
};
