#pragma once

#include "VekMathBernstein.h"
#include "VekMathCombinedFunctionX.h"
#include "VekMathInterval.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Base of the equations that search the profile of a swept surface for the places near a point. An equation writes its
// formula once, as a value with its derivatives. The profile's coordinate functions are borrowed.
class VekProfileEquation : public VekMathCombinedFunctionX {
 public:
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathCombinedFunctionX::Eval;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;

  virtual void EvalJet(double t, int order, double* jet) const = 0;  // the value and derivatives, up to the second

 protected:
  VekProfileEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int valuePower)
      : VekMathCombinedFunctionX(tolerance, valuePower, 1), configuration_(configuration) {}

 private:
  VekConfigurationRef configuration_;
};

// The derivative of a squared distance, times a factor: its roots hold the feet of the perpendiculars from the point.
template <class Distance>
class VekProfileSlope : public VekProfileEquation {
 public:
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override {
    if (!distance_.GetBernstein(interval, out) || !out.Differentiate(interval.Length())) return false;
    out.Scale(factor_);
    return true;
  }
  void EvalJet(double t, int order, double* jet) const override {
    double distance[4];
    distance_.EvalJet(t, order + 1, distance);
    for (int k = 0; k <= order; ++k) jet[k] = factor_ * distance[k + 1];
  }

 protected:
  VekProfileSlope(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Distance& distance,
                  double factor)
      : VekProfileEquation(configuration, tolerance, 1), distance_(distance), factor_(factor) {}

 private:
  Distance distance_;
  double factor_;
};
