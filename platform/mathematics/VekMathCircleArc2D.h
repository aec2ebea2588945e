#pragma once

#include "VekMathPoint2D.h"

// The circle through three points in a plane.
class PELMORA_EXPORT VekMathCircleArc2D : public VekPooled {
 public:
  // Returns 0 without a change when the points lie on a line or coincide within the tolerance.
  int Set(const VekMathPoint2D&, const VekMathPoint2D&, const VekMathPoint2D&, double tolerance);
  VekMathPoint2D GetCenter() const { return center_; }
  double GetRadius() const { return radius_; }

 private:
  VekMathPoint2D center_;
  double radius_ = 0;
};
