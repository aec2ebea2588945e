/*
 * Restates the image of a parabola under an affine map as a parabola again. Such a map generally
 * leaves the two frame directions oblique, so CreateTransformed finds the new vertex, builds unit
 * directions there, and shifts and scales the parameter to match. Everything else comes from
 * VekPConic.
 */
#include "VekPParabola.h"

#include <cmath>

#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekSurface.h"

VekPParabola::VekPParabola(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double focalParam,
                           double start, double end)
    : VekPConic(holder, surface, frame, VekConicShape(VekConicShape::kParabola, focalParam, 1), start, end) {}

VekPCurve* VekPParabola::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                           const VekMathTransformation2D& transformation,
                                           VekMathTransformation1D& paramMap) const {
  // Center + A t^2 + B t with oblique A and B: the vertex stands where the derivative is at right angles to A.
  VekPConicFrame image;
  Transform(transformation, 0.5 / GetFocalParam(), 1, image);
  const double* a = image.first;
  const double* b = image.second;
  // Solves (B + 2 t A) . A = 0 for t. With A = (1, 0) and B = (2, 1) the vertex is at t = -1, and
  // the tangent there is (0, 1).
  const double aa = a[0] * a[0] + a[1] * a[1], vertex = -0.5 * (a[0] * b[0] + a[1] * b[1]) / aa;
  VekPConicFrame frame;
  double tangent[2];
  for (int k = 0; k < 2; ++k) {
    frame.center[k] = image.center[k] + (a[k] * vertex + b[k]) * vertex;
    tangent[k] = b[k] + 2 * vertex * a[k];
  }
  const double speed = std::hypot(tangent[0], tangent[1]), bend = std::sqrt(aa);
  // The speed is 0 when A and B are parallel. A null A makes the vertex NaN, which the negated
  // test catches too.
  if (!(speed > 0 && bend > 0)) return nullptr;  // flattened
  for (int k = 0; k < 2; ++k) frame.first[k] = a[k] / bend, frame.second[k] = tangent[k] / speed;
  // The new parameter is s = speed (t - vertex), and the limits below take the same map. Matching
  // bend / speed^2 with 1 / (2p) gives the focal parameter: speed 2 and bend 1 give p = 2.
  paramMap.SetCoef(speed, -speed * vertex);
  return VekMakeGeometry<VekPParabola>(factory, target, frame, 0.5 * speed * speed / bend, speed * (start_ - vertex),
                                       speed * (end_ - vertex));
}
