/*
 * Gives the residual and derivatives for a circle, x = (centre u, centre v, radius), that passes
 * through a fixed point. Centre (3, 4), radius 5 and point (0, 0) give 9 + 16 - 25 = 0.
 */
#include "pelmora/construction/VekRelationCircleByPoint.h"

#include "VekMathMxNMatrix.h"
#include "VekOzmnull.h"

const char* VekRelationCircleByPoint::IsA() const { return "VekRelationCircleByPoint"; }

void VekRelationCircleByPoint::Eval(const double* x, const double*, double* residuals) const {
  residuals[0] = (VekMathPoint2D(x) - point_).SquareNorm() - x[2] * x[2];
}

void VekRelationCircleByPoint::EvalJacobian(const double* x, const double*, VekMathMxNMatrix* J) const {
  if (!J) return VekOzmnull();
  J->SetCoef(0, 0, 2 * (x[0] - point_[0]));
  J->SetCoef(0, 1, 2 * (x[1] - point_[1]));
  J->SetCoef(0, 2, -2 * x[2]);
}
