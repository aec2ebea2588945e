#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// The function D * C'(t) on one arc of a curve. It vanishes where the tangent is perpendicular to the direction D. It
// uses the functions of the curve: lock the curve as long as this function is in use.
class PELMORA_EXPORT VekEquationExtractSameTangent : public VekMathBasisFunctionX {
 public:
  static VekEquationExtractSameTangent* Create(VekSoftwareConfiguration* configuration, const VekMathVector& direction,
                                               const VekCurve* curve, int arc);  // null without a curve

  const char* IsA() const override { return "VekEquationExtractSameTangent"; }
  bool IsOption(int options) const override { return (options & 0x77) == 0x77; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override { return Sum(&VekMathFunctionX::EvalFirstDeriv, t); }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override { return Sum(&VekMathFunctionX::EvalFirstDeriv, t); }
  double EvalFirstDeriv(const double& t) const override { return Sum(&VekMathFunctionX::EvalSecondDeriv, t); }
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override {
    return Sum(&VekMathFunctionX::EvalSecondDeriv, t);
  }
  double EvalSecondDeriv(const double& t) const override { return Sum(&VekMathFunctionX::EvalThirdDeriv, t); }
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override {
    return Sum(&VekMathFunctionX::EvalThirdDeriv, t);
  }
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationExtractSameTangent(*this); }

 private:
  using VekMathBasisFunctionX::VekMathBasisFunctionX;
  VekEquationExtractSameTangent(const VekEquationExtractSameTangent&) = default;
  template <class T>
  T Sum(T (VekMathFunctionX::*derivative)(const T&) const, const T& t) const {  // along the direction
    T sum{};
    for (int i = 0; i < 3; ++i) sum = sum + direction_[i] * (c_[i]->*derivative)(t);
    return sum;
  }

  const VekMathFunctionX* c_[3];
  VekMathVector direction_;
  VekConfigurationRef configuration_;
};
