/*
 * Decides whether two parameters on a curve mark the same place, judged by the length of curve
 * between them and not only by the distance of their points. A run first tries the parameters,
 * then the distance of the evaluated points, and then hands over to ComputeConfusion, whose tests
 * grow more costly. Points are kept between runs until their parameter or the curve changes. The
 * curve is locked on first need and unlocked by the destructor.
 */
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrvCx2.h"

#include <cmath>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekLockCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// A parameter step this many times shorter than the tolerance is short enough to be the same place by itself.
constexpr double kShortStep = 250;

// On a straight curve the length equals the distance of the points, which RunOperator has already
// compared. A p-line counts only on a plane, as a curved surface bends it in space.
bool IsStraight(const VekCurve& curve, int level) {
  if (curve.IsATypeOf(VekLine::kType)) return true;
  if (!curve.IsATypeOf(VekPLine::kType)) return false;
  const VekSurface* support = static_cast<const VekPCurve&>(curve).GetSurface();
  if (support && level >= VekOzmVersionLevel_General_Perfo_R20SP2) support = support->GetBasicSurface();
  return support && support->IsATypeOf(VekPlane::kType);
}

// The largest |C'| over the stretch times its parameter length bounds its length. Returns false when that bound is
// above the tolerance. `isMissing`: the curve has no functions.
bool IsBoundedBy(const VekCurve& curve, double low, double high, double tolerance, bool& isMissing) {
  const VekMathFunctionX* c[3] = {nullptr, nullptr, nullptr};
  curve.GetEquation(c[0], c[1], c[2]);
  isMissing = !c[0] || !c[1] || !c[2];
  if (isMissing) return false;
  double square = 0;
  for (const VekMathFunctionX* f : c) {
    // Returning false here means undecided, not different: isMissing is false, so the caller goes
    // on to sample points.
    if (!(VekMathNativeOptions(*f) & 0x20)) return false;
    const VekMathInterval image = f->EvalFirstDeriv(VekMathInterval(low, high));
    // A derivative between -3 and 2 gives 3.
    const double largest = std::max(std::fabs(image.GetMin()), std::fabs(image.GetMax()));
    square += largest * largest;
  }
  // Largest values of 3, 4 and 0 give 25; over a step of 0.1 that is 0.25, which is below 0.36 for
  // a tolerance of 0.6.
  return square * (high - low) * (high - low) < tolerance * tolerance;
}

}  // namespace

VekConfusionPtOnCrvPtOnCrvCx2::VekConfusionPtOnCrvPtOnCrvCx2(VekSoftwareConfiguration* configuration,
                                                             const VekCrvParam& first, const VekCrvParam& second,
                                                             const VekCurve* curve, const double& tolerance)
    : VekConfusionPtOnCrvPtOnCrv(curve ? curve->GetFactory() : nullptr),
      params_{first, second},
      curve_(curve),
      tolerance_(tolerance),
      configuration_(configuration) {
  // Needs params_ filled, as it stores which of them is the lower.
  Order();
}

