#pragma once

#include "VekMathCombinedFunctionX.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// The function |D x C'(t)|^2 on one arc of a curve. It vanishes where the tangent is parallel to the direction D, or
// vanishes itself. It uses the functions of the curve: lock the curve as long as this function is in use.
class PELMORA_EXPORT VekEquationExtractSameTangent3D : public VekMathCombinedFunctionX {
 public:
  static VekEquationExtractSameTangent3D* Create(VekSoftwareConfiguration* configuration,
                                                 const VekMathVector& direction, const VekCurve* curve,
                                                 int arc);  // null without a curve

  const char* IsA() const override { return "VekEquationExtractSameTangent3D"; }
  bool IsOption(int options) const override;
  using VekMathCombinedFunctionX::Eval;
  using VekMathCombinedFunctionX::EvalFirstDeriv;
  using VekMathCombinedFunctionX::EvalSecondDeriv;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  void Eval(const VekMathInterval& t, int options, VekMathInterval* f, VekMathInterval* df,
            VekMathInterval* d2f) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationExtractSameTangent3D(*this); }

 private:
  using VekMathCombinedFunctionX::VekMathCombinedFunctionX;
  VekEquationExtractSameTangent3D(const VekEquationExtractSameTangent3D&) = default;
  const VekMathFunctionX* c_[3];
  VekMathVector direction_;
  VekConfigurationRef configuration_;
};
