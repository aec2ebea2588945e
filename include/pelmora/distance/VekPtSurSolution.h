#pragma once

#include "VekSurParam.h"

// A place on a surface that an operator has found for a point.
struct VekPtSurSolution {
  VekSurParam Param;
  double SquareDistance = -1.;  // squared; -1: none
  // The side of the tangent plane on which the point lies: 1 where the normal points, -1 on the other side, 0 on the
  // plane, and for a place on the limits. Cylinders, spheres and tori tell it only where there is a distance bound: 0
  // otherwise. Always -1 for curves and surfaces.
  int Signature = -1;
};
