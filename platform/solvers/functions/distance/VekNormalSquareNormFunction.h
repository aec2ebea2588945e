#pragma once

#include "VekMathBasisFunctionXY.h"
#include "VekMathJetFunctionXY.h"

// |Sx x Sy|^2 of a surface: 0 where it has no normal.
class PELMORA_EXPORT VekNormalSquareNormFunction
    : public VekMathJetFunctionXY<VekNormalSquareNormFunction, VekMathBasisFunctionXY> {
 public:
  VekNormalSquareNormFunction(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z,
                              const VekTolerance&);
  void SetGridEvaluation(int) {}  // accepted: grids are always evaluated at once
  const char* IsA() const override { return "VekNormalSquareNormFunction"; }
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;

  void EvalJet(double x, double y, int order, double* jet) const;
  // Encloses the value; the images of derivatives are estimates.
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&, int order,
               VekMathInterval* jet) const;
  using VekMathBasisFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathFunctionXY* Duplicate() const override;

 private:
  const VekMathFunctionXY* S_[3];
  int native_;
};
