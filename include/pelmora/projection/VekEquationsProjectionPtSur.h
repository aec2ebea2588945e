/*
 * Describes the feet of perpendiculars from a point on a surface as two equations in the two
 * unknowns u and v. Both can be evaluated over a box of parameters or at one place, with
 * derivatives up to the second order.
 */
#pragma once

#include "VekMathJetSystemXY.h"

class VekMathFunctionXY;
class VekMathPoint;

// (P - S) * Su = (P - S) * Sv = 0: the feet of the perpendiculars from the point P on the surface S(u, v). The
// coordinate functions are borrowed.
class PELMORA_EXPORT VekEquationsProjectionPtSur : public VekMathJetSystemXY {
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

  using VekMathJetSystemXY::EvalF;
  using VekMathJetSystemXY::EvalG;
  void EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu = nullptr,
             double* fv = nullptr, double* fuu = nullptr, double* fuv = nullptr, double* fvv = nullptr) const override;
  // Differentiating (P - S) * Su by v and (P - S) * Sv by u gives the same (P - S) * Suv - Su *
  // Sv.
  void EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu = nullptr,
             double* gv = nullptr, double* guu = nullptr, double* guv = nullptr, double* gvv = nullptr) const override;

 private:
  void EvalJet(double u, double v, int side, int order, double out[6]) const override;
  void EvalGrid(const VekMathInterval2D& box, const int counts[2], int mode, int side, double* const out[6]) const;
  // Not owned, so the three functions must outlive this object.
  const VekMathFunctionXY* s_[3];  // x, y, z
  // Held by value: the point given to the constructor need not live on.
  double p_[3];
};
