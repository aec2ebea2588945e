/*
 * Evaluates how much the cosine between a surface normal and a direction differs from a wanted
 * one, along a curve in the surface's parameters. The curve functions turn w into (u, v), and
 * normal_ turns that into the normal. The slope follows by the chain rule from the normal's
 * derivatives and the slopes of u and v.
 */
#include "VekEquationReflectCurveInitX.h"

#include <cmath>

VekEquationReflectCurveInitX::VekEquationReflectCurveInitX(VekSoftwareConfiguration* configuration,
                                                           const VekMathFunctionXY* const xyz[3],
                                                           const VekMathFunctionX* u, const VekMathFunctionX* v,
                                                           const VekMathVector& direction, double angle,
                                                           const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 0),
      uv_{u, v},
      normal_(xyz[0], xyz[1], xyz[2], tolerance, configuration),
      direction_(direction),
      cosine_(std::cos(angle)) {}

double VekEquationReflectCurveInitX::Eval(const double& w) const {
  VekMathVector normal;
  normal_.EvalNormal(normal, uv_[0]->Eval(w), uv_[1]->Eval(w));
  return normal * direction_ - cosine_;
}

double VekEquationReflectCurveInitX::EvalFirstDeriv(const double& w) const {
  double slope;
  // Asks for the slope alone, so the null f and d2f are not written to.
  Eval(w, VekEvalFirst, nullptr, &slope, nullptr);
  return slope;
}

void VekEquationReflectCurveInitX::Eval(const double& w, int options, double* f, double* df, double* d2f) const {
  // With a slope wanted, the normal comes along with its derivatives, and the value is taken from
  // it instead of evaluating the normal twice.
  if (options & VekEvalFirst) {
    double x[2], slopes[2];
    for (int k = 0; k < 2; ++k) uv_[k]->Eval(w, VekEvalUpToFirst, &x[k], &slopes[k], nullptr);
    VekMathVector normal, alongU, alongV;
    normal_.EvalNormalAndDeriv(normal, alongU, alongV, x[0], x[1]);
    // At an angle of pi/3 the cosine is 0.5: a product of 0.8 gives 0.3, and 0 means the angle is
    // met.
    if (options & VekEvalValue) *f = normal * direction_ - cosine_;
    *df = alongU * direction_ * slopes[0] + alongV * direction_ * slopes[1];
  } else if (options & VekEvalValue) {
    *f = Eval(w);
  }
  // The second derivative is left to the base class, as this class has no formula for it.
  if (options & VekEvalSecond) *d2f = EvalSecondDeriv(w);
}
