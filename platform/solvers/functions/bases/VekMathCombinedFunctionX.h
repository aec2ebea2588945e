#pragma once

#include "VekMathBasisFunctionX.h"

// Base of equations that compute their value and derivatives in one go: the single ones come from the combined
// evaluation, which a class must supply.
class PELMORA_EXPORT VekMathCombinedFunctionX : public VekMathBasisFunctionX {
 public:
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  using VekMathBasisFunctionX::VekMathBasisFunctionX;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override = 0;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
};
