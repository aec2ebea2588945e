#pragma once

#include "VekBlendSide.h"

// A support that is a plane: places in space and in its parameters, which run at a right angle.
struct VekPlaneSide {
  explicit VekPlaneSide(const VekBlendSide& side);
  void Locate(const VekMathVector& point, double* uv) const;  // the foot of the point
  void Project(const VekMathVector& direction, double* duv) const;
  VekMathVector origin, du, dv;
  VekMathVector normal;  // unit, towards the blend
  double originUV[2];
};
