#pragma once

#include "VekMathPoint2D.h"
#include "pelmora/construction/VekRelationCircle.h"

class VekRelationCircleByPoint;

// The circle has a given tangent at a point: its centre lies on the normal there. A relation of its own makes it pass
// through the point.
class PELMORA_EXPORT VekRelationCircleByTangent : public VekRelationCircle {
 public:
  VekRelationCircleByTangent(const VekRelationCircleByPoint* byPoint, const VekMathVector2D& tangent);
  void GetPointAndTangent(VekMathPoint2D& point, VekMathVector2D& tangent) const { point = point_, tangent = tangent_; }

  const char* IsA() const override;
  bool IsLinear() const override { return true; }
  using VekRelationCircle::Eval;
  void Eval(const double* interior, const double* exterior, double* residuals) const override;
  void EvalJacobian(const double* interior, const double* exterior, VekMathMxNMatrix* J) const override;

 private:
  VekMathPoint2D point_;
  VekMathVector2D tangent_;  // of any length
};
