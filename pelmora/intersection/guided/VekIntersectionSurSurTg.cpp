// The options of a tangent intersection, its inits and its results.

#include "pelmora/intersection/VekIntersectionSurSurTg.h"

#include <algorithm>

#include "VekContactLine.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathVector.h"
#include "VekMoveAcross.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurSurTgState.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/intersection/VekBiPCrvSmoothSharpFuncX.h"

// --- The record

VekSurSurPair& VekSurSurTgState::RequirePair(VekGeoFactory* factory) {
  // The pair is built on first demand and then shared. Its domain depends on the threshold and on
  // the extrapolation, so the setters of both drop it.
  if (pair) return *pair;
  VekSurLimits domain[2] = {limits[0], limits[1]};
  // The guides are sampled only with extrapolation on. One station where the surfaces cross is
  // enough to keep both to the given limits.
  const bool isWider = isExtrapolated && TouchAllAlong();
  for (int i = 0; i < 2 && isWider; ++i) surfaces[i]->GetMaxLimits(domain[i]);
  pair = std::make_shared<VekSurSurPair>(factory, configuration.Get(), surfaces, domain);
  return *pair;
}

// Built once and never dropped here, since no setter changes the guides, their limits or the
// orientation.
VekGuidePair& VekSurSurTgState::RequireGuides() {
  if (pairOfGuides) return *pairOfGuides;
  double bounds[4];
  for (int i = 0; i < 2; ++i) guideLimits[i].GetExtremities(bounds[2 * i], bounds[2 * i + 1]);
  // Station 0 must pair the start of the first guide with the opposite end of the second. If the
  // second gives 0 and 5, the swap makes it run from 5 down to 0.
  if (orientation == -1) std::swap(bounds[2], bounds[3]);
  pairOfGuides = std::make_unique<VekGuidePair>(guides, bounds);
  return *pairOfGuides;
}

// Tries stations 0, 0.02, 0.04 and so on up to 1, both ends included, and stops at the first that
// is sharp.
bool VekSurSurTgState::TouchAllAlong() {
  const VekGuidePair& along = RequireGuides();
  const VekTolerance& tolerance = surfaces[0]->GetToleranceObject();
  const VekBiPCrvSmoothSharpFuncX sharpness(configuration.Get(), guides, along.GetBounds(), threshold, tolerance);
  for (int i = 0; i <= VekGuidePair::kSamples; ++i)
    if (sharpness.Eval(double(i) / VekGuidePair::kSamples) > tolerance.RelativeEpsilon()) return false;
  return true;
}

// The first uncut curve of this kind, or null. Parts cut at singular points are passed over even
// if their kind fits.
VekSurSurTgResultCurve* VekSurSurTgState::FindCurve(VekSurSurTgResultCurve::Kind kind) const {
  for (size_t i = 0; i < curves.size(); ++i)
    if (GetCurve(i)->GetResultKind() == kind && GetCurve(i)->GetCutCount() == 0) return GetCurve(i);
  return nullptr;
}

// Where several inits share a position, the first one is found; -1 means none. The older rule in
// ValidateInputs rests on this.
int VekSurSurTgState::FindInit(short guidePosition) const {
  for (size_t i = 0; i < inits.size(); ++i)
    if (inits[i].guidePosition == guidePosition) return static_cast<int>(i);
  return -1;
}

// Fills four numbers in the order u1, v1, u2, v2, the form in which the pair takes a place.
void VekSurSurTgState::GetPlace(const VekSurSurTgInit& init, double* x) const {
  for (int i = 0; i < 2; ++i) init.onSurface[i].GetParams(x[2 * i], x[2 * i + 1]);
}

// --- Before a run

