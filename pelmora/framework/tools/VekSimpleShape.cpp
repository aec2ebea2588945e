/*
 * Describes planes, cylinders, cones, balls and rings by an origin, three directions and a few
 * numbers, from which signed distances follow without evaluating a surface. VekExactShape::Find
 * fills such a shape from a surface, also from a turned line or an extruded circle that makes a
 * cylinder, along with maps to the surface's parameters. Distances and growth rely on the origin
 * of a cone being its apex, which Find sees to.
 */
#include "VekSimpleShape.h"

#include <cmath>
#include <memory>

#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekFollowEdgeCurves.h"
#include "VekMathAxis.h"
#include "VekMathCircle.h"
#include "VekMathTransformation1D.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

// Keeps the first direction as near as possible to where it was, so that angles about the axis do
// not jump. `z` may have any length but 0, and must not be parallel to the first direction, or the
// division is by 0.
void VekSimpleShape::SetAxis(const VekMathVector& z) {
  const VekMathVector along = z * (1 / z.Norm()), x = directions[0] - along * (directions[0] * along);
  directions[0] = x * (1 / x.Norm()), directions[1] = along ^ directions[0], directions[2] = along;
}

double VekSimpleShape::GetDistance(const VekMathPoint& place) const {
  const VekMathVector &z = directions[2], way = place - origin;
  const double height = way * z;
  if (kind == Flat) return height;
  const double away = (way - z * height).Norm();
  if (kind == Cylinder) return away - radius;
  // For a cone the radius is not used. With a sine of 0.5 and a cosine of 0.866, a place at height
  // 10 and 5.77 from the axis gives 5 - 5 = 0. A ball is a ring whose greater radius is 0.
  return kind == Cone ? away * cosine - height * sine : std::hypot(away - majorRadius, height) - radius;
}

bool VekSimpleShape::Grow(double distance) {
  if (kind == Flat || kind == Cone) {
    // Moving the apex back by distance / sine lowers the distance of places by `distance`: at a
    // sine of 0.5, growing by 1 moves it by 2.
    origin += directions[2] * (kind == Flat ? distance : -distance / sine);
    return true;
  }
  // The radius stays changed when false is returned.
  radius += distance;
  return radius > 0 && (kind != Ring || radius < majorRadius);
}

static constexpr double kSlanting = 1e-12;  // a sine: more than rounding

static std::unique_ptr<const VekMathCurve> GetDrawing(const VekCurve* curve, unsigned type) {
  curve = VekFollowEdgeCurves(curve);
  std::unique_ptr<const VekMathCurve> drawing(curve->HasMathCurve() ? curve->CreateMathCurve() : nullptr);
  return drawing && drawing->IsATypeOf(type) ? std::move(drawing) : nullptr;
}

// A cylinder that was turned from a line. The angle is its second parameter.
static bool FindTurnedLine(const VekRevolutionSurface& turned, VekExactShape& shape) {
  const std::unique_ptr<const VekMathCurve> line = GetDrawing(turned.GetProfile(), VekMathCurve::kLine);
  if (!line) return false;
  auto& [x, y, z] = shape.directions;
  const VekMathPoint start = line->EvalPoint(0);
  const VekMathVector way = line->EvalPoint(1) - start;
  shape.kind = VekSimpleShape::Cylinder, shape.around = 1;
  z = turned.GetAxis().GetThirdDirection(), shape.origin = turned.GetAxis().GetOrigin();
  // `height` is where the line starts along the axis and `speed` what it climbs per unit of its
  // parameter. A start at 3 and a speed of 2 give the map {0.5, 3}: height 7 belongs to parameter
  // 0.5 * (7 - 3) = 2.
  const double height = (start - shape.origin) * z, speed = way * z;
  x = start - shape.origin - z * height, shape.radius = x.Norm();
  // A slanting line would make a cone, and one on the axis makes nothing. This must come before
  // the division by the radius.
  if ((way ^ z).Norm() > kSlanting * way.Norm() || !(shape.radius > 0)) return false;
  x = x * (1 / shape.radius), y = z ^ x, shape.maps[0] = {1 / speed, height};
  VekMathTransformation1D toProfile, toAngle;
  double slope, shift;
  turned.GetTransformation1D(toProfile, toAngle), toAngle.GetCoef(slope, shift);
  shape.maps[1] = {1 / slope, shift};
  return true;
}

