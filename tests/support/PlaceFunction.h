#pragma once

#include <functional>

#include "VekMathQuickDiscretizeFunctionX.h"
#include "VekTolerance.h"

// A function that a host supplies, of which nothing is asked but what a test adds.
template <class Function>
class HostFunction : public Function {
 public:
  HostFunction() : Function(nullptr, 2, VekGetDefaultTolerance()) {}
  void Eval(const double&, double*) const override {}
  bool EvalExplicitPointAndTangent(double, double*, double*) override { return false; }
  bool EvalExplicitPoint(double, double*, int*) override { return false; }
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
};

// The place u, v on a surface for each parameter of a curve, with its derivative.
class PlaceFunction : public HostFunction<VekMathQuickDiscretizeFunctionX> {
 public:
  using Places = std::function<void(double t, double uv[2], double duv[2])>;
  explicit PlaceFunction(Places places) : places_(std::move(places)) {}
  bool EvalExplicitPointAndTangent(double t, double uv[2], double duv[2]) override { return places_(t, uv, duv), true; }

 private:
  const Places places_;
};
