/*
 * Decides whether two places on a surface, given by their parameters, are within a tolerance of
 * each other along the surface. RunOperator checks the inputs and stores in confusion_ what the
 * static RunStatic answers, which keeps no state and works without an operator. RunStatic goes
 * from cheap tests to dear ones: equal parameters, planes and cylinders, the distance in space,
 * spheres, a bound on the derivatives, and last an estimate along the straight way in the
 * parameter plane. The level taken from the configuration selects which form of several tests
 * applies.
 */
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSurCx2.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathLinearX.h"
#include "VekMathPoint.h"
#include "VekMathTransformation1D.h"
#include "VekMeasureWay.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekEquationNormDerivPCrv.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

constexpr double kPi = std::numbers::pi;

// Two parameters as their difference in the parameter plane.
struct Step {
  Step(const VekSurParam& a, const VekSurParam& b)
      : ua(a.GetParamU()), va(a.GetParamV()), ub(b.GetParamU()), vb(b.GetParamV()), du(ub - ua), dv(vb - va) {}
  // Members are initialised in the order declared here, so du and dv have to stay behind the four
  // values they are computed from.
  double ua, va, ub, vb, du, dv;
};

// The level picks one of three meanings of equal: close as whole parameters, exactly the same, or
// the same patch with close local values. The offset keeps the margin above zero at a parameter of
// 0, where a purely relative one would vanish.
bool AreEqual(const VekSurParam& a, const VekSurParam& b, const Step& step, const VekTolerance& tolerance, int level) {
  const double epsilon = tolerance.RelativeEpsilon(), offset = tolerance.Scale();
  if (level >= VekOzmVersionLevel_ConfusionPtOnSur_SphereAndApprox)
    return std::fabs(step.du) < (std::fabs(step.ua) + offset) * epsilon &&
           std::fabs(step.dv) < (std::fabs(step.va) + offset) * epsilon;
  if (level < VekOzmVersionLevel_General_Perfo_R20SP2) return step.du == 0 && step.dv == 0;
  // Patches are compared first because local values count only within their own patch; the same
  // local value in two patches is not the same place.
  return a.GetPatchU() == b.GetPatchU() && a.GetPatchV() == b.GetPatchV() &&
         std::fabs(a.GetLocalU() - b.GetLocalU()) < (std::fabs(a.GetLocalU()) + offset) * epsilon &&
         std::fabs(a.GetLocalV() - b.GetLocalV()) < (std::fabs(a.GetLocalV()) + offset) * epsilon;
}

// Planes and cylinders whose parameters keep lengths: what one unit of them measures, else 0.
double GetIsometricUnit(const VekSurface& surface, const VekTolerance& tolerance, bool countsRadius) {
  const bool isCylinder = surface.IsATypeOf(VekCylinder::kType);
  VekMathTransformation1D u, v;
  if (!(isCylinder || surface.IsATypeOf(VekPlane::kType)) || !surface.GetTransformation1D(u, v)) return 0;
  double a, b, shift;
  u.GetCoef(a, shift), v.GetCoef(b, shift);
  // Turns the angle along u into arc length. With a coefficient of 0.1 and a radius of 10, a
  // becomes 1, which matches a v coefficient of 1 and gives the unit 1.
  if (isCylinder && countsRadius) a *= static_cast<const VekCylinder&>(surface).GetRadius();
  // Both directions need the same scale, or a distance in the parameter plane would depend on its
  // direction. The sign only tells which way a parameter runs, so it is dropped.
  return std::fabs(a - b) < tolerance.RelativeEpsilon() ? std::fabs(a) : 0;
}

