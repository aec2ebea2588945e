#pragma once

#include "VekSurParam.h"

// One place of a surface that an operator found for a point.
struct VekPtSurSolution {
  VekSurParam Param;
  double SquareDistance = -1.;  // squared; -1: none
  // The side of the tangent plane at the place on which the point lies: 1 where the normal points, -1 the other, 0 on
  // it or when the place lies on a limit; -1 for whole curves and surfaces of places.
  int Signature = -1;
};