VekIntersectionSurSurTg::VekIntersectionSurSurTg(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekSurface* first, VekSurface* second, const VekPCurve* guide1,
                                                 const VekPCurve* guide2, const VekSurLimits& limits1,
                                                 const VekSurLimits& limits2, const VekCrvLimits& guideLimits1,
                                                 const VekCrvLimits& guideLimits2, short orientation)
    : VekGeoOperator(factory), state_(std::make_unique<VekSurSurTgState>()) {
  VekSurSurTgState& state = *state_;
  state.configuration = VekConfigurationRef(configuration);
  state.surfaces[0] = first, state.surfaces[1] = second;
  state.guides[0] = guide1, state.guides[1] = guide2;
  state.limits[0] = limits1, state.limits[1] = limits2;
  state.guideLimits[0] = guideLimits1, state.guideLimits[1] = guideLimits2;
  state.orientation = orientation;
  // Sets the quality tolerance as well. Without a factory both keep what the state began with.
  if (factory) SetInputTol(factory->GetResolution(0));
  // Only a default: MayTryAgain can change it, and a replay puts the recorded choice in its place.
  state.mayTryAgain = GetOzmLevel(configuration, "VekIntersectionSurSurTg::VekIntersectionSurSurTg") >=
                      VekOzmVersionLevel_IntersectionSurSurTg_MultiSolution;
  for (int i = 0; i < 2; ++i) {
    state.locked[i] = state.surfaces[i], state.locked[2 + i] = state.guides[i];
    if (state.limits[i].GetState()) state.limits[i] = state.surfaces[i]->GetLimits();
    // Limits may exceed a guide by rounding.
    const VekCrvLimits own = state.guides[i]->GetLimits(), most = state.guides[i]->GetMaxLimits();
    VekCrvLimits& used = state.guideLimits[i];
    // Empty limits stand for the whole guide. They then equal its own limits, so the checks below
    // find nothing to change.
    if (used.IsEmpty()) used = own;
    // The sign makes "beyond" mean outwards at either end: 10.2 against a high end of 10 gives
    // 0.2, and -0.1 against a low end of 0 gives 0.1. The excess must also be longer in space than
    // the resolution, so a tiny one is left as it is.
    const auto isBeyond = [&](const VekCrvLimits& limits, bool isHigh) {
      const VekCrvParam &end = isHigh ? used.GetHigh() : used.GetLow(),
                        &there = isHigh ? limits.GetHigh() : limits.GetLow();
      return (end.GetParam() - there.GetParam()) * (isHigh ? 1 : -1) > 0 &&
             state.guides[i]->EvalPoint(end).DistanceTo(state.guides[i]->EvalPoint(there)) >
                 state.surfaces[i]->GetToleranceObject().Resolution();
    };
    // Limits may pass the guide's own ones as long as they stay within its greatest ones. If one
    // end passes both, the two ends go back to the guide's own.
    for (const bool isHigh : {false, true})
      if (isBeyond(own, isHigh) && isBeyond(most, isHigh)) used = own;
  }
}

VekIntersectionSurSurTg::~VekIntersectionSurSurTg() {
  state_.reset();                                   // curves remove the geometry that nobody kept
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of the surfaces
}

VEK_CLASS_RECORD(VekIntersectionSurSurTg, VekGeoOperator)

void VekIntersectionSurSurTg::SetInputTol(double tolerance) {
  // The quality tolerance follows the input tolerance, so a different one must be set afterwards.
  // Setting quality 0.1 and then input 0.01 leaves both at 0.01.
  state_->inputTolerance = state_->qualityTolerance = tolerance;
}
void VekIntersectionSurSurTg::SetQualityTol(double tolerance) { state_->qualityTolerance = tolerance; }
void VekIntersectionSurSurTg::SetThreshold(double sine) { state_->threshold = sine, state_->pair.reset(); }
void VekIntersectionSurSurTg::SetExtrapolation(bool on) { state_->isExtrapolated = on, state_->pair.reset(); }
void VekIntersectionSurSurTg::SetExtrapolationValue(double length) { state_->extrapolation = length; }
void VekIntersectionSurSurTg::SetReconverge(bool on) { state_->reconverges = on; }
void VekIntersectionSurSurTg::SetRelimitMode(short mode) { state_->relimitMode = mode; }
void VekIntersectionSurSurTg::SetRespectShapeOut(bool on) { state_->respectsShapeOut = on; }
void VekIntersectionSurSurTg::SetCheckSurfsOverlap(bool on) { state_->checksOverlap = on; }
void VekIntersectionSurSurTg::SetArtificialIndices(const short indices[2]) {
  if (!VekReportMissingItems(2, indices)) std::copy_n(indices, 2, state_->artificial);
}
void VekIntersectionSurSurTg::MayTryAgain(bool on) { state_->mayTryAgain = on; }

