#pragma once

#include "VekMathPoint2D.h"

// A line in a plane: P(a) = origin + a * vector. The parameter counts in the GIVEN vector, which is not normalised
// (unlike VekMathLine).
class PELMORA_EXPORT VekMathLine2D : public VekPooled {
 public:
  VekMathLine2D(const VekMathPoint2D& origin, const VekMathVector2D& vector) : origin_(origin), vector_(vector) {}
  VekMathLine2D(const VekMathPoint2D& from, const VekMathPoint2D& to) : origin_(from), vector_(to - from) {}

  VekMathPoint2D GetOrigin() const { return origin_; }
  VekMathVector2D GetVector() const { return vector_; }
  VekMathPoint2D EvalPoint(double a) const { return origin_ + vector_ * a; }
  VekMathPoint2D Project(const VekMathPoint2D& p) const;
  void Project(const VekMathPoint2D& p, double& a) const;  // 0 on a line without direction
  // Returns 0 for parallel lines, 1 for one point, 2 for the same line. Sets a (on this line) and b only with 1.
  int Intersect(const VekMathLine2D& other, double& a, double& b) const;

 private:
  VekMathPoint2D origin_;
  VekMathVector2D vector_;
};

inline int Intersect(const VekMathLine2D& one, const VekMathLine2D& other, double& a, double& b) {
  return one.Intersect(other, a, b);
}
