#include "G1DeformationErrorFunc.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"

static VekMathQuinticX MakeQuintic(const VekBlendArc& arc, int i, int column) {
  return VekMathQuinticX(arc.points[i][column], arc.d1[i][column], arc.d2[i][column], arc.points[i + 1][column],
                         arc.d1[i + 1][column], arc.d2[i + 1][column], arc.GetParam(i + 1) - arc.GetParam(i));
}

G1DeformationErrorFunc::G1DeformationErrorFunc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                                               const VekBlendSide* sides, int support, int column, int valuePower,
                                               const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, valuePower), support_(sides[support]), start_(arc.GetParam(interval)) {
  for (int k = 0; k < 2; ++k) uv_[k] = MakeQuintic(arc, interval, layout.contacts[support].param + k);
  for (int k = 0; k < 3; ++k) point_[k] = MakeQuintic(arc, interval, column + k);
}

void G1DeformationErrorFunc::Measure(double t, double& value, double* derivative) const {
  double uv[2], duv[2], p[3], dp[3];
  for (int k = 0; k < 2; ++k) uv_[k].Eval(t - start_, VekEvalUpToFirst, &uv[k], &duv[k], nullptr);
  for (int k = 0; k < 3; ++k) point_[k].Eval(t - start_, VekEvalUpToFirst, &p[k], &dp[k], nullptr);
  VekBlendMotion way, normal;
  support_.EvalAlong(uv, duv, way, normal);
  way.value -= VekMathVector(p), way.first -= VekMathVector(dp);
  Measure(way, normal, value, derivative);
}

double G1DeformationErrorFunc::Eval(const double& t) const {
  double value;
  Measure(t, value, nullptr);
  return value;
}

double G1DeformationErrorFunc::EvalFirstDeriv(const double& t) const {
  double value, derivative;
  Measure(t, value, &derivative);
  return derivative;
}

G1DeformationErrorAngleFunc::G1DeformationErrorAngleFunc(const VekBlendArc& arc, int interval,
                                                         const VekBlendLayout& layout, const VekBlendSide* sides,
                                                         int support, const VekTolerance& tolerance)
    : G1DeformationErrorFunc(arc, interval, layout, sides, support, layout.centre, 0, tolerance) {}

void G1DeformationErrorAngleFunc::Measure(const VekBlendMotion& way, const VekBlendMotion& normal, double& value,
                                          double* derivative) const {
  const double length = way.value.Norm();
  const VekMathVector arm = way.value / length;
  value = arm * normal.value;
  const double sense = value < 0 ? -1 : 1;
  if (derivative)
    *derivative = sense * ((way.first - arm * (arm * way.first)) * normal.value / length + arm * normal.first);
  value *= sense;
}

G1DeformationErrorGapFunc::G1DeformationErrorGapFunc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                                                     const VekBlendSide* sides, int support,
                                                     const VekTolerance& tolerance)
    : G1DeformationErrorFunc(arc, interval, layout, sides, support, layout.contacts[support].point, 2, tolerance) {}

void G1DeformationErrorGapFunc::Measure(const VekBlendMotion& way, const VekBlendMotion&, double& value,
                                        double* derivative) const {
  value = way.value.SquareNorm();
  if (derivative) *derivative = 2 * (way.value * way.first);
}

G1DeformationErrorRadiusFunc::G1DeformationErrorRadiusFunc(const VekBlendArc& arc, int interval,
                                                           const VekBlendLayout& layout, const VekBlendSide* sides,
                                                           int support, double radius, const VekTolerance& tolerance,
                                                           const VekMathFunctionX* law)
    : G1DeformationErrorFunc(arc, interval, layout, sides, support, layout.centre, 1, tolerance),
      radius_(radius),
      law_(law) {
  if (law_) spine_ = MakeQuintic(arc, interval, layout.spine);
}

double G1DeformationErrorRadiusFunc::Eval(const double& t) const {
  return G1DeformationErrorFunc::Eval(t) - (law_ ? law_->Eval(spine_.Eval(t - start_)) : radius_);
}

double G1DeformationErrorRadiusFunc::EvalFirstDeriv(const double& t) const {
  const double own = G1DeformationErrorFunc::EvalFirstDeriv(t);
  return law_ ? own - law_->EvalFirstDeriv(spine_.Eval(t - start_)) * spine_.EvalFirstDeriv(t - start_) : own;
}

void G1DeformationErrorRadiusFunc::Measure(const VekBlendMotion& way, const VekBlendMotion&, double& value,
                                           double* derivative) const {
  value = way.value.Norm();
  if (derivative) *derivative = way.value * way.first / value;
}