// --- Inits

void VekIntersectionSurSurTg::SetInit(short end, const VekSurParam& onFirst, const VekSurParam& onSecond) {
  // Inits are given either by end or as a list. The first call settles the style, and a call of
  // the other kind changes nothing.
  if (state_->style != VekSurSurTgState::None && state_->style != VekSurSurTgState::Ends) return VekOzmnull();
  state_->style = VekSurSurTgState::Ends;
  VekSurSurTgState::EndInit& init = state_->ends[end != 0];
  init.isSet = true, init.onSurface[0] = onFirst, init.onSurface[1] = onSecond;
}

void VekIntersectionSurSurTg::SetInitType(short end, short type) {
  if (state_->style != VekSurSurTgState::None && state_->style != VekSurSurTgState::Ends) return VekOzmnull();
  state_->style = VekSurSurTgState::Ends;
  state_->ends[end != 0].type = type;
}

// Returns the place of the init in the list, which is also the number under which
// GetAllInitsCrossed reports it, or -1 if inits were already given by end.
short VekIntersectionSurSurTg::SetInit(const VekSurParam& onFirst, const VekSurParam& onSecond, short guidePosition,
                                       short kind, const VekCrvParam& onGuide1, const VekCrvParam& onGuide2) {
  if (VekReportIf(state_->style != VekSurSurTgState::None && state_->style != VekSurSurTgState::List)) return -1;
  state_->style = VekSurSurTgState::List;
  VekSurSurTgInit init{{onFirst, onSecond}, guidePosition, kind};
  // The guide parameters are kept only for a kind that knows them; for the others the arguments
  // are ignored.
  if (init.KnowsGuides()) init.onGuide[0] = onGuide1, init.onGuide[1] = onGuide2;
  state_->inits.push_back(init);
  return static_cast<short>(state_->inits.size() - 1);
}

short VekIntersectionSurSurTg::SmoothSharpStatus(short end) const {
  double value = 0;
  return SmoothSharpStatus(end, value);
}

// 1 where the surfaces cross at this end, 0 where they touch. A value of up to the relative
// epsilon still counts as touching. Any end but 0 means station 1.
short VekIntersectionSurSurTg::SmoothSharpStatus(short end, double& value) const {
  const double* const bounds = state_->RequireGuides().GetBounds();
  const VekTolerance& tolerance = GetModelTolerance();
  value = VekBiPCrvSmoothSharpFuncX(state_->configuration.Get(), state_->guides, bounds, state_->threshold, tolerance)
              .Eval(end != 0 ? 1. : 0.);
  return value > tolerance.RelativeEpsilon();
}

// Judges a single place by its normals, without the guides. Where one surface has no normal the
// answer is 0, so ValidateInit goes on to treat the place as a contact.
short VekIntersectionSurSurTg::SmoothSharpStatus(const VekSurParam params[2], double threshold) const {
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i)
    if (!state_->surfaces[i]->EvalNormal(params[i], normals[i])) return 0;
  // For unit normals 30 degrees apart the sine is 0.5; with a threshold of 0.1 that leaves 0.4,
  // hence 1. A threshold of zero or less means the stored one.
  const double sine = (normals[0] ^ normals[1]).Norm() - (threshold > 0 ? threshold : state_->threshold);
  return sine > GetModelTolerance().RelativeEpsilon();
}

// The status is made of bits: 1 valid, 2 moved, 4 no place on the curve near enough, 8 a touching
// init at an end where the surfaces cross. So 3 is valid after a move, while 2 alone was moved but
// still has too wide a gap.
int VekIntersectionSurSurTg::CheckAndReconvergeInit(VekSurParam& onFirst, VekSurParam& onSecond, short guidePosition,
                                                    short force) {
  VekSurParam params[2] = {onFirst, onSecond};
  int status = 0;
  if (ValidateInit(params, guidePosition, true, force == 1, status) == 0) status |= 1;
  // The caller's parameters change only after a move; an init refused with 4 comes back as it was.
  if (status & 2) onFirst = params[0], onSecond = params[1];
  return status;
}

