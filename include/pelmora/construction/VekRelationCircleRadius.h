/*
 * Holds the radius among the circle's three unknowns to a constant and leaves the centre free.
 */
#pragma once

#include "pelmora/construction/VekRelationCircle.h"

// The circle has a given radius.
class PELMORA_EXPORT VekRelationCircleRadius : public VekRelationCircle {
 public:
  explicit VekRelationCircleRadius(double radius) : radius_(radius) {}
  double GetRadius() const { return radius_; }

  const char* IsA() const override;
  // Linear because the centre does not enter and the radius enters to the first power.
  bool IsLinear() const override { return true; }
  using VekRelationCircle::Eval;
  void Eval(const double* interior, const double* exterior, double* residuals) const override;
  void EvalJacobian(const double* interior, const double* exterior, VekMathMxNMatrix* J) const override;

 private:
  double radius_;
};
