/*
 * Decides whether two stretches of curve run together within a gap and, if so, makes one merged
 * curve of them. The setters store options; RunOperator settles the relative orientation and hands
 * one given gap, or a growing series, to TryGap. There a confusion operator pairs parameters into
 * mapping_, and Accept measures the curves through those pairs before it creates the result.
 * stretches_ keeps the input, while merged_ is a working copy renewed for each try. After success
 * merged_ and mapping_ hold the accepted try, from which GetMapX builds its map.
 */
#include "pelmora/comparison/VekEdgeCurveComputationCx2.h"

#include <algorithm>
#include <utility>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekEdgeCurveGapUtil.h"
#include "VekFatalError.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLocked.h"
#include "VekMergedCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSetOfPointsMapX.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// The gaps tried without one given: from the resolution on, each this many times the one before, below the largest.
constexpr double kGrowth = 4, kLargestGap = 2000;

// Measures the gaps of the edge curves instead of trusting the declared ones, and accepts curves that have shrunk to a
// point.
bool MeasuresOwnGaps() {
  static const bool isOn = VekSwitchPresent("HMZ_ECG_ECCOMP") || VekSwitchPresent("HMZ_ECG_FIXES");
  return isOn;
}

}  // namespace

VekEdgeCurveComputationCx2::VekEdgeCurveComputationCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekCurve* curve1, VekCurve* curve2)
    : VekEdgeCurveComputation(factory), configuration_(configuration), mapping_(2) {
  VekCurve* const curves[2] = {curve1, curve2};
  for (int i = 0; i < 2; ++i) {
    stretches_[i].curve = curves[i];
    if (curves[i]) curves[i]->GetLimits().GetExtremities(stretches_[i].start, stretches_[i].end);
  }
}

VekEdgeCurveComputationCx2::~VekEdgeCurveComputationCx2() {
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of the curves
}

VekGeoOpTimer* VekEdgeCurveComputationCx2::GetTimer() { return VekTimerOf<"VekEdgeCurveComputation">(); }

// --- Options

void VekEdgeCurveComputationCx2::SetParams(const VekCrvParam& start1, const VekCrvParam& end1,
                                           const VekCrvParam& start2, const VekCrvParam& end2) {
  stretches_[0].start = start1, stretches_[0].end = end1;
  stretches_[1].start = start2, stretches_[1].end = end2;
  // The order of the ends says which start meets which, so the run tries this orientation alone.
  isOrientationKnown_ = true;
  hasNoRange_ = false;
}

void VekEdgeCurveComputationCx2::SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) {
  limits1.GetExtremities(stretches_[0].start, stretches_[0].end);
  limits2.GetExtremities(stretches_[1].start, stretches_[1].end);
  // Limits run from low to high on both curves and say nothing of their relative sense, so the run
  // has to find it.
  isOrientationKnown_ = false;
  hasNoRange_ = limits1.IsEmpty() || limits2.IsEmpty();
}

void VekEdgeCurveComputationCx2::SetMaxGap(double gap) {
  const VekTolerance& tolerance = GetModelTolerance();
  // A gap below the resolution, zero and negative ones included, is raised to the resolution.
  maxGap_ = std::max(gap, tolerance.Resolution());
  isMaxGapUsed_ = true;
}

void VekEdgeCurveComputationCx2::SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) {
  stretches_[0].edgeCurve = edgeCurve1, stretches_[1].edgeCurve = edgeCurve2;
  mergesEdgeCurves_ = true;
}

void VekEdgeCurveComputationCx2::UpdateMapping(unsigned char invert) { invertsMapping_ = invert != 0; }

// --- The run

