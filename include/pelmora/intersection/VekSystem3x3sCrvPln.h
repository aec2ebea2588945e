#pragma once

#include "VekMathPoint.h"
#include "pelmora/intersection/VekOffsetMeetingSystem.h"

class VekCurve;
class VekMathFunctionX;
class VekSurface;

// The equations for the place where a curve meets the offset of a plane. Unknowns: t on the curve, u and v on the
// plane. It uses the functions of the curve: keep the curve locked.
class PELMORA_EXPORT VekSystem3x3sCrvPln : public VekOffsetMeetingSystem {
 public:
  VekSystem3x3sCrvPln(VekSoftwareConfiguration* configuration, const VekSurface* plane, const VekCurve* curve,
                      const double& radius, const VekTolerance& tolerance);
  void SetRadius(double radius) { radius_ = radius; }
  VekMathVector GetNormal() const { return normal_; }

  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;

 private:
  double radius_;
  VekMathPoint origin_;                    // at the parameters 0, 0
  VekMathVector first_, second_, normal_;  // for a step of 1 in u and in v
  const VekMathFunctionX* curve_[3] = {nullptr, nullptr, nullptr};
};
