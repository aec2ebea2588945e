/*
 * Builds ellipses in a parameter plane and carries them over to space or to another support. A
 * transformation can leave the two axis vectors oblique, so CreateTransformed passes them to
 * CreateFromAxes, which finds perpendicular axes again and shifts the angle to match. Curve
 * parameters are the angle times the unit of the shape; the constructors take plain angles, so
 * limits are divided by the unit first.
 */
#include "VekPEllipse.h"

#include <cmath>

#include "VekEllipse.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekSurface.h"

VekPEllipse::VekPEllipse(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double a, double b,
                         double start, double end)
    : VekPConic(holder, surface, frame, VekConicShape(VekConicShape::kEllipse, a, b), start, end) {}

VekCurve* VekPEllipse::Create3DCurve(VekGeoFactory* factory) const {
  VekMathPoint origin;
  VekMathVector a, b;
  if (!GetPlaneFrame(origin, a, b)) return nullptr;
  // Axes of the image: exact when both parameters count the same length.
  if (std::fabs(a.SquareNorm() - b.SquareNorm()) > 1e-14 * a.SquareNorm()) return nullptr;
  VekMathVector first = frame_.first[0] * a + frame_.first[1] * b, second = frame_.second[0] * a + frame_.second[1] * b;
  // The scale has to be taken before Normalize. It serves both radii, as a and b have passed the
  // test for equal length: with vectors of length 2, radii 3 and 1 become 6 and 2.
  const double scale = first.Norm(), low = GetLimits().GetLowParam(), high = GetLimits().GetHighParam();
  first.Normalize();
  second.Normalize();
  return VekMakeGeometry<VekEllipse>(factory, origin + (frame_.center[0] * a + frame_.center[1] * b), first, second,
                                     scale * shape_.GetA(), scale * shape_.GetB(), low / shape_.GetUnit(),
                                     high / shape_.GetUnit());
}

VekPCurve* VekPEllipse::CreateFromAxes(VekGeoFactory* factory, VekSurface* target, const VekPConicFrame& axes,
                                       double start, double end, double unit, VekMathTransformation1D& paramMap) {
  // A cos x + B sin x with oblique A and B: the longer axis stands where the length has its maximum.
  const double aa = axes.first[0] * axes.first[0] + axes.first[1] * axes.first[1];
  const double bb = axes.second[0] * axes.second[0] + axes.second[1] * axes.second[1];
  const double ab = axes.first[0] * axes.second[0] + axes.first[1] * axes.second[1];
  // This angle makes the turned vectors perpendicular, the longer one first. With A = (1, 0) and B
  // = (0, 2) it is atan2(0, -3) / 2, a quarter turn: first becomes B and second becomes -A.
  const double turn = 0.5 * std::atan2(2 * ab, aa - bb), c = std::cos(turn), s = std::sin(turn);
  VekPConicFrame frame;
  double first[2], second[2];
  for (int k = 0; k < 2; ++k) {
    frame.center[k] = axes.center[k];
    first[k] = c * axes.first[k] + s * axes.second[k];
    second[k] = c * axes.second[k] - s * axes.first[k];
  }
  const double a = std::hypot(first[0], first[1]), b = std::hypot(second[0], second[1]);
  // Stands before the divisions by a and b; on this way out paramMap is left as it was.
  if (!(a > 0 && b > 0)) return nullptr;  // flattened
  for (int k = 0; k < 2; ++k) frame.first[k] = first[k] / a, frame.second[k] = second[k] / b;
  auto* ellipse = VekMakeGeometry<VekPEllipse>(factory, target, frame, a, b, start - turn, end - turn);
  const double newUnit = ellipse->shape_.GetUnit();
  // The old parameter is unit * x, the new one newUnit * (x - turn). With units 2 and 4 and a turn
  // of 0.5, the old 6 means x = 3 and maps to 2 * 6 - 2 = 10.
  paramMap.SetCoef(newUnit / unit, -newUnit * turn);
  return ellipse;
}

VekPCurve* VekPEllipse::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                          const VekMathTransformation2D& transformation,
                                          VekMathTransformation1D& paramMap) const {
  VekPConicFrame image;
  // The vectors in image include the radii, which is why CreateFromAxes can read the new radii
  // from their lengths.
  Transform(transformation, shape_.GetA(), shape_.GetB(), image);
  const double unit = shape_.GetUnit();
  return CreateFromAxes(factory, target, image, GetLimits().GetLowParam() / unit, GetLimits().GetHighParam() / unit,
                        unit, paramMap);
}