VekConfusionPtOnCrvPtOnCrvCx2::~VekConfusionPtOnCrvPtOnCrvCx2() {
  VekReleaseHeldGeometry(curveLocked_, curve_, 1);
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

void VekConfusionPtOnCrvPtOnCrvCx2::Order() {
  // For equal parameters the second one becomes the low one, which still leaves two different
  // indices.
  low_ = params_[0] < params_[1] ? 0 : 1;
  high_ = 1 - low_;
}

void VekConfusionPtOnCrvPtOnCrvCx2::SetParams(const VekCrvParam& first, const VekCrvParam& second) {
  const VekCrvParam* given[2] = {&first, &second};
  for (int i = 0; i < 2; ++i) {
    // Only exactly the same place counts. With a close one, the answer would depend on earlier runs.
    evaluated_[i] = evaluated_[i] && *given[i] == params_[i] && given[i]->GetArc() == params_[i].GetArc();
    // Overwritten only after the comparison above, which needs the old value.
    params_[i] = *given[i];
  }
  Order();
  confusion_ = false;
}

int VekConfusionPtOnCrvPtOnCrvCx2::RunOperator() {
  confusion_ = false;
  if (VekReportIf(!VekIsGiven(curve_))) return 0;
  VekRequireFinite(*this, "VekCrvParam", params_[0], params_[1], tolerance_);
  // Such close parameters on one arc settle the answer without evaluating a point.
  if (params_[0].GetArc() == params_[1].GetArc() &&
      std::fabs(params_[0] - params_[1]) < curve_->GetToleranceObject().MinLength()) {
    confusion_ = true;
    return 0;
  }
  // A changed curve makes both stored points stale, even if the parameters are the same.
  if (const unsigned changes = curve_->GetChangeCounter(); changes != changes_) {
    evaluated_[0] = evaluated_[1] = false;
    changes_ = changes;
  }
  for (int i = 0; i < 2; ++i) {
    if (!evaluated_[i]) points_[i] = curve_->EvalPoint(params_[i]);
    evaluated_[i] = true;
  }
  // Points too far apart rule out confusion, since no curve is shorter than its chord. Close
  // points prove nothing yet: the two ends of a full circle meet, but its whole length lies
  // between them.
  if (points_[0].SquareDistanceTo(points_[1]) <= tolerance_ * tolerance_)
    confusion_ = ComputeConfusion(configuration_.Get(), curve_, params_[low_], params_[high_], points_[low_],
                                  points_[high_], tolerance_, curveLocked_);
  return 0;
}

bool VekConfusionPtOnCrvPtOnCrvCx2::ComputeConfusion(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                     const VekCrvParam& low, const VekCrvParam& high,
                                                     const VekMathPoint& atLow, const VekMathPoint& atHigh,
                                                     const double& tolerance, int& curveLocked) {
  if (VekReportIf(!curve)) return false;
  const int level = GetOzmLevel(configuration, "VekConfusionPtOnCrvPtOnCrvCx2::RunOperator");
  if (level >= VekOzmVersionLevel_IntersectionPCrvPCrv_DistanceEqualToResolution && IsStraight(*curve, level))
    return true;
  // The flag belongs to the caller, so later runs do not lock again.
  if (!curveLocked) {
    VekLockCurve(curve, static_cast<const VekOzmOperator*>(nullptr));
    curveLocked = 1;
  }
  bool isMissing;
  if (IsBoundedBy(*curve, low.GetParam(), high.GetParam(), tolerance, isMissing)) return true;
  if (VekReportIf(isMissing)) return false;

  const auto evaluate = [&](double ratio) {
    VekCrvParam param;
    param.SetParam(ratio, low, high);
    return curve->EvalPoint(param);
  };
  const VekMathPoint middle = evaluate(0.5);
  // A chain of chords is never longer than the curve, so exceeding the tolerance settles it: 0.7 +
  // 0.6 is above 1.
  if (atLow.DistanceTo(middle) + middle.DistanceTo(atHigh) > tolerance) return false;
  // Two more points tighten the same lower bound before the length itself is computed.
  const VekMathPoint quarter = evaluate(0.25), threeQuarters = evaluate(0.75);
  if (atLow.DistanceTo(quarter) + quarter.DistanceTo(middle) + middle.DistanceTo(threeQuarters) +
          threeQuarters.DistanceTo(atHigh) >
      tolerance)
    return false;

  // A tolerance of 0.001 allows a parameter step of 0.000004.
  const bool isShort =
      level >= VekOzmVersionLevel_ConfusionPtOnCrvPtOnCrvMassV2 && std::fabs(high - low) <= tolerance / kShortStep;
  // Levels from V3 up to V4 skip this short cut and go on to the mass properties.
  if (isShort && (level < VekOzmVersionLevel_ConfusionPtOnCrvPtOnCrvMassV3 ||
                  level >= VekOzmVersionLevel_ConfusionPtOnCrvPtOnCrvMassV4))
    return true;
  const VekMassProperties1D mass(level >= VekOzmVersionLevel_ConfusionPtOnCrvPtOnCrvMassV2 ? configuration : nullptr,
                                 curve);
  // Levels before V3 compare the computed length; later ones let IdenticalParams decide.
  if (level < VekOzmVersionLevel_ConfusionPtOnCrvPtOnCrvMassV3) return mass.GetLengthFromParams(low, high) <= tolerance;
  return mass.IdenticalParams(low, high, tolerance) != 0;
}

void VekReleaseHeldGeometry(int& locked, const VekCurve* curve, int release) {
  // Does nothing without a lock; clearing the flag makes a second call harmless.
  if (!locked || !release) return;
  locked = 0;
  VekUnlockCurve(curve, static_cast<const VekOzmOperator*>(nullptr));
}
