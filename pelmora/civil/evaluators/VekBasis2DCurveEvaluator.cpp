/*
 * Gives planar curves their shared behaviour: the domain, derivatives by differences, curvature,
 * circles that touch the curve, comparison and printing. A derived class supplies Eval and may
 * override the derivative functions ending in Int with closed forms; EvalTangent, EvalCurvatureInt
 * and what builds on them then use these. Results come back through references, with S_OK for
 * success. The tolerance is kept as a pointer, so it must outlive the evaluator.
 */
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

#include <cmath>
#include <cstring>

#include "VekCivilComparison.h"
#include "VekCivilCurveType.h"
#include "VekMathConstants.h"
#include "VekMathDirection2D.h"
#include "VekMathInterval.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"

using Str = VekGeoOpDebug;

// The tolerance in data must not be null, as it is dereferenced here. The recorded domain is
// forced in, so it is taken without a check against the present bounds.
VekBasis2DCurveEvaluator::VekBasis2DCurveEvaluator(const Data& data)
    : VekBasis2DCurveEvaluator(data.configuration, *data.tolerance) {
  if (data.hasDomain) SetDomain(data.start, data.end, true);
}

// Starting from the widest range lets the first unforced SetDomain accept finite bounds; later
// unforced calls can then only narrow them.
VekBasis2DCurveEvaluator::VekBasis2DCurveEvaluator(VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance)
    : configuration_(configuration), tolerance_(&tolerance), start_(-VekdoubleMax), end_(VekdoubleMax) {}

// Takes over the domain of other, but not its tolerance or configuration. Without other both
// bounds are 0, so a wider domain has to be forced.
VekBasis2DCurveEvaluator::VekBasis2DCurveEvaluator(VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance, const VekBasis2DCurveEvaluator* other)
    : configuration_(configuration),
      tolerance_(&tolerance),
      hasDomain_(other != nullptr),
      start_(other ? other->start_ : 0),
      end_(other ? other->end_ : 0) {}

int VekBasis2DCurveEvaluator::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekBasis2DCurveEvaluator") == 0) || Vek2DCurveEvaluator::IsAKindOf(name);
}

long VekBasis2DCurveEvaluator::GetDomain(double& start, double& end) const {
  if (!hasDomain_) return 1;
  start = start_, end = end_;
  return S_OK;
}

long VekBasis2DCurveEvaluator::SetDomain(double start, double end, bool force) {
  // Written as a negated condition so that a NaN bound is refused as well. With a domain of 0 to
  // 100, 20 to 80 is accepted, while -5 to 80 returns 1 and leaves 0 to 100 in place.
  if (!force && !(start >= start_ && end <= end_)) return 1;
  start_ = start, end_ = end;
  hasDomain_ = true;
  return S_OK;
}

long VekBasis2DCurveEvaluator::EvalPoint(double t, VekMathPoint2D& point) const {
  double xy[2] = {0, 0};
  const long status = Eval(t, xy);
  // On failure the caller's point keeps its former value.
  if (status == S_OK) point.SetCoord(xy);
  return status;
}

long VekBasis2DCurveEvaluator::EvalTangent(double t, VekMathVector2D& tangent) const {
  double xy[2] = {0, 0};
  const long status = EvalFirstDerivInt(t, xy);
  if (status == S_OK) tangent.SetCoord(xy);
  return status;
}

long VekBasis2DCurveEvaluator::EvalThirdDeriv(double t, VekMathVector2D& derivative) const {
  double xy[2] = {0, 0};
  const long status = EvalThirdDerivInt(t, xy);
  derivative.SetCoord(xy);
  return status;
}

long VekBasis2DCurveEvaluator::EvalCurvature(double t, double& curvature) const {
  VekMathVector2D vector;
  const long status = EvalCurvatureInt(t, vector);
  // The 1 on failure is no measured curvature, so the status has to be looked at first.
  curvature = status == S_OK ? vector.Norm() : 1;
  return status;
}

