#pragma once

#include "VekMathPoint2D.h"
#include "pelmora/construction/VekBooleanConstraintCircle.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekRelationCircleByPoint;

// Accepts the circles whose centre lies on one side of the tangent that is given at a point.
class PELMORA_EXPORT VekBooleanConstraintCircleByTangent : public VekBooleanConstraintCircle {
 public:
  VekBooleanConstraintCircleByTangent(VekSoftwareConfiguration* configuration, const VekRelationCircleByPoint* byPoint,
                                      const VekMathVector2D& tangent, int side);
  const char* IsA() const override;
  bool IsSatisfied(const double* interior, const double* exterior) const override;

 private:
  VekMathPoint2D point_;
  VekMathVector2D tangent_;
  int side_;
  VekConfigurationRef configuration_;
};
