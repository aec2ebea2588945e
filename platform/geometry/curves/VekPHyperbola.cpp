/*
 * Builds a hyperbola branch in a parameter plane and carries it over to another support. The
 * transformed axis vectors may be oblique, so CreateTransformed moves the origin of the hyperbolic
 * angle to the vertex, where they become perpendicular, and reports the shift through paramMap.
 */
#include "VekPHyperbola.h"

#include <cmath>

#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekSurface.h"

VekPHyperbola::VekPHyperbola(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double a,
                             double b, double start, double end)
    : VekPConic(holder, surface, frame, VekConicShape(VekConicShape::kHyperbola, a, b), start, end) {}

VekPCurve* VekPHyperbola::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                            const VekMathTransformation2D& transformation,
                                            VekMathTransformation1D& paramMap) const {
  VekPConicFrame image;
  Transform(transformation, shape_.GetA(), shape_.GetB(), image);
  // A cosh x + B sinh x with oblique A and B: the vertex stands where point and derivative are at right angles.
  double aa = 0, bb = 0, ab = 0;
  for (int k = 0; k < 2; ++k)
    aa += image.first[k] * image.first[k], bb += image.second[k] * image.second[k],
        ab += image.first[k] * image.second[k];
  // With A = (1, 0) and B = (1, 1) the quotient is 2/3 and the shift about -0.402; the new
  // vectors, near (0.669, -0.413) and (0.669, 1.082), have the product 0.
  const double shift = -0.5 * std::atanh(2 * ab / (aa + bb)), c = std::cosh(shift), s = std::sinh(shift);
  VekPConicFrame frame;
  double first[2], second[2];
  for (int k = 0; k < 2; ++k) {
    frame.center[k] = image.center[k];
    first[k] = c * image.first[k] + s * image.second[k];
    second[k] = s * image.first[k] + c * image.second[k];
  }
  const double a = std::hypot(first[0], first[1]), b = std::hypot(second[0], second[1]);
  // Catches NaN as well, which arises when A equals B and the shift is infinite.
  if (!(a > 0 && b > 0)) return nullptr;  // flattened
  for (int k = 0; k < 2; ++k) frame.first[k] = first[k] / a, frame.second[k] = second[k] / b;
  auto* curve = VekMakeGeometry<VekPHyperbola>(factory, target, frame, a, b, start_ - shift, end_ - shift);
  const double unit = curve->shape_.GetUnit();
  // The old parameter divided by its unit is x; the new one is unit * (x - shift).
  paramMap.SetCoef(unit / shape_.GetUnit(), -unit * shift);
  return curve;
}