namespace {

using Evaluation = long (VekBasis2DCurveEvaluator::*)(double, double*) const;
using PointEvaluation = long (Vek2DCurveEvaluator::*)(double, double*) const;

// (f(t + h) - f(t - h)) / 2h
template <class F>
long Slope(const VekBasis2DCurveEvaluator& curve, F f, double t, double h, double xy[2]) {
  // For f = t^2 at t = 3 with h = 0.1 this gives (9.61 - 8.41) / 0.2 = 6. At the ends of the
  // domain one sample lies outside it, so the function has to answer a little beyond its bounds;
  // otherwise its status is passed on and xy stays unwritten.
  double before[2], after[2];
  if (const long status = (curve.*f)(t - h, before); status != S_OK) return status;
  if (const long status = (curve.*f)(t + h, after); status != S_OK) return status;
  for (int i = 0; i < 2; ++i) xy[i] = (after[i] - before[i]) / (2 * h);
  return S_OK;
}

// (f(t + h) + f(t - h) - 2 f(t)) / h^2
template <class F>
long Bend(const VekBasis2DCurveEvaluator& curve, F f, double t, double h, double xy[2]) {
  // For f = t^2 at t = 3 with h = 0.1 this gives (9.61 + 8.41 - 18) / 0.01 = 2. The numerator is a
  // small difference of large numbers, and dividing by h * h magnifies its rounding, so h must not
  // be made too small.
  double before[2], here[2], after[2];
  if (const long status = (curve.*f)(t - h, before); status != S_OK) return status;
  if (const long status = (curve.*f)(t, here); status != S_OK) return status;
  if (const long status = (curve.*f)(t + h, after); status != S_OK) return status;
  for (int i = 0; i < 2; ++i) xy[i] = (after[i] + before[i] - 2 * here[i]) / (h * h);
  return S_OK;
}

constexpr PointEvaluation kPoint = &Vek2DCurveEvaluator::Eval;
// The derivative functions are virtual, so a call through these pointers reaches the override of
// the derived class, and its closed form feeds the higher differences.
constexpr Evaluation kFirst = &VekBasis2DCurveEvaluator::EvalFirstDerivInt;
constexpr Evaluation kSecond = &VekBasis2DCurveEvaluator::EvalSecondDerivInt;

}  // namespace

long VekBasis2DCurveEvaluator::EvalFirstDerivInt(double t, double xy[2]) const {
  // The step grows with the scale of the model, so that it keeps its proportion to the
  // coordinates.
  return Slope(*this, kPoint, t, VekMathh1 * tolerance_->Scale(), xy);
}

long VekBasis2DCurveEvaluator::EvalSecondDerivInt(double t, double xy[2]) const {
  const double scale = tolerance_->Scale();
  // With option 2 one difference of the first derivative is enough; otherwise the points alone
  // give the second derivative, with a step constant of its own.
  return IsOption(2) ? Slope(*this, kFirst, t, VekMathh1 * scale, xy) : Bend(*this, kPoint, t, VekMathh2 * scale, xy);
}

long VekBasis2DCurveEvaluator::EvalThirdDerivInt(double t, double xy[2]) const {
  const double scale = tolerance_->Scale();
  // Without option 4 this bends the first derivative. If that is a difference of points too, the
  // differences are nested and lose more digits.
  return IsOption(4) ? Slope(*this, kSecond, t, VekMathh1 * scale, xy) : Bend(*this, kFirst, t, VekMathh2 * scale, xy);
}

