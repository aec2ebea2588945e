#pragma once

#include "VekMathBasisFunctionXY.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The squared height of a point S(x, y) of a surface above a plane, which is given by a point and its normal. The
// normal must have length 1. The coordinate functions are borrowed.
class PELMORA_EXPORT VekEquationDistanceSurPln : public VekMathBasisFunctionXY {
 public:
  VekEquationDistanceSurPln(VekSoftwareConfiguration* configuration, const double origin[3], const double normal[3],
                            const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                            const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationDistanceSurPln"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override {
    return s_.Components(n, components);
  }

  using VekMathBasisFunctionXY::Eval;
  double Eval(const double& x, const double& y) const override;
  void Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override;
  double EvalFirstDerivX(const double& x, const double& y) const override;
  double EvalFirstDerivY(const double& x, const double& y) const override;
  double EvalSecondDerivX2(const double& x, const double& y) const override;
  double EvalSecondDerivXY(const double& x, const double& y) const override;
  double EvalSecondDerivY2(const double& x, const double& y) const override;
  VekMathInterval Eval(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&) const override;
  VekMathInterval EvalFirstDerivX(const VekMathInterval&, const VekMathInterval&, const VekTolerance&) const override;
  VekMathInterval EvalFirstDerivY(const VekMathInterval&, const VekMathInterval&, const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivX2(const VekMathInterval&, const VekMathInterval&, const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivXY(const VekMathInterval&, const VekMathInterval&, const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivY2(const VekMathInterval&, const VekMathInterval&, const VekTolerance&) const override;
  VekMathFunctionXY* Duplicate() const override { return new VekEquationDistanceSurPln(*this); }
  bool GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const override;

 private:
  // The function and its derivatives: x, y, xx, xy, yy. Intervals are evaluated with a tolerance.
  template <class T, class... Tolerance>
  void EvalJet(const T& x, const T& y, int order, T jet[6], const Tolerance&... tolerance) const;
  template <class T, class... Tolerance>
  T EvalPart(int part, const T& x, const T& y, const Tolerance&... tolerance) const;  // one of them

  VekMathParts<VekMathFunctionXY> s_;  // x, y, z
  double origin_[3], normal_[3];
  VekConfigurationRef configuration_;
};
