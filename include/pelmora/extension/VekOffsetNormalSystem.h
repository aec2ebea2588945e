#pragma once

#include "VekMathSystem.h"

class VekSurface;

// The point S(u, v) + r N(u, v) of an offset, N the unit normal: a part of systems that compare several of them. Where
// the surface has no normal of its own, at a pole or an apex, the limit from inside counts.
class PELMORA_EXPORT VekOffsetNormalSystem : public VekMathSystem {
 public:
  VekOffsetNormalSystem(VekSoftwareConfiguration* configuration, VekSurface* surface, const double& radius,
                        short normalEvaluator, const VekTolerance& tolerance);
  void SetRadius(double radius) { radius_ = radius; }
  void SetGeometry(VekSurface* surface);
  // Derivatives go to J, if given, as its first six values in storage order: x by u, x by v, y by u ...
  void EvalNormal(const double uv[2], double point[3], VekMathNxNFullMatrix* J);
  using VekMathSystem::Eval;
  void Eval(const double* uv, double* point) override { EvalNormal(uv, point, nullptr); }

 private:
  const VekSurface* surface_ = nullptr;
  double radius_;
};
