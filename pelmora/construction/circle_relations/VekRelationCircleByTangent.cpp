/*
 * Keeps the centre of a circle on the line that is normal to a given tangent at the passing point,
 * which is copied from a by-point relation. The condition is linear in the centre, so the Jacobian
 * is constant and the radius has no part in it.
 */
#include "pelmora/construction/VekRelationCircleByTangent.h"

#include "VekMathMxNMatrix.h"
#include "VekOzmnull.h"
#include "pelmora/construction/VekRelationCircleByPoint.h"

VekRelationCircleByTangent::VekRelationCircleByTangent(const VekRelationCircleByPoint* byPoint,
                                                       const VekMathVector2D& tangent)
    : tangent_(tangent) {
  if (byPoint)
    point_ = byPoint->GetPassingPoint();
  else
    VekOzmnull();
}

const char* VekRelationCircleByTangent::IsA() const { return "VekRelationCircleByTangent"; }

void VekRelationCircleByTangent::Eval(const double* x, const double*, double* residuals) const {
  // The tangent is used at its given length, so the residual scales with it.
  residuals[0] = (VekMathPoint2D(x) - point_) * tangent_;
}

void VekRelationCircleByTangent::EvalJacobian(const double*, const double*, VekMathMxNMatrix* J) const {
  if (!J) return VekOzmnull();
  J->SetCoef(0, 0, tangent_[0]);
  J->SetCoef(0, 1, tangent_[1]);
  J->SetCoef(0, 2, 0);
}
