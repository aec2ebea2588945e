#pragma once

#include "VekMathCombinedFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Base of the equations that search the profile of a swept surface for the places near a point. An equation writes its
// formula once, as a value with its derivatives. The profile's coordinate functions are borrowed.
class VekProfileEquation : public VekMathCombinedFunctionX {
 public:
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathCombinedFunctionX::Eval;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;

 protected:
  VekProfileEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int valuePower)
      : VekMathCombinedFunctionX(tolerance, valuePower, 1), configuration_(configuration) {}
  virtual void EvalJet(double t, int order, double* jet) const = 0;  // the value and derivatives, up to the second

 private:
  VekConfigurationRef configuration_;
};
