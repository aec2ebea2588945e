#include "VekMayTouch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VekSimpleShape.h"

namespace {

// A ball, a pipe and a ring lie around a spine: a point, a line or a circle. Where two of them touch, both normals lead
// along the shortest way between the spines, or the longest one.
std::vector<double> FindWays(const VekSimpleShape& a, const VekSimpleShape& b) {
  using enum VekSimpleShape::Kind;
  const VekMathVector way = b.origin - a.origin;
  const auto getHeight = [&](const VekSimpleShape& shape) { return way * shape.directions[2]; };
  if (a.kind == Ball && b.kind == Ball) return {way.Norm()};
  if (a.kind == Ball) {
    const double height = getHeight(b), away = (way - b.directions[2] * height).Norm();
    if (b.kind == Cylinder) return {away};
    return {std::hypot(away - b.majorRadius, height), std::hypot(away + b.majorRadius, height)};
  }
  if (a.kind != Cylinder) return {};
  constexpr double kParallel = 0.1, kAskew = 0.01;  // sines
  const VekMathVector across = a.directions[2] ^ b.directions[2];
  if (b.kind == Ring) {
    if (across.Norm() > kAskew) return {};
    const double away = (way - b.directions[2] * getHeight(b)).Norm();
    return {away - b.majorRadius, away + b.majorRadius};
  }
  if (across.Norm() < kParallel) return {};
  return {std::fabs(way * across) / across.Norm()};
}

// How high the spine of a shape leads above a plane where it runs along that.
std::vector<double> FindHeights(const VekSimpleShape& plane, const VekSimpleShape& shape) {
  const VekMathVector& normal = plane.directions[2];
  const double height = (shape.origin - plane.origin) * normal, along = normal * shape.directions[2];
  if (shape.kind == VekSimpleShape::Cylinder) {
    constexpr double kRuns = 1e-6, kClear = 0.2;  // sines: askew by less, or by more than that, it is no contact
    return std::fabs(along) < kRuns    ? std::vector{height}
           : std::fabs(along) > kClear ? std::vector{0.}
                                       : std::vector<double>();
  }
  const double swing = shape.majorRadius * std::sqrt(std::max(0., 1 - along * along));
  return {height - swing, height + swing};
}

constexpr double kNarrow = 0.02;  // by how much the cosine of the angle between normals misses 1 or -1

bool IsNarrow(double cosine) { return std::fabs(std::fabs(cosine) - 1) < kNarrow; }

// A cone has one normal along each ruling. It touches a ball along the rulings nearest to its centre and opposite them,
// and a pipe along those whose tangent plane is parallel to it.
bool MayTouchCone(const VekSimpleShape& other, const VekSimpleShape& cone) {
  const VekMathVector &z = cone.directions[2], &axis = other.directions[2], way = other.origin - cone.origin;
  if (other.kind == VekSimpleShape::Ball) {
    const double height = way * z, away = (way - z * height).Norm();
    return IsNarrow((away * cone.cosine - height * cone.sine) / other.radius) ||
           IsNarrow((away * cone.cosine + height * cone.sine) / other.radius);
  }
  const double along = std::fabs(axis * z);
  VekMathVector x = axis - z * (axis * z);
  const double across = x.Norm();
  if (other.kind == VekSimpleShape::Flat) return IsNarrow(cone.cosine * across + cone.sine * along);
  if (other.kind != VekSimpleShape::Cylinder) return true;
  constexpr double kAlongRuling = 0.2;  // a sine: any normal of the pipe is askew to all of the cone by more
  const double steeper = cone.sine * along - cone.cosine * across;
  if (std::fabs(steeper) <= kAlongRuling) return true;
  if (steeper > 0) return false;
  x = x * (1 / across);
  const double cosine = cone.sine * (axis * z) / (cone.cosine * across), sine = std::sqrt(1 - cosine * cosine);
  return std::ranges::any_of(std::array{sine, -sine}, [&](double side) {
    const VekMathVector normal = (x * cosine + (z ^ x) * side) * cone.cosine - z * cone.sine;
    return IsNarrow(normal * way / other.radius);
  });
}

}  // namespace

bool VekMayTouch(const VekSimpleShape& a, const VekSimpleShape& b) {
  using enum VekSimpleShape::Kind;
  if (a.kind > b.kind) return VekMayTouch(b, a);
  if (b.kind == Flat) return true;
  if (b.kind == Cone) return MayTouchCone(a, b);
  const std::vector<double> ways = a.kind == Flat ? FindHeights(a, b) : FindWays(a, b);
  return ways.empty() || std::ranges::any_of(ways, [&](double way) {
           const double r = a.radius, s = b.radius,  // the cosine of the angle between the normals, were they to meet
               cosine = a.kind == Flat ? way / s : (r * r + s * s - way * way) / (2 * r * s);
           return IsNarrow(cosine);
         });
}
