#pragma once

#include "VekMathSystemXY.h"

class VekMathFunctionXY;
class VekMathPoint;

// (P - S) * Su = (P - S) * Sv = 0: the feet of the perpendiculars from the point P on the surface S(u, v). The
// coordinate functions are borrowed.
class PELMORA_EXPORT VekEquationsProjectionPtSur : public VekMathSystemXY {
 public:
  VekEquationsProjectionPtSur(VekSoftwareConfiguration* configuration, const double point[3],
                              const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                              const VekTolerance& tolerance);
  VekEquationsProjectionPtSur(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                              const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                              const VekTolerance& tolerance);

  bool IsAKindOf(const char* name) const override;
  bool IsOption(int mask) const override { return (mask & 0x77) == 0x77; }
  const char* IsA() const override { return "VekEquationsProjectionPtSur"; }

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

 private:
  // F, Fu, Fv, Fuu, Fuv, Fvv (side 0) or G and its derivatives (side 1), as far as the order asks.
  void Compute(double u, double v, int order, int side, double out[6]) const;
  void EvalOne(double u, double v, int mode, int side, double* const out[6]) const;
  double GetOne(double u, double v, int side, int index) const;
  void EvalGrid(const VekMathInterval2D& box, const int counts[2], int mode, int side, double* const out[6]) const;
  const VekMathFunctionXY* s_[3];  // x, y, z
  double p_[3];
};