// Yields a vector that points to the centre of curvature and has the length 1 / radius, whatever
// the speed of the parameter. On a circle of radius 5 about the origin, run through by its angle,
// the point (5, 0) has d1 = (0, 5) and d2 = (-5, 0): k = 25 / 125 = 0.2 and the vector is (-0.2,
// 0).
long VekBasis2DCurveEvaluator::EvalCurvatureInt(double t, VekMathVector2D& curvature) const {
  double xy[2];
  if (EvalFirstDerivInt(t, xy) != S_OK) return E_FAIL;
  const VekMathVector2D d1(xy);
  if (EvalSecondDerivInt(t, xy) != S_OK) return E_FAIL;
  const VekMathVector2D d2(xy);
  const double square = d1.SquareNorm();
  // Where the curve hardly moves there is no direction to measure against. The negation makes NaN
  // fail too.
  if (!(square > tolerance_->SquareEpsg() / tolerance_->SquareScale())) return E_FAIL;
  const double k = (d1 ^ d2) / (square * std::sqrt(square));
  // On a nearly straight piece the status is S_OK but curvature is not assigned, so it keeps what
  // the caller put in.
  if (std::fabs(k) > tolerance_->RelativeEpsilon() / tolerance_->Scale())
    curvature = VekMathVector2D(-d1[1], d1[0]) * (k / std::sqrt(square));
  return S_OK;
}

long VekBasis2DCurveEvaluator::ComputeAngleDefault(double from, double to, double& angle) const {
  VekMathVector2D first, last;
  if (const long status = EvalTangent(from, first); status != S_OK) return status;
  if (const long status = EvalTangent(to, last); status != S_OK) return status;
  angle = first.GetAngleTo(last);
  // Brings the angle into [0, 2 pi): a quarter turn to the right, -pi/2, becomes 3 pi/2. Only the
  // two tangents count, so whole turns between them are lost.
  if (angle < 0) angle += Vek2PI;
  return S_OK;
}

long VekBasis2DCurveEvaluator::ComputeShifting(double& shifting) const {
  shifting = ComputeShifting();
  return S_OK;
}

// Takes the circle of curvature at the end and returns how far its lowest point lies above the x
// axis, y - R (1 - cos angle). With y = 2, a unit tangent whose x is 0.99 and k = 0.01 this is 2 -
// 0.01 / 0.01 = 1. It presumes a curve that leaves along x, turns left and is still bent at its
// end.
double VekBasis2DCurveEvaluator::ComputeShifting() const {
  VekMathPoint2D end;
  VekMathVector2D tangent, curvature;
  EvalPoint(end_, end);
  if (EvalTangent(end_, tangent) == S_OK) tangent.Normalize();
  const double k = EvalCurvatureInt(end_, curvature) == S_OK ? curvature.Norm() : 1;
  return end[1] + (tangent[0] - 1) / k;
}

// The radius is the caller's; the curvature at t only picks the side. For the tangent (1, 0), left
// is (0, 1); a curvature of (0, -0.01) and a radius of 50 put the centre 50 below the point.
long VekBasis2DCurveEvaluator::ComputeCenterOfCircle(double t, double radius, VekMathPoint2D& centre) const {
  VekMathPoint2D point;
  VekMathVector2D tangent, curvature;
  EvalPoint(t, point);
  EvalTangent(t, tangent);
  EvalCurvatureInt(t, curvature);
  VekMathVector2D left(-tangent[1], tangent[0]);
  left.Normalize();
  centre = point + left * (left * curvature > 0 ? radius : -radius);
  return S_OK;
}

long VekBasis2DCurveEvaluator::ComputeCircleData(double t, VekMathPoint2D& point, VekMathPoint2D& centre,
                                                 double& radius, int& orientation) const {
  VekMathPoint2D here;
  VekMathVector2D tangent, curvature;
  EvalPoint(t, here);
  EvalTangent(t, tangent);
  EvalCurvatureInt(t, curvature);
  const double k = curvature.Norm();
  // A straight piece has no circle. The outputs are written after this test, so they stay
  // untouched on E_FAIL; k == 0 also guards the division should the tolerance be 0.
  if (k < tolerance_->RelativeEpsilon() / tolerance_->Scale() || k == 0) return E_FAIL;
  point = here;
  radius = 1 / k;
  // The vector has length k, so dividing by k * k leaves length 1 / k: (0, 0.02) / 0.0004 = (0,
  // 50), for a radius of 50.
  centre = here + curvature / (k * k);
  const double turn = tangent ^ curvature;
  orientation = turn > 0 ? ANTI_CLOCKWISE : turn < 0 ? CLOCKWISE : -1;
  return S_OK;
}

