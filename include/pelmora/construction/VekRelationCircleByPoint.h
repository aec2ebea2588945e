/*
 * Measures how far a circle with a trial centre and radius misses one fixed point, with
 * derivatives.
 */
#pragma once

#include "VekMathPoint2D.h"
#include "pelmora/construction/VekRelationCircle.h"

// The circle passes through a point.
class PELMORA_EXPORT VekRelationCircleByPoint : public VekRelationCircle {
 public:
  explicit VekRelationCircleByPoint(const VekMathPoint2D& point) : point_(point) {}
  const VekMathPoint2D& GetPassingPoint() const { return point_; }

  const char* IsA() const override;
  using VekRelationCircle::Eval;
  void Eval(const double* interior, const double* exterior, double* residuals) const override;
  // The derivatives depend on the trial centre, since the distance to the point is not linear in
  // it.
  void EvalJacobian(const double* interior, const double* exterior, VekMathMxNMatrix* J) const override;

 private:
  VekMathPoint2D point_;
};
