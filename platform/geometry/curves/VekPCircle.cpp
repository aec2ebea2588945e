/*
 * Gives circles in a parameter plane their conversions, with the parameter running as radius times
 * angle. CreateMathCurve maps the frame onto a plane in space and refuses when the image is no
 * circle. Create3DCurve builds on that result and so returns null in the same cases.
 * CreateTransformed maps the frame within the parameter plane instead, and passes over to an
 * ellipse when the mapped axes are no longer equal and perpendicular.
 */
#include "VekPCircle.h"

#include <cmath>

#include "VekCircle.h"
#include "VekMathCircle.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekPEllipse.h"
#include "VekSurface.h"

VekPCircle::VekPCircle(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double radius,
                       double start, double end)
    : VekPConic(holder, surface, frame, VekConicShape(VekConicShape::kCircle, radius, radius), start, end) {}

void VekPCircle::GetAngles(double& start, double& end) const {
  GetLimits().GetExtremities(start, end);
  start /= GetRadius(), end /= GetRadius();
}

VekMathCurve* VekPCircle::CreateMathCurve() const {
  VekMathPoint origin;
  VekMathVector a, b;
  if (!GetPlaneFrame(origin, a, b)) return nullptr;
  // Both parameters must count the same length, or the image is an ellipse.
  if (std::fabs(a.SquareNorm() - b.SquareNorm()) > 1e-14 * a.SquareNorm()) return nullptr;
  const VekMathVector first = frame_.first[0] * a + frame_.first[1] * b;
  const VekMathVector second = frame_.second[0] * a + frame_.second[1] * b;
  const double scale = first.Norm();
  // The size in space takes the scale, the last argument does not: it is the angle per unit of the
  // parameter, which stays. Radius 2 on directions of length 3 gives radius 6, but still 0.5
  // radians per unit.
  return new VekMathCircle(origin + (frame_.center[0] * a + frame_.center[1] * b), first, second, GetRadius() * scale,
                           1 / GetRadius());
}

VekCurve* VekPCircle::Create3DCurve(VekGeoFactory* factory) const {
  const std::unique_ptr<VekMathCurve> form(CreateMathCurve());
  const auto* circle = dynamic_cast<const VekMathCircle*>(form.get());
  if (!circle) return nullptr;
  VekMathVector first, second;
  circle->GetDirections(first, second);
  double start, end;
  GetAngles(start, end);
  return VekMakeGeometry<VekCircle>(factory, circle->GetCenter(), first, second, circle->GetRadius(), start, end);
}

VekPCurve* VekPCircle::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                         const VekMathTransformation2D& transformation,
                                         VekMathTransformation1D& paramMap) const {
  VekPConicFrame image;
  // The axes come back already multiplied by the radius, so their lengths are the new sizes, and
  // the tests below are relative to them.
  Transform(transformation, GetRadius(), GetRadius(), image);
  const double radius = std::hypot(image.first[0], image.first[1]);
  double start, end;
  GetAngles(start, end);
  const double skew = image.first[0] * image.second[0] + image.first[1] * image.second[1];
  const double other = std::hypot(image.second[0], image.second[1]);
  if (std::fabs(skew) > 1e-12 * radius * radius || std::fabs(radius - other) > 1e-12 * radius)
    return VekPEllipse::CreateFromAxes(factory, target, image, start, end, GetRadius(), paramMap);
  // Angles go on counting from the u axis: a rotation adds its angle, a reflection turns the sense.
  const double turn = std::atan2(image.first[1], image.first[0]);
  // A negative determinant of the two axes means that the transformation mirrors.
  const double sense = image.first[0] * image.second[1] - image.first[1] * image.second[0] < 0 ? -1 : 1;
  // With turn 1.5 and sense -1, angles 0 to 1 become 1.5 and 0.5. The minimum and maximum below
  // restore the increasing order that the constructor of VekPConic demands.
  const double a = turn + sense * start, b = turn + sense * end;
  VekPConicFrame frame;
  frame.center[0] = image.center[0], frame.center[1] = image.center[1];
  // Old radius 2, new radius 6 and turn 0.5 send an old parameter t to 3t + 3.
  paramMap.SetCoef(sense * radius / GetRadius(), radius * turn);
  return VekMakeGeometry<VekPCircle>(factory, target, frame, radius, std::min(a, b), std::max(a, b));
}
