#pragma once

#include "VekMathFunctionXY.h"
#include "VekMathParts.h"
#include "VekMathSystemXY.h"
#include "VekMathVector.h"

class VekMathPoint;
class VekSurface;

// The system N1 * (S - P) = 0, N2 * (S - P) = 0 with two unit vectors N1 and N2 across a direction. It is solved where
// the line through P along that direction meets the surface S(x, y). The functions are borrowed.
class PELMORA_EXPORT VekEquaProjectionInDirectionPtSur : public VekMathSystemXY {
 public:
  // Creates the system for one patch, in local parameters. The caller deletes it. Null without a surface.
  static VekEquaProjectionInDirectionPtSur* Create(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                                   const VekMathVector& direction, int patchU, int patchV);
  // The point is the origin until SetPoint is called.
  VekEquaProjectionInDirectionPtSur(VekSoftwareConfiguration* configuration, const VekMathVector& direction,
                                    const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                    const VekTolerance& tolerance);
  void SetPoint(const VekMathPoint& point);

  const char* IsA() const override { return "VekEquaProjectionInDirectionPtSur"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int mask) const override { return (mask & ~0x77) == 0; }
  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  double EvalF(double u, double v) const override { return Get(u, v, 0, 0); }
  double EvalG(double u, double v) const override { return Get(u, v, 1, 0); }
  void EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
             double* fvv) const override;
  void EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
             double* gvv) const override;
  double EvalFirstDerivFX(double u, double v) const override { return Get(u, v, 0, 1); }
  double EvalFirstDerivFY(double u, double v) const override { return Get(u, v, 0, 2); }
  double EvalFirstDerivGX(double u, double v) const override { return Get(u, v, 1, 1); }
  double EvalFirstDerivGY(double u, double v) const override { return Get(u, v, 1, 2); }
  double EvalSecondDerivFX2(double u, double v) const override { return Get(u, v, 0, 3); }
  double EvalSecondDerivFXY(double u, double v) const override { return Get(u, v, 0, 4); }
  double EvalSecondDerivFY2(double u, double v) const override { return Get(u, v, 0, 5); }
  double EvalSecondDerivGX2(double u, double v) const override { return Get(u, v, 1, 3); }
  double EvalSecondDerivGXY(double u, double v) const override { return Get(u, v, 1, 4); }
  double EvalSecondDerivGY2(double u, double v) const override { return Get(u, v, 1, 5); }

 private:
  // An equation (0: F, 1: G) and its derivatives u, v, uu, uv, vv as far as the order asks.
  void EvalJet(double u, double v, int equation, int order, double jet[6]) const;
  double Get(double u, double v, int equation, int index) const;
  void EvalOne(double u, double v, int equation, int mode, double* const out[6]) const;

  VekMathParts<VekMathFunctionXY> s_;  // x, y, z
  VekMathVector across_[2];
  double point_[3] = {0, 0, 0};
};
