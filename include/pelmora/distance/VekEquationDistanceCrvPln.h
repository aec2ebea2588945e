#pragma once

#include "VekMathCombinedFunctionX.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The squared height of a point C(t) of a curve above a plane, which is given by a point and its normal. The normal
// must have length 1. The coordinate functions are borrowed; when the normal lies along an axis, only that coordinate
// is evaluated.
class PELMORA_EXPORT VekEquationDistanceCrvPln : public VekMathCombinedFunctionX {
 public:
  VekEquationDistanceCrvPln(VekSoftwareConfiguration* configuration, const double origin[3], const double normal[3],
                            const VekMathFunctionX* x, const VekMathFunctionX* y, const VekMathFunctionX* z,
                            const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationDistanceCrvPln"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override {
    return c_.Components(n, components);
  }

  using VekMathCombinedFunctionX::Eval;
  using VekMathCombinedFunctionX::EvalFirstDeriv;
  using VekMathCombinedFunctionX::EvalSecondDeriv;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationDistanceCrvPln(*this); }

 private:
  template <class T>
  void EvalHeight(const T& t, int order, T* height) const;  // and its derivatives

  VekMathParts<VekMathFunctionX> c_;  // x, y, z
  double origin_[3], normal_[3];
  int first_ = 0, last_ = 2;  // of the coordinates that count
  VekConfigurationRef configuration_;
};
