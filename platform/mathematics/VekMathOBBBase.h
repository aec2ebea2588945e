#pragma once

#include "VekMathPoint.h"

// A box along any three orthonormal directions: its place, size and the test for meeting another.
class PELMORA_EXPORT VekMathOBBBase : public VekPooled {
 public:
  // Exact, by separating axes; closed, and never "apart" for boxes that come within `tol` of each other.
  int IsIntersecting(const VekMathOBBBase& other, double tol) const;

 protected:
  VekMathOBBBase() = default;
  VekMathPoint center_;
  VekMathVector axes_[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};  // orthonormal
  double half_[3] = {0, 0, 0};                                 // half the extent along each
};
