#pragma once

#include "VekMathSystemXY.h"

class VekMathFunctionX;

// The separable system f1(x) = g1(y), f2(x) = g2(y), such as two plane curves that meet. Borrows its functions.
class PELMORA_EXPORT VekMathSystemXYs : public VekMathSystemXY {
 public:
  VekMathSystemXYs(VekSoftwareConfiguration*, const VekMathFunctionX* f1, const VekMathFunctionX* g1,
                   const VekMathFunctionX* f2, const VekMathFunctionX* g2, const VekTolerance&,
                   const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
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
  const VekMathFunctionX* f_[2];  // of x
  const VekMathFunctionX* g_[2];  // of y
};
