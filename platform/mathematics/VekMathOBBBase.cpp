/*
 * Two boxes are apart when some direction separates their shadows; in space, the six face normals
 * and the nine cross products of edges are enough to try.
 */
#include "VekMathOBBBase.h"

#include "VekNoiseOfCoordinates.h"

int VekMathOBBBase::IsIntersecting(const VekMathOBBBase& other, double tol) const {
  const VekMathVector between = other.center_ - center_;
  const double noise =
      kVekNoiseOfCoordinates * ((center_ - VekMathPoint()).Norm() + (other.center_ - VekMathPoint()).Norm());
  const auto isApartAlong = [&](const VekMathVector& axis) {
    const double length = axis.Norm();
    // Parallel edges have no cross product, and the face normals settle that case.
    if (length == 0) return false;
    double reach = 0;
    for (int i = 0; i < 3; ++i)
      reach += half_[i] * std::fabs(axes_[i] * axis) + other.half_[i] * std::fabs(other.axes_[i] * axis);
    // `axis` need not be a unit vector, so the margin grows with its length as both other terms
    // do.
    return std::fabs(between * axis) > reach + (tol + noise) * length;
  };
  for (int i = 0; i < 3; ++i)
    if (isApartAlong(axes_[i]) || isApartAlong(other.axes_[i])) return 0;
  for (const VekMathVector& mine : axes_)
    for (const VekMathVector& its : other.axes_)
      if (isApartAlong(mine ^ its)) return 0;
  return 1;
}
