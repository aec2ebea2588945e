/*
 * Presents one coordinate of a plane curve as a function of one variable, holding just a reference
 * to the curve and an index.
 */
#pragma once

#include "VekMathBasisFunctionX.h"

class VekBasis2DCurveEvaluator;

// One coordinate of an alignment element as a function of its parameter: x (index 0) or y (1). Borrows the curve.
class PELMORA_EXPORT VekCivilCoordinate : public VekMathBasisFunctionX {
 public:
  VekCivilCoordinate(const VekBasis2DCurveEvaluator& curve, int index);
  const char* IsA() const override { return "VekCivilCoordinate"; }
  // Any subset of the bits in VekEvalUpToThird passes, even 0; a single bit outside them makes the
  // answer false.
  bool IsOption(int options) const override { return (options & VekEvalUpToThird) == options; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  using VekMathFunctionX::EvalThirdDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  double EvalThirdDeriv(const double& t) const override;
  // The caller owns the copy, which refers to the same curve, so the curve must outlive it too.
  VekCivilCoordinate* Duplicate() const override { return new VekCivilCoordinate(*this); }

 private:
  template <class Evaluation>
  double Get(Evaluation evaluation, double t) const;

  const VekBasis2DCurveEvaluator& curve_;
  int index_;
};
