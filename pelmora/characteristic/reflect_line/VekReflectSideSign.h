#pragma once

#include "VekMathImplicitSystem.h"
#include "VekMathNxNFullMatrix.h"
#include "VekTolerance.h"

// To which side of a vector of the parameter plane an equation in (u, v) grows: 1 to the right, -1 to the left, 0 where
// it has no slope.
inline int VekReflectSideSign(VekMathImplicitSystem& equation, const double* x, const double* along) {
  VekMathNxNFullMatrix J(2);
  equation.EvalJacobian(x, &J);
  const double u = J.GetCoef(0, 0), v = J.GetCoef(0, 1);
  if (u * u + v * v <= equation.GetTolerance().RelativeEpsilon() * equation.GetTolerance().RelativeEpsilon()) return 0;
  return u * along[1] - v * along[0] >= 0 ? 1 : -1;
}
