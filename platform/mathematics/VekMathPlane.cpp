/*
 * Builds the frames of planes and meets planes with each other, with lines and with points. Set is
 * where two given directions are made perpendicular, and the constructor from three points reaches
 * it through the one from two directions. The rest counts on a normal of unit length, so that a
 * product with it is a height. Both intersections write their outputs only when they return 1.
 */
#include "VekMathPlane.h"

#include "VekMathAxis.h"
#include "VekMathComparison.h"
#include "VekMathLine.h"
#include "VekUnitNoise.h"

namespace {

double Magnitude(const VekMathPoint& p) { return VekMathVector(p[0], p[1], p[2]).Norm(); }

}  // namespace

VekMathPlane::VekMathPlane(const VekMathPoint& origin, const VekMathVector& normal) : origin_(origin), normal_(normal) {
  normal_.Normalize();
  VekMathFrameOf(normal_, first_, second_);
}

VekMathPlane::VekMathPlane(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second) {
  if (Set(origin, first, second) == 0) return;
  // Set failed and changed nothing, so the members are filled here. The product with 0 is null for
  // finite directions, but carries a NaN or an infinity into the origin as NaN.
  origin_ = origin + (first + second) * 0;  // no number stays none
  first_ = first.Norm() > 0 ? first : second;
  first_.Normalize();
  VekMathFrameOf(first_, second_, normal_);
}

VekMathPlane::VekMathPlane(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c)
    : VekMathPlane(a, b - a, c - a) {}

int VekMathPlane::Set(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second) {
  // Written as a negation so that NaN lengths are refused, too.
  if (!(first.Norm() > 0 && second.Norm() > 0)) return 1;
  VekMathVector u = first, v = second;
  u.Normalize(), v.Normalize();
  if (!(std::fabs(u * v) <= kVekUnitNoise)) {  // else they are a frame already, and stay one to the last bit
    v -= u * (u * v);
    if (!(v.Norm() > VekMathVector::kParallelSine)) return 1;
    v.Normalize();
    v -= u * (u * v);  // once more: the first time left the rounding error of a long vector in a short one
    v.Normalize();
  }
  // Nothing is assigned before the last test has passed, so a failure leaves the old plane whole.
  origin_ = origin;
  first_ = u;
  second_ = v;
  normal_ = u ^ v;
  return 0;
}

int VekMathPlane::Intersect(const VekMathPlane& other, VekMathLine& line) const {
  const VekMathVector direction = normal_ ^ other.normal_, between = other.origin_ - origin_;
  const double sine = direction.Norm();
  if (sine <= VekMathVector::kParallelSine) {
    // The larger of the gaps along both normals, so that swapping the planes does not change the
    // answer.
    const double gap = std::fmax(std::fabs(between * normal_), std::fabs(between * other.normal_));
    return gap <= VekSamePlaceGap(Magnitude(origin_) + Magnitude(other.origin_)) ? 2 : 0;
  }
  const VekMathVector unit = direction / sine, across = unit ^ normal_;
  // `across` lies in this plane at a right angle to the line, and the step along it ends on the
  // other plane. For z = 0 and the plane x = 3 with normal (1, 0, 0), `unit` is (0, 1, 0),
  // `across` is (1, 0, 0), the step is 3 and the origin (3, 0, 0).
  line.Set(origin_ + across * ((between * other.normal_) / (across * other.normal_)), unit);
  return 1;
}

int Intersect(const VekMathPlane& one, const VekMathPlane& other, VekMathLine& line) {
  return one.Intersect(other, line);
}

int Intersect(const VekMathPlane& plane, const VekMathLine& line, double tolerance, double& u, double& v, double& t) {
  const VekMathPoint start = line.GetOrigin(), origin = plane.GetOrigin();
  const VekMathVector normal = plane.GetNormal(), direction = line.GetDirection();
  const double height = (start - origin) * normal, sine = normal * direction;
  // The test for 0 protects the division below even from a negative tolerance.
  if (std::fabs(sine) <= tolerance || sine == 0)
    return std::fabs(height) <= VekSamePlaceGap(Magnitude(start) + Magnitude(origin)) ? 2 : 0;
  const double length = -height / sine;
  // `t` is in units of the line's scale, while the point for `u` and `v` needs the unscaled
  // length.
  t = length / line.GetScale();
  plane.Project(start + direction * length, u, v);
  return 1;
}

VekMathPoint Projection(const VekMathPoint& p, const VekMathPlane& plane) {
  const VekMathVector normal = plane.GetNormal();
  return p - normal * ((p - plane.GetOrigin()) * normal);
}
