#pragma once

#include "VekMathSystemXY.h"

class VekMathFunctionXY;

// The system f1(x, y) = f2(x, y) = 0 of two functions, which it borrows.
class PELMORA_EXPORT VekMathSystemXYc : public VekMathSystemXY {
 public:
  VekMathSystemXYc(VekSoftwareConfiguration*, const VekMathFunctionXY* f1, const VekMathFunctionXY* f2,
                   const VekTolerance&, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  bool IsOption(int mask) const override;

  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  void EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu = nullptr,
             double* fv = nullptr, double* fuu = nullptr, double* fuv = nullptr, double* fvv = nullptr) const override;
  void EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
             double* fvv) const override;
  double EvalF(double u, double v) const override;
  void EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu = nullptr,
             double* gv = nullptr, double* guu = nullptr, double* guv = nullptr, double* gvv = nullptr) const override;
  void EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
             double* gvv) const override;
  double EvalG(double u, double v) const override;
  double EvalFirstDerivFX(double u, double v) const override;
  double EvalFirstDerivFY(double u, double v) const override;
  double EvalFirstDerivGX(double u, double v) const override;
  double EvalFirstDerivGY(double u, double v) const override;
  double EvalSecondDerivFX2(double u, double v) const override;
  double EvalSecondDerivFXY(double u, double v) const override;
  double EvalSecondDerivFY2(double u, double v) const override;
  double EvalSecondDerivGX2(double u, double v) const override;
  double EvalSecondDerivGXY(double u, double v) const override;
  double EvalSecondDerivGY2(double u, double v) const override;

 protected:
  const VekMathFunctionXY* functions_[2];
};
