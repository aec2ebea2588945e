/*
 * Evaluates the reflect line equation for parallel light: the normal times the direction, less the
 * cosine of the wanted angle. A call without a matrix evaluates the bare normal, one with a matrix
 * also its derivatives by u and v. EvalJacobian and GetSideSign build on the same system.
 */
#include "pelmora/characteristic/VekFunctionReflectCurve.h"

#include <algorithm>
#include <cmath>

#include "VekGivenArray.h"
#include "VekMathNxNFullMatrix.h"
#include "VekReflectSideSign.h"

VekFunctionReflectCurve::VekFunctionReflectCurve(VekSoftwareConfiguration* configuration,
                                                 const VekMathFunctionXY* const xyz[3], const double direction[3],
                                                 double angle, const double domain[4], const VekTolerance& tolerance,
                                                 const VekMathAttrList* attributes)
    : VekMathImplicitSystem(configuration, 2, tolerance, attributes),
      normal_(tolerance, configuration),
      cosine_(std::cos(angle)) {
  domain = VekGivenArray(domain);
  // Copied without scaling: the product with the normal is a cosine only if the caller gives a
  // unit vector.
  std::copy_n(VekGivenArray(direction), 3, direction_);
  normal_.SetEquations(VekGivenArray(xyz));
  normal_.SetDomainCenter(0.5 * (domain[0] + domain[1]), 0.5 * (domain[2] + domain[3]));
}

void VekFunctionReflectCurve::Eval(const double* x, double* f) {
  double n[3];
  normal_.EvalNormal(n, x[0], x[1]);
  *f = n[0] * direction_[0] + n[1] * direction_[1] + n[2] * direction_[2] - cosine_;
}

void VekFunctionReflectCurve::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  // Saves the derivatives of the normal. On this path f must not be null.
  if (!J) return Eval(x, f);
  double n[3][3];
  normal_.EvalNormalAndDeriv(n[0], n[1], n[2], x[0], x[1]);
  double along[3] = {};
  // n[0] is the normal, n[1] and n[2] are its derivatives, so along[0] becomes the cosine and the
  // other two its slopes.
  for (int i = 0; i < 3; ++i)
    for (int c = 0; c < 3; ++c) along[i] += n[i][c] * direction_[c];
  // Normal (0, 0.6, 0.8), direction (0, 0, 1) and cosine 0.5 give 0.3.
  if (f) *f = along[0] - cosine_;
  // The wanted cosine is constant and drops out of the derivatives.
  J->SetCoef(0, 0, along[1]);
  J->SetCoef(0, 1, along[2]);
}

void VekFunctionReflectCurve::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) { Eval(x, nullptr, J); }

int VekFunctionReflectCurve::GetSideSign(const double* x, const double* along) {
  return VekReflectSideSign(*this, x, along);
}
