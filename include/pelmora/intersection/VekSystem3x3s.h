#pragma once

#include "pelmora/extension/VekOffsetNormalSystem.h"
#include "pelmora/intersection/VekOffsetMeetingSystem.h"

class VekMathFunctionX;
class VekPCurve;

// The equations for the place where the offset of a surface meets the offset of a curve, which is moved along the
// normal of its own surface. Unknowns: t on the curve, u and v on the surface. Keep the curve locked.
class PELMORA_EXPORT VekSystem3x3s : public VekOffsetMeetingSystem {
 public:
  VekSystem3x3s(VekSoftwareConfiguration* configuration, VekSurface* surface, const VekPCurve* curve,
                VekSurface* curveSurface, const double& radiusCurve, const double& radiusSurface, short correctsNormal,
                const VekTolerance& tolerance);
  void Set(VekSurface* surface, const VekPCurve* curve) { SetSurface(surface), SetCurve(curve); }
  void SetSurface(VekSurface* surface) { surface_.SetGeometry(surface); }
  void SetCurve(const VekPCurve* curve);
  void SetRadius(double curve, double surface) { SetRadiusCurve(curve), SetRadiusSurface(surface); }
  void SetRadiusCurve(double radius) { curveSurface_.SetRadius(radius); }
  void SetRadiusSurface(double radius) { surface_.SetRadius(radius); }

  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  bool IsNullWithTol(const double* x, const double* f, double& norm, double distance) const;

 private:
  void SetFunctions(const VekPCurve* curve);
  VekOffsetNormalSystem surface_, curveSurface_;
  const VekMathFunctionX *u_ = nullptr, *v_ = nullptr;
};
