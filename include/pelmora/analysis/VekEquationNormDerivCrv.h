#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// The speed |C'(t)| of a curve, whose integral is the length. Computes values only, no derivatives. It uses the
// functions of the curve: lock the curve as long as this function is in use.
class PELMORA_EXPORT VekEquationNormDerivCrv : public VekMathBasisFunctionX {
 public:
  VekEquationNormDerivCrv(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                          const VekTolerance& tolerance);
  VekEquationNormDerivCrv(const VekEquationNormDerivCrv& other) = default;
  VekEquationNormDerivCrv& operator=(const VekEquationNormDerivCrv&) = delete;

  const char* IsA() const override { return "VekEquationNormDerivCrv"; }
  bool IsOption(int) const override { return false; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationNormDerivCrv(*this); }

 private:
  const VekMathFunctionX* c_[3] = {nullptr, nullptr, nullptr};
  VekConfigurationRef configuration_;
};
