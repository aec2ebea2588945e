/*
 * Ties the third unknown, the radius, to a fixed value by a linear residual; the Jacobian row is
 * therefore constant and leaves the centre free.
 */
#include "pelmora/construction/VekRelationCircleRadius.h"

#include "VekMathMxNMatrix.h"
#include "VekOzmnull.h"

const char* VekRelationCircleRadius::IsA() const { return "VekRelationCircleRadius"; }

void VekRelationCircleRadius::Eval(const double* x, const double*, double* residuals) const {
  residuals[0] = x[2] - radius_;
}

void VekRelationCircleRadius::EvalJacobian(const double*, const double*, VekMathMxNMatrix* J) const {
  if (!J) return VekOzmnull();
  J->SetCoef(0, 0, 0);
  J->SetCoef(0, 1, 0);
  J->SetCoef(0, 2, 1);
}
