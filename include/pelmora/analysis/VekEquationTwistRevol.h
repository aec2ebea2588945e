#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekMathAxis;

// The squared length of the normal of a surface of revolution along its profile, with two derivatives. It is 0 where
// the profile meets the axis (the third direction of `axis`) or runs around it. The curve must outlive the function.
class PELMORA_EXPORT VekEquationTwistRevol : public VekMathBasisFunctionX {
 public:
  VekEquationTwistRevol(VekSoftwareConfiguration* configuration, const VekCurve* profile, const VekMathAxis& axis,
                        const VekTolerance& tolerance);

  const char* IsA() const override { return "VekEquationTwistRevol"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationTwistRevol(*this); }

 private:
  VekMathVector EvalProfile(int order, double t) const;  // order 0: from the origin of the axis
  const VekMathFunctionX* c_[3] = {nullptr, nullptr, nullptr};
  VekMathPoint origin_;
  VekMathVector direction_;
  VekConfigurationRef configuration_;
};
