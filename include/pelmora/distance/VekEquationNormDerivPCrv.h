#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathFunctionXY;

// The speed |C'(t)| in space of a curve S(u(t), v(t)) on a surface, whose integral is the length. Computes values only,
// no derivatives. The functions are borrowed.
class PELMORA_EXPORT VekEquationNormDerivPCrv : public VekMathBasisFunctionX {
 public:
  VekEquationNormDerivPCrv(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                           const VekMathFunctionX* u, const VekMathFunctionX* v, const VekMathFunctionXY* x,
                           const VekMathFunctionXY* y, const VekMathFunctionXY* z);
  VekEquationNormDerivPCrv(const VekEquationNormDerivPCrv& other) = default;
  VekEquationNormDerivPCrv& operator=(const VekEquationNormDerivPCrv&) = delete;

  const char* IsA() const override { return "VekEquationNormDerivPCrv"; }
  bool IsOption(int option) const override { return (option & VekEvalValue) != 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationNormDerivPCrv(*this); }

 private:
  VekConfigurationRef configuration_;
  const VekMathFunctionX *u_, *v_;
  const VekMathFunctionXY* s_[3];
};