static bool FindExtrudedCircle(const VekTabulatedCylinder& extruded, VekExactShape& shape) {
  const std::unique_ptr<const VekMathCurve> drawing = GetDrawing(extruded.GetProfile(), VekMathCurve::kCircle);
  if (!drawing) return false;
  const auto& circle = static_cast<const VekMathCircle&>(*drawing);
  auto& [x, y, z] = shape.directions;
  circle.GetDirections(x, y), extruded.GetDirection(z);
  shape.kind = VekSimpleShape::Cylinder, shape.origin = circle.GetCenter(), shape.radius = circle.GetRadius();
  shape.maps[0] = {1 / circle.GetScale(), circle.GetShift()};
  // The circle must be extruded at right angles to its plane, or the result is no round cylinder.
  // The opposite direction passes too, so the third direction may be the reverse of x ^ y.
  return ((x ^ y) ^ z).Norm() <= kSlanting;
}

static bool FindCanonical(const VekCanonicalSurface& turned, VekExactShape& shape) {
  shape.origin = turned.GetAxis().GetOrigin();
  turned.GetAxis().GetDirections(shape.directions[0], shape.directions[1], shape.directions[2]);
  for (const int d : {0, 1}) shape.maps[d] = turned.GetMap(d + 1);
  if (turned.IsATypeOf(VekSphere::kType)) {
    shape.kind = VekSimpleShape::Ball, shape.radius = static_cast<const VekSphere&>(turned).GetRadius();
  } else if (turned.IsATypeOf(VekCylinder::kType)) {
    shape.kind = VekSimpleShape::Cylinder, shape.radius = static_cast<const VekCylinder&>(turned).GetRadius();
  } else if (turned.IsATypeOf(VekCone::kType)) {
    const auto& cone = static_cast<const VekCone&>(turned);
    shape.kind = VekSimpleShape::Cone;
    cone.GetApex(shape.origin);
    // Sine and cosine change places because the shape measures the slope from the axis: an angle
    // of 60 degrees gives a sine of 0.5, so the sides lean 30 degrees from it.
    shape.sine = std::cos(cone.GetAngle()), shape.cosine = std::sin(cone.GetAngle());
    // Along the slope, the circle is radius / sine from the apex: 6 for a radius of 3 and a sine
    // of 0.5.
    shape.maps[1].b += cone.GetRadius() / shape.sine;  // it counts from the circle of that radius
  } else if (turned.IsATypeOf(VekTorus::kType)) {
    const auto& ring = static_cast<const VekTorus&>(turned);
    shape.kind = VekSimpleShape::Ring, shape.radius = ring.GetMinorRadius(), shape.majorRadius = ring.GetMajorRadius();
    // A ring that touches or crosses its own axis is refused.
    return shape.majorRadius > shape.radius;
  } else {
    return false;
  }
  return true;
}

std::optional<VekExactShape> VekExactShape::Find(const VekSurface& surface) {
  const VekSurface& basic = *surface.GetBasicSurface();
  VekExactShape shape;
  // The kind is not set here, so a new shape has to start as Flat.
  if (basic.IsATypeOf(VekPlane::kType)) {
    const auto& plane = static_cast<const VekPlane&>(basic);
    auto& [x, y, z] = shape.directions;
    plane.GetAxis(shape.origin, x, y), z = x ^ y;
    for (const int d : {0, 1}) shape.maps[d] = plane.GetMap(d + 1);
    return shape;
  }
  const bool isFound = basic.IsATypeOf(VekRevolutionSurface::kType)
                           ? FindTurnedLine(static_cast<const VekRevolutionSurface&>(basic), shape)
                       : basic.IsATypeOf(VekTabulatedCylinder::kType)
                           ? FindExtrudedCircle(static_cast<const VekTabulatedCylinder&>(basic), shape)
                           : basic.IsATypeOf(VekCanonicalSurface::kType) &&
                                 FindCanonical(static_cast<const VekCanonicalSurface&>(basic), shape);
  // The helpers may have filled part of the shape before they give up; it is dropped then.
  return isFound ? std::optional(shape) : std::nullopt;
}
