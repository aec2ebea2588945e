#pragma once

#include "VekMathPoint2D.h"

// A rectangle along the axes of a plane. Empty by default; the empty box behaves as VekMathBox's.
class PELMORA_EXPORT VekMathBox2D : public VekPooled {
 public:
  VekMathBox2D() = default;
  VekMathBox2D(const VekMathPoint2D& a, const VekMathPoint2D& b);  // any two opposite corners

  int IsEmpty() const { return empty_; }
  void SetEmpty() { *this = VekMathBox2D(); }
  void GetLow(VekMathPoint2D& low) const { low.SetCoord(low_); }
  void GetHigh(VekMathPoint2D& high) const { high.SetCoord(high_); }
  int IsContaining(const VekMathPoint2D& p, double tol = 0) const;
  int IsIntersecting(const VekMathBox2D&, double tol) const;
  int Project(VekMathPoint2D& p) const;  // 1 when the point was outside and has been moved onto the box
  void AddInside(const VekMathPoint2D&);
  void AddInside(const VekMathBox2D&);

 private:
  double low_[2] = {0, 0}, high_[2] = {0, 0};
  int empty_ = 1;
};
