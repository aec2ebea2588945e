#include "VekMayTouch.h"

#include <algorithm>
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
  constexpr double kParallel = 0.1;  // a sine
  const VekMathVector across = a.directions[2] ^ b.directions[2];
  if (a.kind != Cylinder || b.kind != Cylinder || across.Norm() < kParallel) return {};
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

}  // namespace

bool VekMayTouch(const VekSimpleShape& a, const VekSimpleShape& b) {
  using enum VekSimpleShape::Kind;
  if (a.kind > b.kind) return VekMayTouch(b, a);
  if (b.kind == Flat || b.kind == Cone) return true;
  const std::vector<double> ways = a.kind == Flat ? FindHeights(a, b) : FindWays(a, b);
  return ways.empty() || std::ranges::any_of(ways, [&](double way) {
           constexpr double kNarrow = 0.02;
           const double r = a.radius, s = b.radius,  // the cosine of the angle between the normals, were they to meet
               cosine = a.kind == Flat ? way / s : (r * r + s * s - way * way) / (2 * r * s);
           return std::fabs(std::fabs(cosine) - 1) < kNarrow;
         });
}
