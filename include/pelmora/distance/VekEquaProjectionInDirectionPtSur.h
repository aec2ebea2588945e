#pragma once

#include "VekMathFunctionXY.h"
#include "VekMathJetSystemXY.h"
#include "VekMathParts.h"
#include "VekMathVector.h"

class VekMathPoint;
class VekSurface;

// The system N1 * (S - P) = 0, N2 * (S - P) = 0 with two unit vectors N1 and N2 across a direction. It is solved where
// the line through P along that direction meets the surface S(x, y). The functions are borrowed.
class PELMORA_EXPORT VekEquaProjectionInDirectionPtSur : public VekMathJetSystemXY {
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

 private:
  void EvalJet(double u, double v, int equation, int order, double jet[6]) const override;

  VekMathParts<VekMathFunctionXY> s_;  // x, y, z
  VekMathVector across_[2];
  double point_[3] = {0, 0, 0};
};
