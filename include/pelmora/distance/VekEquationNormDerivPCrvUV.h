#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;

// The speed of an arc of a p-curve in the parameter plane, whose integral is the length there. The functions of the
// curve are borrowed.
class PELMORA_EXPORT VekEquationNormDerivPCrvUV : public VekMathBasisFunctionX {
 public:
  VekEquationNormDerivPCrvUV(VekSoftwareConfiguration* configuration, const VekPCurve* curve, int arc,
                             const VekTolerance& tolerance);
  VekEquationNormDerivPCrvUV& operator=(const VekEquationNormDerivPCrvUV&) = delete;

  const char* IsA() const override { return "VekEquationNormDerivPCrvUV"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & ~VekEvalRange) == 0; }

  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationNormDerivPCrvUV(*this); }

 private:
  VekEquationNormDerivPCrvUV(const VekEquationNormDerivPCrvUV&) = default;
  VekMathParts<VekMathFunctionX> c_;  // u, v
  VekConfigurationRef configuration_;
};

// Creates the function with the curve's tolerance. The caller deletes it. Null, and a null fault, without a curve.
PELMORA_EXPORT VekMathFunctionX* VekCreateEquationNormDerivPCrvUV(VekSoftwareConfiguration* configuration,
                                                                  const VekPCurve* curve, int arc);