long VekBasis2DCurveEvaluator::ComputeEndCircleData(VekMathPoint2D& point, VekMathPoint2D& centre, double& radius,
                                                    int& orientation) const {
  // A curve without a domain is taken at its parameter 0.
  return ComputeCircleData(hasDomain_ ? end_ : 0, point, centre, radius, orientation);
}

bool VekBasis2DCurveEvaluator::Compare(const VekBasis2DCurveEvaluator* other, const VekMathTransformation2D* place,
                                       const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const {
  // The other curve must be of this class or derived from it. Overrides of CompareData cast it
  // without a further check and rely on this test.
  if (!other || !other->IsAKindOf(IsA())) return false;
  if (CompareDomains()) {
    double own[2] = {0, 0}, recorded[2] = {0, 0};
    GetMaxDomain(own[0], own[1]);
    other->GetMaxDomain(recorded[0], recorded[1]);
    for (int i = 0; i < 2; ++i) {
      // The allowed difference grows with the bound: at 1e6 it is 1e-5, unless Epsg is larger.
      if (VekIsEqual(own[i], recorded[i],
                     std::max(tolerance_->Epsg(), std::fabs(own[i]) * VekCivilComparison::kRounding)))
        continue;
      if (out)
        *out << "Comparision of domain[" << i << "] failed\n  Out domain: " << Str::StringFromDouble(own[i])
             << "\n  Ref domain: " << Str::StringFromDouble(recorded[i]) << "\n";
      return false;
    }
  }
  return CompareData(*other, place, otherPlace, out);
}

void VekBasis2DCurveEvaluator::Dump(const VekBasis2DCurveEvaluator* evaluator, VekOzmOutput& out) {
  if (!evaluator) {
    out << "2D curve evaluator is NULL\n";
    return;
  }
  double start = 0, end = 0;
  evaluator->GetMaxDomain(start, end);
  // Captures by reference, so the second call prints the current domain that has replaced the
  // max-domain in start and end. The loop below evaluates at those current bounds too.
  const auto domain = [&] { return Str::StringFromMathInterval({start, end}); };
  out << "2D curve evaluator is: " << evaluator->IsA() << "\n  in max-domain " << domain() << "\n";
  evaluator->GetCurDomain(start, end);
  out << "  with current-domain " << domain() << "\n";
  evaluator->DumpData(out);
  for (const double t : {start, end}) {
    VekMathPoint2D point;
    VekMathVector2D tangent, curvature;
    evaluator->EvalPoint(t, point);
    evaluator->EvalTangent(t, tangent);
    evaluator->EvalCurvatureInt(t, curvature);
    out << "--------- Evaluation ---------\nEvaluate at " << Str::StringFromDouble(t)
        << "\n --> point       : " << Str::StringFromMathPoint2D(point)
        << "\n --> tangent     : " << Str::StringFromVector2D(tangent, Str::_ScaleZero)
        << "\n --> second-deriv: " << Str::StringFromVector2D(curvature, Str::_ScaleInvLen) << "\n";
  }
}

bool VekBasis2DCurveEvaluator::ComputeLimitParams(const VekSurface* plane, VekSurParam params[3], bool& isPoint) const {
  double start, end;
  if (!plane || GetCurDomain(start, end) != S_OK) return false;
  // A domain of 0 to 10 gives 0, 5 and 10.
  const double at[3] = {start, 0.5 * (start + end), end};
  for (int i = 0; i < 3; ++i) {
    double uv[2] = {0, 0};
    Eval(at[i], uv);
    plane->CreateParam(uv[0], uv[1], params[i]);
  }
  // Judged by the extent of the parameter, not by the distance between the evaluated points.
  isPoint = end - start < tolerance_->Resolution();
  return true;
}
