#pragma once

#include "VekMathSystemXY.h"

class VekMathFunctionXY;

// The equations for places where the curve F(u, v) = 0 is parallel to the direction (1, 5 / pi^2). Each closed curve
// has two or more, so the roots contain a start point on each loop. Borrows F, which needs three derivatives.
class PELMORA_EXPORT VekSystemInitLoopSurImpSur : public VekMathSystemXY {
 public:
  VekSystemInitLoopSurImpSur(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* implicitAlongSurface,
                             const VekTolerance& tolerance, const VekMathAttrList* attributes);
  const char* IsA() const override { return "VekSystemInitLoopSurImpSur"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int mask) const override;

  using VekMathSystemXY::EvalG;
  void EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu, double* fv,
             double* fuu, double* fuv, double* fvv) const override;
  void EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
             double* fvv) const override;
  double EvalF(double u, double v) const override;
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

 private:
  const VekMathFunctionXY* const f_;
};