int VekIntersectionSurSurTg::CheckAndReconvergeInit(short end, short isMissing, VekSurParam& onFirst,
                                                    VekSurParam& onSecond) {
  // The end of a contact needs an init, that of a crossing does without.
  if (isMissing) return SmoothSharpStatus(end) == 0 ? 0 : 1;
  // The position is 0 or 1 here, so the leniency for inner inits does not apply.
  return CheckAndReconvergeInit(onFirst, onSecond, end != 0, 0);
}

// 0: valid. Where the surfaces cross, an init can be moved onto the curve; where they touch, it can only be judged by
// the gap, and by the place that the guides have there.
int VekIntersectionSurSurTg::ValidateInit(VekSurParam params[2], short guidePosition, bool isMoved, bool isForced,
                                          int& status) {
  VekSurSurTgState& state = *state_;
  const VekSurSurPair& pair = state.RequirePair(GetFactory());
  const int level = GetOzmLevel(state.configuration.Get(), "VekIntersectionSurSurTg::ValidateNewStyleInit");
  // Other positions, such as -1 for an inner init, are neither sharp nor smooth; the normals at
  // the init alone decide for them.
  const bool isAtEnd = guidePosition == 0 || guidePosition == 1;
  const bool isEndSharp = isAtEnd && SmoothSharpStatus(guidePosition) == 1, isEndSmooth = isAtEnd && !isEndSharp;
  double x[4], y[4];
  for (int i = 0; i < 2; ++i) params[i].GetParams(x[2 * i], x[2 * i + 1]);
  std::copy_n(x, 4, y);
  // Takes whatever y holds when it is called, so it may run only once y has its final place.
  const auto move = [&] {
    for (int i = 0; i < 2; ++i) params[i] = pair.CreateParam(i, y);
    status |= 2;
  };
  // An end that the guides show as a contact skips this branch, even if the normals at the init
  // itself would count as crossing.
  if (!isEndSmooth && SmoothSharpStatus(params, 0) == 1) {
    if (!VekMoveAcross(pair, y).IsConverged()) {
      status |= 4;
      return 1;
    }
    const double distance = pair.EvalPoint(x).DistanceTo(pair.EvalPoint(y));
    // With nothing to be moved, newer levels accept an init from which the curve can be reached,
    // however far off; older ones refuse it beyond the resolution.
    if (!isMoved)
      return level < VekOzmVersionLevel_IntersectionSurSurTg_GuideLimitsAtInit && distance > pair.resolution;
    const bool isInner = guidePosition == -1;
    // With reconvergence on, input tolerance 0.01 and resolution 0.001, an inner init that is
    // 0.005 off is allowed, while one at an end is not unless forced.
    const double allowed = isInner && state.reconverges && level >= VekOzmVersionLevel_SurSurTg_ReconvergeInits_InputTol
                               ? std::max(state.inputTolerance, pair.resolution)
                               : pair.resolution;
    // From the loop level on, an inner init is moved over any distance, as a forced one is at
    // every level.
    if (distance > allowed && !isForced && !(isInner && level >= VekOzmVersionLevel_SurSurTg_Loop)) {
      status |= 4;
      return 1;
    }
    // An init that is already in place keeps its parameters exactly, and bit 2 stays clear.
    if (distance > 0) move();
    return 0;
  }
  if (isEndSharp) {
    status |= 8;
    return 0;
  }
  if (isMoved && level >= VekOzmVersionLevel_SurSurTg_Offset_New_Interface) {
    const VekContactLine line(pair, state.RequireGuides(), state.threshold,
                              std::max(state.qualityTolerance, pair.resolution));
    const VekMathPoint place = pair.EvalPoint(x);
    // Find must come first, as it puts the new place into y. The move counts only if the gap does
    // not grow and the place stays within tolerance; otherwise the init is judged where it was.
    if (line.Find(state.RequireGuides().FindStation(place), y) && pair.ComputeGap(y) <= pair.ComputeGap(x) &&
        pair.EvalPoint(y).DistanceTo(place) <= std::max(state.inputTolerance, pair.resolution)) {
      move();
      // The last check has to judge the moved place, not the given one.
      std::copy_n(y, 4, x);
    }
  }
  return pair.ComputeGap(x) > std::max(state.inputTolerance, pair.resolution);
}

