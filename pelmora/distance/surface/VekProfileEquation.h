#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Base of the equations that search the profile of a swept surface for the places near a point. An equation writes its
// formula once, as a value with its derivatives. The profile's coordinate functions are borrowed.
class VekProfileEquation : public VekMathBasisFunctionX {
 public:
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & ~7) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;

 protected:
  VekProfileEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int valuePower)
      : VekMathBasisFunctionX(tolerance, valuePower, 1), configuration_(configuration) {}
  virtual void EvalJet(double t, int order, double* jet) const = 0;  // the value and derivatives, up to the second
  // The form of a function over an interval becomes that of `factor` times its derivative.
  static bool Differentiate(const VekMathInterval& interval, double factor, VekMathBernstein& form);

 private:
  VekConfigurationRef configuration_;
};
