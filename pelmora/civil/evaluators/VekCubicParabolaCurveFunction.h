/*
 * Gives the cubic parabola and its derivatives in closed form; with a_ = 0 they describe the x
 * axis.
 */
#pragma once

#include "VekCivilCurveFunction.h"

// y = a x^3.
class VekCubicParabolaCurveFunction : public VekCivilCurveFunction {
 public:
  using VekCivilCurveFunction::VekCivilCurveFunction;
  void SetCoefficient(double K);  // y = x^3 / K; straight when K is no squared length

  VekMathPoint2D EvalPoint(double x) const override { return {x, a_ * x * x * x}; }
  VekMathVector2D EvalFirstDeriv(double x) const override { return {1, 3 * a_ * x * x}; }
  VekMathVector2D EvalSecondDeriv(double x) const override { return {0, 6 * a_ * x}; }
  VekMathVector2D EvalThirdDeriv(double) const override { return {0, 6 * a_}; }
  // Near the axis the curvature is about 6 x / K. Radius 200 and length 50 give K = 60000, and 6 *
  // 50 / 60000 = 1 / 200 at x = 50.
  void SetParameters(double radius, double length) override { SetCoefficient(6 * radius * length); }
  bool Compare(const VekCivilCurveFunction& other, VekOzmOutput* out) const override;
  void Dump(VekOzmOutput& out) const override;
  void Stream(VekOzmStream& stream) const override;

 private:
  double a_ = 0;
};
