/*
 * Joins two intervals into a rectangle and measures a point's distance from it. The ends are
 * stored unchecked, but DistanceTo needs each pair in ascending order.
 */
#pragma once

#include "VekMathInterval.h"

// A rectangle of parameters.
class PELMORA_EXPORT VekMathInterval2D : public VekPooled {
 public:
  constexpr VekMathInterval2D() = default;
  constexpr VekMathInterval2D(const VekMathInterval& x, const VekMathInterval& y) : x_(x), y_(y) {}
  void SetX(double low, double high) { x_.Set(low, high); }
  void SetY(double low, double high) { y_.Set(low, high); }
  VekMathInterval GetX() const { return x_; }
  VekMathInterval GetY() const { return y_; }
  double DistanceTo(double x, double y) const;  // exactly 0 inside and on the border

 private:
  VekMathInterval x_, y_;
};
