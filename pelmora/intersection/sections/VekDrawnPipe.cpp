/*
 * Recognizes cylinders among turned and extruded surfaces, and finds their frame, radius and the
 * maps between parameters and natural values. A turned one needs a line parallel to its axis, an
 * extruded one a circle at right angles to its way. GetShape looks through edge curves for the
 * line or circle; whatever doesn't fit ends in an empty result.
 */
#include "VekDrawnPipe.h"

#include <memory>

#include "VekCurve.h"
#include "VekFollowEdgeCurves.h"
#include "VekMathCircle.h"
#include "VekMathTransformation1D.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"

static std::unique_ptr<const VekMathCurve> GetShape(const VekCurve* curve, unsigned type) {
  curve = VekFollowEdgeCurves(curve);
  std::unique_ptr<const VekMathCurve> shape(curve->HasMathCurve() ? curve->CreateMathCurve() : nullptr);
  // The caller owns the curve; one of another type is deleted here.
  return shape && shape->IsATypeOf(type) ? std::move(shape) : nullptr;
}

std::optional<VekDrawnPipe> VekDrawnPipe::Find(const VekSurface& basic) {
  constexpr double kSlanting = 1e-12;  // a sine: more than rounding
  VekDrawnPipe pipe{{}, {}, 0, {}, {}, basic.IsATypeOf(VekRevolutionSurface::kType) != 0};
  auto& [x, y, z] = pipe.directions;
  if (pipe.isTurned) {
    const auto& turned = static_cast<const VekRevolutionSurface&>(basic);
    const std::unique_ptr<const VekMathCurve> line = GetShape(turned.GetProfile(), VekMathCurve::kLine);
    if (!line) return std::nullopt;
    const VekMathPoint start = line->EvalPoint(0);
    const VekMathVector way = line->EvalPoint(1) - start;
    z = turned.GetAxis().GetThirdDirection(), pipe.origin = turned.GetAxis().GetOrigin();
    const double height = (start - pipe.origin) * z, speed = way * z;
    x = start - pipe.origin - z * height, pipe.radius = x.Norm();
    // Must come before the divisions below: it rules out a line on the axis, with radius 0, and
    // one across it, with speed 0.
    if ((way ^ z).Norm() > kSlanting * way.Norm() || !(pipe.radius > 0)) return std::nullopt;
    // A line that rises from height 5 to 7 between the parameters 0 and 1 gives {0.5, 5}, so
    // height 9 belongs to parameter 2.
    x = x * (1 / pipe.radius), y = z ^ x, pipe.height = {1 / speed, height};
    VekMathTransformation1D toProfile, toAngle;
    double slope, shift;
    turned.GetTransformation1D(toProfile, toAngle), toAngle.GetCoef(slope, shift);
    // The surface gives the angle from its parameter; the map leads back, hence the reciprocal.
    pipe.angle = {1 / slope, shift};
    return pipe;
  }
  if (!basic.IsATypeOf(VekTabulatedCylinder::kType)) return std::nullopt;
  const auto& extruded = static_cast<const VekTabulatedCylinder&>(basic);
  const std::unique_ptr<const VekMathCurve> shape = GetShape(extruded.GetProfile(), VekMathCurve::kCircle);
  if (!shape) return std::nullopt;
  const auto& circle = static_cast<const VekMathCircle&>(*shape);
  circle.GetDirections(x, y), extruded.GetDirection(z);
  pipe.origin = circle.GetCenter(), pipe.radius = circle.GetRadius();
  pipe.angle = {1 / circle.GetScale(), circle.GetShift()};
  // The extrusion may run either way along the circle's normal, so this frame can be left-handed,
  // unlike that of a turned line.
  return ((x ^ y) ^ z).Norm() <= kSlanting ? std::optional(pipe) : std::nullopt;
}