// On a sphere the shortest way is known: the great circle or, when that one crosses the seam, over the nearer pole.
bool IsConfusedOnSphere(const VekSphere& sphere, const Step& step, const VekMathPoint& a, const VekMathPoint& b,
                        double tolerance) {
  const double radius = sphere.GetRadius();
  // The whole great circle fits in the tolerance, so no two places of the sphere can be further
  // apart.
  if (2 * kPi * radius <= tolerance) return true;
  const VekMathAxis axis = sphere.GetAxis();
  const VekMathVector toA = a - axis.GetOrigin(), toB = b - axis.GetOrigin();
  // The angle from atan2 lies between 0 and pi and stays accurate for nearly equal directions,
  // where an arc cosine would lose digits. A right angle at radius 2 gives about 3.14.
  const double direct = radius * std::atan2((toA ^ toB).Norm(), toA * toB);
  // Dividing by the unit of u gives the difference in longitude. Up to pi, the great circle stays
  // on this side of the seam.
  if (std::fabs(step.du) / sphere.GetParamUnit(1) <= kPi) return direct <= tolerance;
  VekGeoOpDebug::CheckAndActivateOzmReplay("ConfPtSurPtSur_SPHERE");
  // The way over one pole spans pi minus the sum of the latitudes, over the other pi plus it; the
  // absolute value takes the shorter. Latitudes 1.5 and 1.4 leave about 0.24, times the radius.
  const double latitudes = sphere.GetMap(2).ToNatural(step.va) + sphere.GetMap(2).ToNatural(step.vb);
  return radius * (kPi - std::fabs(latitudes)) <= tolerance;
}

// A bound of the first derivatives over the rectangle of the two parameters, times the distance in the parameter plane.
bool IsBoundedBy(const VekMathFunctionXY* const s[3], const Step& step, double tolerance) {
  const VekMathInterval u(std::min(step.ua, step.ub), std::max(step.ua, step.ub));
  const VekMathInterval v(std::min(step.va, step.vb), std::max(step.va, step.vb));
  double square = 0;
  for (int i = 0; i < 3; ++i) {
    if (!(VekMathNativeOptions(*s[i]) & 0x20)) return false;
    for (const VekMathInterval& image : {s[i]->EvalFirstDerivX(u, v, VekGetDefaultTolerance()),
                                         s[i]->EvalFirstDerivY(u, v, VekGetDefaultTolerance())}) {
      const double largest = std::max(std::fabs(image.GetMin()), std::fabs(image.GetMax()));
      square += largest * largest;
    }
  }
  return square * (step.du * step.du + step.dv * step.dv) < tolerance * tolerance;
}

// The length of the straight way between the parameters, from the speeds at its two ends.
bool IsShort(const VekMathFunctionXY* const s[3], const Step& step, double tolerance, const VekTolerance& model,
             VekSoftwareConfiguration* configuration, int level) {
  // The step must not be zero, as it divides below; RunStatic has answered equal parameters before
  // it gets here.
  const double length = std::hypot(step.du, step.dv);
  // The slopes form a unit vector, so running from 0 to length leads exactly from the first
  // parameters to the second.
  const VekMathLinearX u(step.du / length, step.ua), v(step.dv / length, step.va);
  const VekEquationNormDerivPCrv speed(configuration, model, &u, &v, s[0], s[1], s[2]);
  const double atStart = length * speed.Eval(0.0), atEnd = length * speed.Eval(length);
  // The levels average differently. Ends of 1 and 3 give a mean of 2 here, but a root mean square
  // of about 2.24 below, so a tolerance of 2.1 is enough only for this branch.
  if (level >= VekOzmVersionLevel_ConfusionPtOnSur_SphereAndApprox) return tolerance >= 0.5 * (atStart + atEnd);
  return tolerance * tolerance > 0.5 * (atStart * atStart + atEnd * atEnd);
}

// The straight way between the parameters is no shorter than the chords along it, even where it starts and ends slowly.
bool HasShortChords(const VekSurface& surface, const Step& step, const VekMathPoint& a, const VekMathPoint& b,
                    double tolerance) {
  // The shares 0 and 1 return the points RunStatic has already evaluated; only places in between
  // cost an evaluation.
  const auto eval = [&](double share) {
    if (share == 0 || share == 1) return share == 0 ? a : b;
    return surface.EvalPoint(surface.CreateParam(step.ua + share * step.du, step.va + share * step.dv));
  };
  return VekMeasureWay(4, eval, tolerance) <= tolerance;
}

}  // namespace

