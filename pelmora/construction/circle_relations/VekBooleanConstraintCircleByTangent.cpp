/*
 * Accepts a point x that lies strictly on the chosen side of the tangent line through byPoint's
 * passing point, or any point when side is 0.
 */
#include "pelmora/construction/VekBooleanConstraintCircleByTangent.h"

#include "VekOzmnull.h"
#include "pelmora/construction/VekRelationCircleByPoint.h"

VekBooleanConstraintCircleByTangent::VekBooleanConstraintCircleByTangent(VekSoftwareConfiguration* configuration,
                                                                         const VekRelationCircleByPoint* byPoint,
                                                                         const VekMathVector2D& tangent, int side)
    : tangent_(tangent), side_(side), configuration_(configuration) {
  if (byPoint)
    point_ = byPoint->GetPassingPoint();
  else
    VekOzmnull();
}

const char* VekBooleanConstraintCircleByTangent::IsA() const { return "VekBooleanConstraintCircleByTangent"; }

bool VekBooleanConstraintCircleByTangent::IsSatisfied(const double* x, const double*) const {
  // Tangent (1, 0) at the origin and x at (0, 2) give 2, which passes for side 1 and fails for -1.
  return side_ == 0 || (tangent_ ^ (VekMathPoint2D(x) - point_)) * side_ > 0;
}