bool VekIntersectionSurSurTg::ValidateInputs() {
  VekSurSurTgState& state = *state_;
  const bool isRecent =
      GetOzmLevel(state.configuration.Get(), "VekIntersectionSurSurTg::ValidateInput") >= VekOzmVersionLevel_SurSurTg2;
  // Under the older rule, inits at positions 0, -1, 0, 1 have only the first and the last checked.
  // The inner one is looked up as position 0, which never finds it.
  for (size_t i = 0; i < state.inits.size(); ++i) {
    // The older rule checks only the first init at each end.
    if (!isRecent && state.FindInit(std::max<short>(state.inits[i].guidePosition, 0)) != static_cast<int>(i)) continue;
    int status = 0;
    // Copies, so that the stored inits stay as given.
    VekSurParam params[2] = {state.inits[i].onSurface[0], state.inits[i].onSurface[1]};
    if (ValidateInit(params, state.inits[i].guidePosition, false, false, status) != 0) return false;
  }
  for (short end = 0; end < 2; ++end) {
    const auto count =
        std::ranges::count_if(state.inits, [&](const VekSurSurTgInit& init) { return init.guidePosition == end; });
    // An end in contact needs exactly one init, or at least one under the older rule. An end where
    // the surfaces cross may have any number.
    if (SmoothSharpStatus(end) == 0 && (isRecent ? count != 1 : count == 0)) return false;
  }
  return true;
}

// --- Results

bool VekIntersectionSurSurTg::HasPossibleSolution() const { return !state_->curves.empty(); }
void VekIntersectionSurSurTg::BeginningEdge() { state_->curve = -1; }
bool VekIntersectionSurSurTg::NextEdge() {
  // At the last curve the position stays, so GetResultCurve goes on giving that one.
  if (state_->curve + 1 >= static_cast<int>(state_->curves.size())) return false;
  ++state_->curve;
  return true;
}

VekSurSurTgResultCurve* VekIntersectionSurSurTg::GetResultCurve(bool keep) {
  // Null until NextEdge has been called after BeginningEdge.
  if (state_->curve < 0) return nullptr;
  VekSurSurTgResultCurve* const curve = state_->GetCurve(static_cast<size_t>(state_->curve));
  // Gives the caller a use of its own, apart from that of this operator.
  if (keep) curve->IncrementUseCount();
  return curve;
}

VekEdgeCurve* VekIntersectionSurSurTg::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  start = end = nullptr;
  // Finds only a single main curve. Where there are two solutions, of the kinds MainEdgeMulti1 and
  // MainEdgeMulti2, both ends and the result are null.
  VekSurSurTgResultCurve* const curve = state_->FindCurve(MainEdge);
  if (!curve) return nullptr;
  curve->GetEdgePoints(start, end);
  return curve->GetEdgeCurve(1);
}

void VekIntersectionSurSurTg::GetAllInitsCrossed(VekMathSetOfLongs& inits, VekMathSetOfLongs& alongTheCurve) {
  inits.Reset();
  if (GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurTg::GetAllInitsCrossed") <
      VekOzmVersionLevel_IntersectionSurSurTg_InitClassification)
    return;
  for (size_t i = 0; i < state_->inits.size(); ++i) {
    if (!state_->inits[i].isCrossed) continue;
    // An init crossed along the curve goes into both sets; one merely crossed goes into this one
    // only.
    inits.AddElement(static_cast<int>(i));
    if (state_->inits[i].isCrossedAlong) alongTheCurve.AddElement(static_cast<int>(i));
  }
}
