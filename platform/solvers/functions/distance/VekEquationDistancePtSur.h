#pragma once

#include "VekMathBasisFunctionXY.h"

class VekMathPoint;

// The squared distance from a point to the point (x, y) of a surface. Reused for many points through SetPoint.
class PELMORA_EXPORT VekEquationDistancePtSur : public VekMathBasisFunctionXY {
 public:
  VekEquationDistancePtSur(VekSoftwareConfiguration*, const double P[3], const VekMathFunctionXY* X,
                           const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekTolerance&);
  VekEquationDistancePtSur(VekSoftwareConfiguration*, const VekMathPoint& P, const VekMathFunctionXY* X,
                           const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekTolerance&);
  void SetPoint(const double P[3]);
  void SetPoint(const VekMathPoint& P);
  const char* IsA() const override { return "VekEquationDistancePtSur"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;

  double Eval(const double& x, const double& y) const override;
  void Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override;
  double EvalFirstDerivX(const double& x, const double& y) const override;
  double EvalFirstDerivY(const double& x, const double& y) const override;
  double EvalSecondDerivX2(const double& x, const double& y) const override;
  double EvalSecondDerivXY(const double& x, const double& y) const override;
  double EvalSecondDerivY2(const double& x, const double& y) const override;
  VekMathInterval Eval(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&) const override;
  VekMathInterval EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                  const VekTolerance&) const override;
  VekMathInterval EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                  const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                    const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                    const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                    const VekTolerance&) const override;
  using VekMathBasisFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathFunctionXY* Duplicate() const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;

 private:
  const VekMathFunctionXY* S_[3];
  double P_[3];
  int native_;
};
