#pragma once

#include "VekMathPoint2D.h"

// An axis system of a plane: an origin and two unit directions; the absolute one by default.
class PELMORA_EXPORT VekMathAxis2D : public VekPooled {
 public:
  constexpr VekMathAxis2D() : first_(1, 0), second_(0, 1) {}
  VekMathAxis2D(const VekMathPoint2D& origin, const VekMathVector2D& first, const VekMathVector2D& second)
      : origin_(origin), first_(first), second_(second) {
    first_.Normalize();
    second_.Normalize();
  }

  const VekMathPoint2D& GetOrigin() const { return origin_; }
  void GetOrigin(VekMathPoint2D& origin) const { origin = origin_; }
  void GetDirections(VekMathVector2D& first, VekMathVector2D& second) const { first = first_, second = second_; }
  VekMathVector2D GetFirstDirection() const { return first_; }
  VekMathVector2D GetSecondDirection() const { return second_; }

 private:
  VekMathPoint2D origin_;
  VekMathVector2D first_, second_;
};