// Keeps the parameters in the order given. A null surface is accepted and leads to a null factory;
// RunStatic then reports it and answers false.
VekConfusionPtOnSurPtOnSurCx2::VekConfusionPtOnSurPtOnSurCx2(VekSoftwareConfiguration* configuration,
                                                             const VekSurParam& first, const VekSurParam& second,
                                                             const VekSurface* surface, const double& tolerance)
    : VekConfusionPtOnSurPtOnSur(surface ? surface->GetFactory() : nullptr),
      params_{first, second},
      surface_(surface),
      tolerance_(tolerance),
      configuration_(configuration) {}

VekConfusionPtOnSurPtOnSurCx2::~VekConfusionPtOnSurPtOnSurCx2() {
  surface_ = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

// The old answer belongs to the old places, so it is dropped until the next run.
void VekConfusionPtOnSurPtOnSurCx2::SetParams(const VekSurParam& first, const VekSurParam& second) {
  params_[0] = first, params_[1] = second;
  confusion_ = false;
}

// Below this level callers get null although a configuration is held; RunOperator reads
// configuration_ directly and uses it at any level.
VekSoftwareConfiguration* VekConfusionPtOnSurPtOnSurCx2::GetSoftwareConfiguration() const {
  const int level = GetOzmLevel(configuration_.Get(), "VekConfusionPtOnSurPtOnSurCx2::GetSoftwareConfiguration");
  return level >= VekOzmVersionLevel_ConfusionPtOnSur_GetSoftwareConfig ? configuration_.Get() : nullptr;
}

int VekConfusionPtOnSurPtOnSurCx2::RunOperator() {
  confusion_ = false;
  VekRequireFinite(*this, "VekSurParam", params_[0], params_[1], tolerance_);
  confusion_ = RunStatic(GetFactory(), configuration_.Get(), params_[0], params_[1], surface_, tolerance_);
  return 0;
}

bool VekConfusionPtOnSurPtOnSurCx2::RunStatic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekSurParam& first, const VekSurParam& second,
                                              const VekSurface* surface, const double& tolerance) {
  const VekSurface* const basic = VekIsGiven(surface) ? surface->GetBasicSurface() : nullptr;
  // Tested before the factory's tolerance is fetched, so an operator built without a surface ends
  // here.
  if (VekReportIf(!basic)) return false;
  const VekTolerance& model = VekToleranceOf(factory);
  const int level = GetOzmLevel(configuration, "VekConfusionPtOnSurPtOnSurCx2::RunStatic");
  const Step step(first, second);
  // Equal parameters are confused even at a tolerance of 0, and this return keeps a zero step away
  // from the division in IsShort.
  if (AreEqual(first, second, step, model, level)) return true;
  const bool looksBehind = level >= VekOzmVersionLevel_General_Perfo_R20SP2;
  // A plane or cylinder with one unit is settled here both ways. A step of (3, 4) with a unit of
  // 0.1 measures 0.5. Below the level, the surface itself is examined instead of its basic one,
  // and a cylinder's radius is left out.
  if (const double unit = GetIsometricUnit(looksBehind ? *basic : *surface, model, looksBehind); unit > 0)
    return (step.du * step.du + step.dv * step.dv) * unit * unit < tolerance * tolerance;

  const VekMathPoint a = surface->EvalPoint(first), b = surface->EvalPoint(second);
  // No way along the surface is shorter than the straight line in space, so this rejection is
  // final, while passing it proves nothing yet.
  if (a.SquareDistanceTo(b) > tolerance * tolerance) return false;
  if (level >= VekOzmVersionLevel_ConfusionPtOnSur_SphereAndApprox && basic->IsATypeOf(VekSphere::kType))
    return IsConfusedOnSphere(static_cast<const VekSphere&>(*basic), step, a, b, tolerance);

  const VekLocked<const VekSurface> locked(surface);
  const VekMathFunctionXY* s[3] = {nullptr, nullptr, nullptr};
  surface->GetEquation(s[0], s[1], s[2]);
  if (VekReportIf(!s[0] || !s[1] || !s[2])) return false;
  // The bound can accept alone. Without it both other tests must agree: the chords look between
  // the ends, which the estimate from the two end speeds does not.
  return IsBoundedBy(s, step, tolerance) ||
         (HasShortChords(*surface, step, a, b, tolerance) && IsShort(s, step, tolerance, model, configuration, level));
}
