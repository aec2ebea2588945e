#pragma once

#include "VekMathPoint.h"

// An axis system: an origin and three unit directions; the absolute one by default. Left-handed and skew systems are
// allowed, flat ones are not.
class PELMORA_EXPORT VekMathAxis : public VekPooled {
 public:
  constexpr VekMathAxis() : first_(1, 0, 0), second_(0, 1, 0), third_(0, 0, 1) {}
  // As Set; refused directions leave the absolute ones at the origin given. If they are not finite, neither is it.
  VekMathAxis(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
              const VekMathVector& third);

  // Normalises the directions. Returns non-zero, and changes nothing, when they are null or dependent (their
  // determinant is within the angle epsilon).
  int Set(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
          const VekMathVector& third);
  // The vector becomes the first direction; the two others complete it as VekMathFrameOf does. Not 0 for a null one.
  int Set(const VekMathPoint& origin, const VekMathVector& first);

  const VekMathPoint& GetOrigin() const { return origin_; }
  void GetOrigin(VekMathPoint& origin) const { origin = origin_; }
  void GetDirections(VekMathVector& first, VekMathVector& second, VekMathVector& third) const {
    first = first_, second = second_, third = third_;
  }
  VekMathVector GetFirstDirection() const { return first_; }
  VekMathVector GetSecondDirection() const { return second_; }
  VekMathVector GetThirdDirection() const { return third_; }

 private:
  VekMathPoint origin_;
  VekMathVector first_, second_, third_;
};

// The two directions that complete a vector to a right-handed orthonormal frame (first, second, normal). The one rule
// of the whole system for planes, axes and circles given by a normal alone: angles are measured from `first`.
PELMORA_EXPORT void VekMathFrameOf(const VekMathVector& normal, VekMathVector& first, VekMathVector& second);
