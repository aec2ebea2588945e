/*
 * Intersects a parametric surface with a plane as one equation in (u, v), the distance of the
 * surface point from the plane. Value and gradient come from the composed function, while second
 * derivatives, singular points and step lengths are worked out from the three coordinate functions
 * and the plane's normal, so both descriptions must belong to the same plane. Optional limits in
 * the plane's own parameters end the march where the curve leaves them.
 */
#include "pelmora/intersection/VekFunctionIntersectionSurImpSur.h"

#include <algorithm>
#include <cmath>

#include "VekGivenArray.h"
#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoTools.h"

namespace {}

// Limits apply only if they are asked for and both the plane and its four bounds are given. The
// functions and the plane are kept as pointers and must stay alive as long as this object.
VekFunctionIntersectionSurImpSur::VekFunctionIntersectionSurImpSur(VekSoftwareConfiguration* configuration,
                                                                   const VekMathFunctionXY* composed,
                                                                   const VekMathFunctionXY* const xyz[3], double step,
                                                                   const double normal[3], int limited,
                                                                   const double planeLimits[4], VekPlane* plane,
                                                                   const VekTolerance& tolerance)
    : VekMathImplicitSystem(configuration, 2, tolerance),
      composed_(composed),
      deflection_(step),
      isLimited_(limited != 0 && plane && planeLimits),
      plane_(plane) {
  epsSol_ = tolerance.Resolution();  // the equation is a distance in space
  std::copy_n(VekGivenArray(xyz), 3, equations_);
  std::copy_n(VekGivenArray(normal), 3, normal_);
  if (planeLimits) std::copy_n(planeLimits, 4, planeLimits_);
}

void VekFunctionIntersectionSurImpSur::Eval(const double* x, double* f) { f[0] = composed_->Eval(x[0], x[1]); }

void VekFunctionIntersectionSurImpSur::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double du, dv;
  composed_->Eval(x[0], x[1], VekEvalUpToFirst, f, &du, &dv, nullptr, nullptr, nullptr);
  if (J) J->SetCoef(0, 0, du), J->SetCoef(0, 1, dv);
}

void VekFunctionIntersectionSurImpSur::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  double f;
  Eval(x, &f, J);
}

void VekFunctionIntersectionSurImpSur::EvalHessian(const double* x, double* H) {
  // The distance to a plane is linear in the coordinates, so its second derivatives are those of
  // the surface projected on the normal. The matrix is symmetric and stored by rows.
  std::fill_n(H, 4, 0.);
  for (int i = 0; i < 3; ++i) {
    double uu, uv, vv;
    equations_[i]->Eval(x[0], x[1], VekEvalSecond, nullptr, nullptr, nullptr, &uu, &uv, &vv);
    H[0] += normal_[i] * uu, H[1] += normal_[i] * uv, H[3] += normal_[i] * vv;
  }
  H[2] = H[1];
}

bool VekFunctionIntersectionSurImpSur::IsNull(const double*, const double* f, double& norm,
                                              const VekMathNxNFullMatrix*) {
  norm = f[0] * f[0];
  if (norm <= tolerance_->SquareMinLength()) {
    norm = 0;
    return true;
  }
  return norm <= epsSol_ * epsSol_;
}

void VekFunctionIntersectionSurImpSur::EvalConstraint(const double* x, double& g) {
  g = 1;
  if (!isLimited_) return;
  const VekMathPoint point(equations_[0]->Eval(x[0], x[1]), equations_[1]->Eval(x[0], x[1]),
                           equations_[2]->Eval(x[0], x[1]));
  VekSurParam on;
  VekSurLimits whole;
  plane_->GetMaxLimits(whole);
  plane_->InvertPoint(point, whole, on);
  double ab[2] = {on.GetParamU(), on.GetParamV()};
  int side = 0;
  // The bounds are ordered low and high of the first parameter, then of the second. With 0, 10, 0,
  // 5 and the place (9, 2) the distances inward are 9, 1, 2 and 3, so g is 1 at side 1. Outside, g
  // is negative.
  for (int k = 0; k < 4; ++k) {
    const double inside = (k % 2 ? -1 : 1) * (ab[k / 2] - planeLimits_[k]);
    if (k == 0 || inside < g) g = inside, side = k;
  }
  // Continues only when the place is on a limit, up to rounding.
  if (std::fabs(g) >= tolerance_->Resolution()) return;
  // Puts the place exactly on the nearest bound and measures in space how far that moves it. A
  // tiny move counts as rounding and gives a g of exactly 0.
  ab[side / 2] = planeLimits_[side];
  constexpr double kSame = 1e-3;  // resolutions
  if (plane_->EvalPoint(plane_->CreateParam(ab[0], ab[1])).DistanceTo(point) < kSame * tolerance_->Resolution()) g = 0;
}

int VekFunctionIntersectionSurImpSur::IsSingularPoint(const double* x) {
  VekMathVector u, v;
  for (int i = 0; i < 3; ++i)
    equations_[i]->Eval(x[0], x[1], VekEvalFirst, nullptr, &u[i], &v[i], nullptr, nullptr, nullptr);
  const VekMathVector N = u ^ v, n(normal_[0], normal_[1], normal_[2]);
  constexpr double kLostNormal = 1e-10, kSingularSine = 1e-3;
  const double square = N.SquareNorm(), scale = std::max(u.SquareNorm(), v.SquareNorm());
  // Singular where the surface has lost its normal or is nearly tangent to the plane. The second
  // test takes normal_ to be of unit length; N need not be.
  return square <= kLostNormal * kLostNormal * scale * scale ||
         (n ^ N).SquareNorm() <= kSingularSine * kSingularSine * square;
}

double VekFunctionIntersectionSurImpSur::EvalStep(double minStep, double maxStep, const double* x, const double* t) {
  VekMathVector u, v, along;
  for (int i = 0; i < 3; ++i) {
    double uu, uv, vv;
    equations_[i]->Eval(x[0], x[1], VekEvalFirst | VekEvalSecond, nullptr, &u[i], &v[i], &uu, &uv, &vv);
    along[i] = uu * t[0] * t[0] + 2 * uv * t[0] * t[1] + vv * t[1] * t[1];
  }
  const VekMathVector N = u ^ v, n(normal_[0], normal_[1], normal_[2]);
  // No normal means no known curvature, so the step is the shortest one; a curve that does not
  // bend gets the longest.
  if (!(N.SquareNorm() > 0)) return minStep;
  const double bend = std::fabs(N * along), speed = (u * t[0] + v * t[1]).SquareNorm(), sine = (n ^ N).Norm();
  if (!(sine * speed > 0) || !(bend > 0)) return maxStep;
  // The chord of a circle of this radius that is `deflection` high.
  const double radius = sine * speed / bend;
  // Radius 1 and deflection 0.01 give a chord of about 0.284. Dividing by the root of `speed`
  // turns it into a parameter step, so a squared speed of 4 halves it. minStep must not exceed
  // maxStep.
  return std::clamp(2 * deflection_ * std::sqrt(2 * (std::sqrt(std::pow(radius / deflection_, 2) + 1) + 1) / speed),
                    minStep, maxStep);
}