int VekEdgeCurveComputationCx2::RunOperator() {
  result_ = nullptr;
  // -1 stays for unusable input; later 0 means computed, 1 not the same within the gap or an empty
  // range, and 2 a degenerate case reported by the confusion.
  diagnostic_ = -1;
  isComputed_ = false;
  gap_ = -1;
  VekCurve *const curve1 = stretches_[0].curve, *const curve2 = stretches_[1].curve;
  if (VekReportIf(!VekIsGiven(curve1) || !VekIsGiven(curve2) || !GetFactory() ||
                  (mergesEdgeCurves_ && (!stretches_[0].edgeCurve || !stretches_[1].edgeCurve))))
    return 0;
  VekRequireFinite(*this, "VekCrvParam", stretches_[0].start, stretches_[0].end, stretches_[1].start, stretches_[1].end,
                   maxGap_);
  if (hasNoRange_) {
    diagnostic_ = 1;
    return 0;
  }
  const short level = static_cast<short>(GetOzmLevel(configuration_.Get(), "VekEdgeCurveComputationCx2::RunMaxGap"));
  ClampIntoLimits(level);
  const VekLocked<const VekCurve> locked[] = {curve1, curve2};
  // Tangents at the two starts that point against each other, such as (1,0,0) and (-1,0,0) with
  // product -1, suggest opposite senses. This only picks the orientation tried first, since
  // attempt turns to the other when it fails.
  const bool isReversed = !isOrientationKnown_ &&
                          curve1->EvalFirstDeriv(stretches_[0].start) * curve2->EvalFirstDeriv(stretches_[1].start) < 0;
  const auto attempt = [&](double gap) {
    return TryGap(gap, isReversed, level) || (!isOrientationKnown_ && TryGap(gap, !isReversed, level));
  };
  if (isMaxGapUsed_) {
    isComputed_ = attempt(maxGap_);
  } else {
    const double resolution = GetFactory()->GetResolution();
    // Goes upwards, so the first success comes with the smallest of the tried gaps that works. At
    // a resolution of 0.001 the gaps are 0.001, 0.004, 0.016, 0.064, 0.256 and 1.024; 4.096 is
    // past the limit of 2.
    for (double gap = resolution; !isComputed_ && gap < kLargestGap * resolution; gap *= kGrowth)
      isComputed_ = attempt(gap);
  }
  // A failed run reports at least 1, even where no confusion could be created and diagnostic_ was
  // still -1; a 2 from the last try is kept.
  diagnostic_ = isComputed_ ? 0 : std::max(diagnostic_, 1);
  return 0;
}

void VekEdgeCurveComputationCx2::ClampIntoLimits(short level) {
  if (level < VekOzmVersionLevel_EdgeCurveComputation_CheckLimits) return;
  for (Stretch& stretch : stretches_) {
    const VekCrvLimits limits = stretch.curve->GetLimits();
    for (VekCrvParam* end : {&stretch.start, &stretch.end}) *end = std::clamp(*end, limits.GetLow(), limits.GetHigh());
  }
}

bool VekEdgeCurveComputationCx2::TryGap(double gap, bool isReversed, short level) {
  const bool mayReduce = !MeasuresOwnGaps() && level >= VekOzmVersionLevel_EdgeCurveComputation_MergedCurveVariants;
  // Long steps can miss a tight bend: the pairs of parameters then leave a wider gap than the curves have.
  for (const bool isSecondLook : {false, true}) {
    // Accept may have moved merged_ over to the edge curves and their parameters, so a second look
    // must start again from the input.
    std::copy_n(stretches_, 2, merged_);
    if (isReversed) std::swap(merged_[1].start, merged_[1].end);
    mapping_.Reset();
    const std::unique_ptr<VekConfusionCrvCrv> confusion(VekCreateConfusion(
        GetFactory(), configuration_.Get(), merged_[0].curve, merged_[1].curve, gap, merged_[0].start, merged_[0].end,
        merged_[1].start, merged_[1].end, merged_[0].edgeCurve, merged_[1].edgeCurve));
    if (!confusion) return false;
    if (MeasuresOwnGaps() || isDegenerated_ || level < VekOzmVersionLevel_Intersection_ConfusionOperationCreation)
      confusion->UnsetVerificationTest();
    // Handed over before Run, which fills it; Accept and CreateMap read the pairs afterwards.
    confusion->FillParamMapping(mapping_);
    if (detectsInvalid_) confusion->SetDetectInvalidMergedCurve();
    if (!extremityTest_) confusion->SetNonExtremityTest();
    if (mayReduce && (reducedStep_ || isSecondLook)) confusion->SetReducedStep();
    if (isSecondLook) confusion->UnsetOnlyPropagation();
    confusion->Run();
    // No confusion ends the try at once; the second look is for a confusion that Accept has
    // refused.
    if (!confusion->GetConfusion()) {
      diagnostic_ = confusion->GetDegenerateDiagnostic() ? 2 : 1;
      return false;
    }
    if (Accept(gap, confusion->GetMaxGap(), level)) return true;
  }
  return false;
}

