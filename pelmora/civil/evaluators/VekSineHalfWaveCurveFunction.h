#pragma once

#include "VekCivilCurveFunction.h"

// The transition whose slope is that of a straight change of curvature less half a wave of sine, up to the abscissa X.
class VekSineHalfWaveCurveFunction : public VekCivilCurveFunction {
 public:
  using VekCivilCurveFunction::VekCivilCurveFunction;
  void SetParameters(double radius, double X) override { radius_ = radius, X_ = X; }

  VekMathPoint2D EvalPoint(double x) const override;
  VekMathVector2D EvalFirstDeriv(double x) const override;
  VekMathVector2D EvalSecondDeriv(double x) const override;
  VekMathVector2D EvalThirdDeriv(double x) const override;
  bool Compare(const VekCivilCurveFunction& other, VekOzmOutput* out) const override;
  void Dump(VekOzmOutput& out) const override;
  void Stream(VekOzmStream& stream) const override;

 private:
  double radius_ = 0, X_ = 0;
};
