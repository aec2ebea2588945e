/*
 * Evaluates the reflect line equation for an eye point: the sight from the surface to the eye must
 * have the wanted angle to the normal. The surface may be moved by an offset along its normal.
 * Eval gives the value and, when a matrix is passed, its derivatives by u and v, and either output
 * may be null. GetSideSign leaves its answer to VekReflectSideSign, which gets this same system.
 */
#include "pelmora/characteristic/VekFunctionConicalReflectCurve.h"

#include <algorithm>
#include <cmath>

#include "VekGivenArray.h"
#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekReflectSideSign.h"

VekFunctionConicalReflectCurve::VekFunctionConicalReflectCurve(VekSoftwareConfiguration* configuration,
                                                               const VekMathFunctionXY* const xyz[3],
                                                               const double eye[3], double angle,
                                                               const double domain[4], const VekTolerance& tolerance,
                                                               double offset)
    : VekMathImplicitSystem(configuration, 2, tolerance),
      normal_(tolerance, configuration),
      cosine_(std::cos(angle)),
      offset_(offset) {
  domain = VekGivenArray(domain);
  std::copy_n(VekGivenArray(xyz), 3, xyz_), std::copy_n(VekGivenArray(eye), 3, eye_);
  // Gets the member array, so the copy above has to come first.
  normal_.SetEquations(xyz_);
  // The domain holds low and high of u, then low and high of v: {0, 4, 0, 2} has its center at (2,
  // 1).
  normal_.SetDomainCenter(0.5 * (domain[0] + domain[1]), 0.5 * (domain[2] + domain[3]));
}

void VekFunctionConicalReflectCurve::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double sight[3], s[2][3], n[3][3];
  for (int c = 0; c < 3; ++c) {
    double value;
    xyz_[c]->Eval(x[0], x[1], VekEvalUpToFirst, &value, &s[0][c], &s[1][c], nullptr, nullptr, nullptr);
    sight[c] = eye_[c] - value;
  }
  if (J)
    normal_.EvalNormalAndDeriv(n[0], n[1], n[2], x[0], x[1]);
  else
    normal_.EvalNormal(n[0], x[0], x[1]);
  // Moving the surface point along the normal shortens the sight by as much, which is why the
  // normal is evaluated first.
  for (int c = 0; c < 3; ++c) sight[c] -= offset_ * n[0][c];
  const auto dot = [](const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
  const double distance = std::sqrt(dot(sight, sight));
  // Multiplied by the distance instead of divided, so f stays finite at the eye. Sight (0, 0, 2),
  // normal (0, 0, 1) and cosine 0.5 give 2 - 2 * 0.5 = 1.
  if (f) *f = dot(n[0], sight) - distance * cosine_;
  if (!J) return;
  for (int k = 0; k < 2; ++k) {
    // Now the derivative of the moved point. The sight changes by its negative.
    for (int c = 0; c < 3; ++c) s[k][c] += offset_ * n[k + 1][c];
    // Product rule: the distance changes by -(s * sight) / distance, hence the plus before the
    // cosine. At distance 0 that has no value, and the coefficient is 0.
    J->SetCoef(0, k, distance > 0 ? dot(n[k + 1], sight) - dot(n[0], s[k]) + dot(s[k], sight) * cosine_ / distance : 0);
  }
}

int VekFunctionConicalReflectCurve::GetSideSign(const double* x, const double* along) {
  return VekReflectSideSign(*this, x, along);
}
