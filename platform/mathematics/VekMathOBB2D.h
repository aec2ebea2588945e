#pragma once

#include "VekMathPoint2D.h"

class VekMathTransformation2D;

// An oriented rectangle or, after a transformation that is no similarity, parallelogram.
class PELMORA_EXPORT VekMathOBB2D : public VekPooled {
 public:
  VekMathOBB2D() = default;  // the point at the origin
  VekMathOBB2D(const VekMathPoint2D& center, const VekMathVector2D axes[2], const double half[2]);
  int IsIntersecting(const VekMathOBB2D& other, double tol) const;  // closed, never "apart" within `tol`
  void Transform(const VekMathTransformation2D&);
  void GetCorners(VekMathPoint2D* four) const;  // in turn
  VekMathPoint2D GetCenter() const { return center_; }

 private:
  VekMathPoint2D center_;
  VekMathVector2D half_[2];  // the axes times the half extents
};
