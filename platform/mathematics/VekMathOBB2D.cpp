/*
 * Keeps a plane box as a centre and two half sides, that is, axes already multiplied by their half
 * lengths. Overlap test, mapping and corners all work on these vectors, so no separate lengths
 * need updating.
 */
#include "VekMathOBB2D.h"

#include "VekMathTransformation2D.h"
#include "VekNoiseOfCoordinates.h"

VekMathOBB2D::VekMathOBB2D(const VekMathPoint2D& center, const VekMathVector2D axes[2], const double half[2])
    : center_(center), half_{axes[0] * half[0], axes[1] * half[1]} {}

int VekMathOBB2D::IsIntersecting(const VekMathOBB2D& other, double tol) const {
  const VekMathVector2D between = other.center_ - center_,
                        sides[4] = {half_[0], half_[1], other.half_[0], other.half_[1]};
  // Rounding grows with the distance from the origin, so the tolerance does too.
  const double noise =
      kVekNoiseOfCoordinates * ((center_ - VekMathPoint2D()).Norm() + (other.center_ - VekMathPoint2D()).Norm());
  const auto isApartAlong = [&](const VekMathVector2D& axis) {
    const double length = axis.Norm();
    if (length == 0) return false;
    double reach = 0;
    for (const VekMathVector2D& side : sides) reach += std::fabs(side * axis);
    // The axis is not normalised, so both projections are too large by its length and the
    // tolerance must be scaled alike: for length 2, a tolerance of 0.1 counts as 0.2.
    return std::fabs(between * axis) > reach + (tol + noise) * length;
  };
  // Across every side; along the sides and the centres too, which parts boxes that are flat or mere points.
  for (const VekMathVector2D& side : sides)
    if (isApartAlong({-side[1], side[0]}) || isApartAlong(side)) return 0;
  return !isApartAlong(between);
}

void VekMathOBB2D::Transform(const VekMathTransformation2D& map) {
  center_ = map * center_;
  for (VekMathVector2D& half : half_) half = map * half;
}

void VekMathOBB2D::GetCorners(VekMathPoint2D* four) const {
  four[0] = center_ - half_[0] - half_[1];
  four[1] = center_ + half_[0] - half_[1];
  four[2] = center_ + half_[0] + half_[1];
  four[3] = center_ - half_[0] + half_[1];
}
