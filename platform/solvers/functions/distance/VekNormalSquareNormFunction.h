#pragma once

#include "VekMathBasisFunctionXY.h"

// |Sx x Sy|^2 of a surface: 0 where it has no normal.
class PELMORA_EXPORT VekNormalSquareNormFunction : public VekMathBasisFunctionXY {
 public:
  VekNormalSquareNormFunction(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z,
                              const VekTolerance&);
  void SetGridEvaluation(int) {}  // accepted: grids are always evaluated at once
  const char* IsA() const override { return "VekNormalSquareNormFunction"; }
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
  using VekMathBasisFunctionXY::EvalFirstDerivX;
  using VekMathBasisFunctionXY::EvalFirstDerivY;
  using VekMathBasisFunctionXY::EvalGrid;
  using VekMathBasisFunctionXY::EvalSecondDerivX2;
  using VekMathBasisFunctionXY::EvalSecondDerivXY;
  using VekMathBasisFunctionXY::EvalSecondDerivY2;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathFunctionXY* Duplicate() const override;

 private:
  const VekMathFunctionXY* S_[3];
  int native_;
};
