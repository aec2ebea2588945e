#pragma once

#include "VekMathSystem.h"

class VekSurface;

// Computes the point S(u, v) + r N(u, v) of an offset surface, where N is the unit normal. Larger systems use it to
// compare several offsets. At a pole or an apex, where there is no normal, the limit from inside is taken.
class PELMORA_EXPORT VekOffsetNormalSystem : public VekMathSystem {
 public:
  VekOffsetNormalSystem(VekSoftwareConfiguration* configuration, VekSurface* surface, const double& radius,
                        short normalEvaluator, const VekTolerance& tolerance);
  void SetRadius(double radius) { radius_ = radius; }
  void SetGeometry(VekSurface* surface);
  // J, unless null, receives the derivatives as its first six values in storage order: dx/du, dx/dv, dy/du ...
  void EvalNormal(const double uv[2], double point[3], VekMathNxNFullMatrix* J);
  using VekMathSystem::Eval;
  void Eval(const double* uv, double* point) override { EvalNormal(uv, point, nullptr); }

 private:
  const VekSurface* surface_ = nullptr;
  double radius_;
};
