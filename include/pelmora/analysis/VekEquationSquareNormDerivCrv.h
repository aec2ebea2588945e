/*
 * Makes the squared speed of a curve available as a function of one variable, evaluated from three
 * stored component functions, so no square root is needed and zeros of the speed stay smooth.
 */
#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// The squared speed |C'(t)|^2 of a curve, with two derivatives. Each copy keeps the curve locked.
class PELMORA_EXPORT VekEquationSquareNormDerivCrv : public VekMathBasisFunctionX {
 public:
  VekEquationSquareNormDerivCrv(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                const VekTolerance& tolerance);
  // Written out because a memberwise copy would take over curve_ without a lock of its own.
  VekEquationSquareNormDerivCrv(const VekEquationSquareNormDerivCrv& other);
  VekEquationSquareNormDerivCrv& operator=(const VekEquationSquareNormDerivCrv&) = delete;
  ~VekEquationSquareNormDerivCrv() override;

  const char* IsA() const override { return "VekEquationSquareNormDerivCrv"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  // Equals 2 (C''·C'' + C'·C'''), so it involves the third derivative of the curve. For C = (t,
  // t^2, 0) the function is 1 + 4t^2, and this gives 8.
  double EvalSecondDeriv(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationSquareNormDerivCrv(*this); }

 private:
  const VekCurve* curve_;
  const VekMathFunctionX* c_[3] = {nullptr, nullptr, nullptr};
  VekConfigurationRef configuration_;
};
