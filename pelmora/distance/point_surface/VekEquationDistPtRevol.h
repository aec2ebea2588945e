#pragma once

#include "VekProfileEquation.h"

// The squared distance between a point and the profile of a surface of revolution, both turned into one half-plane of
// the axis: (R(t) - r)^2 + (H(t) - h)^2 with the distances R and r from the axis and the heights H and h along it. Its
// minima lie on the parallels that hold the nearest places.
class VekEquationDistPtRevol : public VekProfileEquation {
 public:
  VekEquationDistPtRevol(VekSoftwareConfiguration* configuration, double r, double h, const VekMathFunctionX& radius,
                         const VekMathFunctionX& height, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationDistPtRevol"; }
  void EvalJet(double t, int order, double* jet) const override;  // up to the third
  using VekProfileEquation::EvalThirdDeriv;
  double EvalThirdDeriv(const double& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationDistPtRevol(*this); }

 private:
  const VekMathFunctionX *radius_, *height_;
  double r_, h_;
};
