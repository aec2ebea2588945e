#pragma once

#include <functional>

#include "VekMathQuickDiscretizeFunctionX.h"
#include "VekTolerance.h"

// What a host supplies for a parallel of its own: the place u, v on a surface for each parameter of a curve, with its
// derivative.
class PlaceFunction : public VekMathQuickDiscretizeFunctionX {
 public:
  using Places = std::function<void(double t, double uv[2], double duv[2])>;
  explicit PlaceFunction(Places places)
      : VekMathQuickDiscretizeFunctionX(nullptr, 2, VekGetDefaultTolerance()), places_(std::move(places)) {}
  bool EvalExplicitPointAndTangent(double t, double uv[2], double duv[2]) override { return places_(t, uv, duv), true; }
  void Eval(const double& t, double* uv) const override {
    double slopes[2];
    places_(t, uv, slopes);
  }
  bool EvalExplicitPoint(double t, double uv[2], int*) override { return Eval(t, uv), true; }
  int QuickSample(const VekMathInterval&, const VekMathInterval2D&, double, const double*,
                  VekMathSetOfPointsNDWithVectors&) override {
    return 1;
  }
  int GetNumberOfSteps() const override { return 0; }
  int GetSamplingDiagnostic() const override { return 0; }
  void SetNumberOfSteps(int) override {}
  void SetInternalMinLength(double) override {}
  void SetUserSag(double) override {}
  void SetDiscretizationParamSample(VekRawColldouble&) override {}
  void SetExplicitTolerance(double) override {}

 private:
  const Places places_;
};
