/*
 * Projects points onto a line and intersects two lines, both through parameters that count in the
 * unnormalised direction vectors.
 */
#include "VekMathLine2D.h"

#include "VekMathComparison.h"

VekMathPoint2D VekMathLine2D::Project(const VekMathPoint2D& p) const {
  double a;
  Project(p, a);
  return EvalPoint(a);
}

void VekMathLine2D::Project(const VekMathPoint2D& p, double& a) const {
  const double square = vector_.SquareNorm();
  a = square > 0 ? (p - origin_) * vector_ / square : 0;
}

int VekMathLine2D::Intersect(const VekMathLine2D& other, double& a, double& b) const {
  const VekMathVector2D between = other.origin_ - origin_;
  const double cross = vector_ ^ other.vector_;
  if (vector_.IsParallel(other.vector_)) {
    const double gap = std::fabs(between ^ vector_) / vector_.Norm();
    const double magnitude = (origin_ - VekMathPoint2D()).Norm() + (other.origin_ - VekMathPoint2D()).Norm();
    return gap <= VekSamePlaceGap(magnitude) ? 2 : 0;
  }
  // Crossing origin + a * vector = other origin + b * other vector with one direction removes that
  // direction's unknown and leaves the other over the same cross product.
  a = (between ^ other.vector_) / cross;
  b = (between ^ vector_) / cross;
  return 1;
}