// Makes the edge curve of two stretches that were found the same. The confusion was checked at samples only, so curves
// that are too far apart between these are refused here.
bool VekEdgeCurveComputationCx2::Accept(double gap, double confusionGap, short level) {
  double own = 0;  // gaps of the curves, when they are edge curves themselves
  if (mergesEdgeCurves_)
    for (Stretch& stretch : merged_) {
      for (VekCrvParam* end : {&stretch.start, &stretch.end}) {
        const VekCrvParam onCurve = *end;
        if (VekReportIf(stretch.edgeCurve->GetEquivalentParam(onCurve, stretch.curve, stretch.edgeCurve, *end) != 0))
          return false;
      }
      // Changed after both ends are converted, since the conversion starts from the old curve.
      stretch.curve = stretch.edgeCurve;
    }
  const double resolution = GetFactory()->GetResolution();
  const bool isMeasured = MeasuresOwnGaps() && confusionGap > resolution && mapping_.GetNumberOfPoints() == 2;
  for (const Stretch& stretch : merged_) {
    if (!stretch.curve->IsATypeOf(VekEdgeCurve::kType)) continue;
    const auto* edgeCurve = static_cast<const VekEdgeCurve*>(stretch.curve);
    // Declared gaps count when SetEdgeCurve was used; measured ones count for input curves that
    // happen to be edge curves as well.
    if (!MeasuresOwnGaps())
      own += mergesEdgeCurves_ ? edgeCurve->GetMaxGap() : 0;
    else if (!isMeasured)
      own += VekEdgeCurveGapUtil::ComputeMaxGap(edgeCurve);
  }
  const std::unique_ptr<VekSetOfPointsMapX> map = CreateMap(confusionGap);
  const double measured = map->ComputeMaxGap();
  // With a gap of 0.01 and own gaps of 0.002, curves measured 0.013 apart are refused, if Epsg is
  // below 0.001.
  if (extremityTest_ && measured > gap + own + GetModelTolerance().Epsg()) {
    diagnostic_ = 1;
    return false;
  }
  gap_ = std::max(measured, confusionGap);
  // result_ stays null here, and the own gaps are left out of gap_; GetMapX works only after this
  // exit.
  if (onlyMeasures_) return true;
  if (merged_[0].curve == merged_[1].curve && mergesEdgeCurves_) {
    result_ = merged_[0].edgeCurve;
    gap_ = result_->GetMaxGap();
    return true;
  }
  // With measured 0.003, gap 0.01, confusionGap 0.004 and own 0.002 this gives 0.012 where the
  // tried gap counts, else 0.006.
  gap_ = std::max(measured, (mergesEdgeCurves_ && !detectsInvalid_ && !MeasuresOwnGaps() ? gap : confusionGap) + own);
  if (invertsMapping_ && !mergesEdgeCurves_ && !MeasuresOwnGaps() &&
      level >= VekOzmVersionLevel_EdgeCurveComputation_MergedCurveVariants)
    map->Invert();
  VekGeoFactoryProtected* maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  if (!maker) VekFatalError("AssertionFailed:pFactoryProtectedItf != NULL", __FILE__, __LINE__);
  const VekMapX* maps[] = {map.get()};
  result_ = maker->CreateMergedCurve(1, maps, gap_);
  return true;
}

std::unique_ptr<VekSetOfPointsMapX> VekEdgeCurveComputationCx2::CreateMap(double gap) const {
  const auto& [first, second] = merged_;
  return std::make_unique<VekSetOfPointsMapX>(first.curve, first.start, first.end, second.curve, second.start,
                                              second.end, gap, &mapping_);
}

// --- Results

bool VekEdgeCurveComputationCx2::IsMergedCurveComputed(double& gap) const {
  gap = isComputed_ ? gap_ : -1.0;
  return isComputed_;
}

VekMapX* VekEdgeCurveComputationCx2::GetMapX() {
  if (!HasMapping()) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Curve", "GetMapX");
  std::unique_ptr<VekMapX> map = CreateMap(gap_);
  // Simplify may return the map itself or another one. In the first case release keeps it alive
  // for the caller; in the second the unsimplified map is deleted on return.
  VekMapX* const simple = map->Simplify();
  if (simple == map.get()) return map.release();
  return simple;
}
