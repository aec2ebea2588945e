// The part of a guided intersection that runs along guides, where the surfaces touch.

#include <algorithm>

#include "VekFactoryTools.h"
#include "VekMathVector.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSetOfCrvParams.h"
#include "VekSurSurInits.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurTg.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

// Takes pairs of guide curves from the caller and runs a tangent intersection along each, before
// any search for crossings. The setters only record guides, limits and tolerances in the shared
// inits_. RunSurSurTg does the work later: it resets the contact marks, picks the hook by the
// version level, and lets the hooks store their curves in state_. Each hook turns guide ends and
// starting points into inits for an operator, checks them, runs it, and renumbers its curves from
// the operator's positions to the caller's ranks. The marks then tell RunSurSurTg whether starting
// points are left over.
VekIntersectionSurSurWithInits::~VekIntersectionSurSurWithInits() = default;

// Tolerance, quality and retry are shared by all pairs and come from the first one; what later
// calls pass for them is ignored. A null quality falls back to the tolerance, and a retry of -1
// keeps the value already set. The returned reference points into the vector of guides, so the
// next call may invalidate it.
VekSurSurGuides& VekIntersectionSurSurWithInits::AddGuides(VekPCurve* const curves[2],
                                                           const VekCrvLimits* const limits[2], short orientation,
                                                           double tolerance, const double* qualityTolerance,
                                                           short retry) {
  VekSurSurInits& in = *inits_;
  if (in.guides.empty()) {
    in.guideTolerance = tolerance;
    in.guideQuality = qualityTolerance ? *qualityTolerance : tolerance;
    if (retry != -1) in.guideRetry = retry;
  }
  VekSurSurGuides& guides = in.guides.emplace_back();
  guides.orientation = orientation;
  // -1 matches no rank, so without further data neither end has a starting point.
  guides.ends[0] = guides.ends[1] = -1;
  for (int i = 0; i < 2; ++i) {
    guides.curves[i] = curves[i];
    guides.limits[i] = limits[i] ? *limits[i] : curves[i]->GetLimits();
  }
  return guides;
}

void VekIntersectionSurSurWithInits::UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond,
                                                     const VekCrvLimits* limits1, const VekCrvLimits* limits2,
                                                     short orientation, double tolerance, short start, short end,
                                                     const double* qualityTolerance, short retry) {
  if (VekReportMissing(onFirst, onSecond)) return;
  // One flag serves all pairs: the last call decides whether SurSurTgHook reads lists or derives
  // the inits from the ends.
  inits_->hasLists = false;
  VekPCurve* const curves[2] = {onFirst, onSecond};
  const VekCrvLimits* const limits[2] = {limits1, limits2};
  VekSurSurGuides& guides = AddGuides(curves, limits, orientation, tolerance, qualityTolerance, retry);
  guides.ends[0] = start, guides.ends[1] = end;
}

// Here the starting points come as parallel lists: entry i of starts, kinds and both parameter
// sets describes one init. Ranks are stored unchecked; SurSurTgHook drops those out of range.
void VekIntersectionSurSurWithInits::UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond,
                                                     const VekCrvLimits* limits1, const VekCrvLimits* limits2,
                                                     short orientation, double tolerance,
                                                     const double* qualityTolerance, const VekMathSetOfLongs* starts,
                                                     const VekMathSetOfLongs* kinds, const VekSetOfCrvParams* onGuide1,
                                                     const VekSetOfCrvParams* onGuide2, short retry) {
  if (VekReportMissing(onFirst, onSecond)) return;
  if (!starts || !kinds || !onGuide1 || !onGuide2) return VekOzmnull();
  inits_->hasLists = true;
  VekPCurve* const curves[2] = {onFirst, onSecond};
  const VekCrvLimits* const limits[2] = {limits1, limits2};
  VekSurSurGuides& guides = AddGuides(curves, limits, orientation, tolerance, qualityTolerance, retry);
  for (int i = 0; i < starts->GetNumberOfElements(); ++i) {
    VekSurSurGuides::Init init{starts->GetElement(i), static_cast<short>(kinds->GetElement(i))};
    // Kinds from -2 to 2 have a place on the guides, so their parameters are read. For other kinds
    // the parameter sets are not consulted at entry i.
    if (init.kind > -3 && init.kind < 3) init.onGuide[0] = onGuide1->Get(i), init.onGuide[1] = onGuide2->Get(i);
    guides.inits.push_back(init);
  }
}

namespace {

// The starting points at the ends of guides without a list.
std::vector<VekSurSurGuides::Init> ListInits(const VekSurSurGuides& guides, int count) {
  std::vector<VekSurSurGuides::Init> inits;
  for (int i = 0; i < count; ++i) {
    const bool isStart = i == guides.ends[0], isEnd = i == guides.ends[1];
    VekSurSurGuides::Init init{i, static_cast<short>(isStart ? -1 : isEnd ? 1 : 3)};
    for (int side = 0; side < 2 && (isStart || isEnd); ++side) {
      // Orientation -1 means that the second guide runs against the first, so its limits swap. The
      // start then lies at the low limit of the first guide and the high limit of the second; the
      // end is the other way round.
      const bool isHigh = isEnd != (side == 1 && guides.orientation == -1);
      init.onGuide[side] = isHigh ? guides.limits[side].GetHigh() : guides.limits[side].GetLow();
    }
    inits.push_back(init);
  }
  return inits;
}

// A stretch beyond the guides begins at their end, whether there is a starting point or not. `added`: the numbers of
// the new ones at the start and the end; -1: none.
void AddMissingEnds(const VekSurSurGuides& guides, std::vector<VekSurSurGuides::Init>& inits, short added[2]) {
  // Kind 2 * end is a point beyond that end. With an init of kind 2 but none of kind 1, one of
  // kind 1 is appended at the end limits; with both present, nothing changes.
  for (const short end : {short{-1}, short{1}}) {
    const auto find = [&](short kind) {
      return std::ranges::find_if(inits, [&](const auto& init) { return init.kind == kind; });
    };
    if (find(static_cast<short>(2 * end)) == inits.end() || find(end) != inits.end()) continue;
    VekSurSurGuides::Init init{-1, end};
    for (int side = 0; side < 2; ++side) {
      const bool isHigh = (end == 1) != (side == 1 && guides.orientation == -1);
      init.onGuide[side] = isHigh ? guides.limits[side].GetHigh() : guides.limits[side].GetLow();
    }
    // This is a position in inits, not a rank, so no element before it may be removed or moved
    // afterwards.
    added[end == 1] = static_cast<short>(inits.size());
    inits.push_back(init);
  }
}

// The sine of the angle at which the surfaces meet.
double EvalSine(VekSurface* const surfaces[2], const VekSurParam* params) {
  VekMathVector normals[2];
  for (int side = 0; side < 2; ++side) surfaces[side]->EvalNormal(params[side], normals[side]);
  return (normals[0] ^ normals[1]).Norm();
}

// Gives the starting points to an intersection along guides. False when one of them is not good for it: `threshold`
// then grows to the one with which it may be.
bool SetInits(VekIntersectionSurSurTg& op, VekSurface* const surfaces[2], const VekSurSurGuides& guides,
              const std::vector<VekSurSurGuides::Init>& inits, const VekSetOfSurParams* starts, const short added[2],
              double& threshold) {
  constexpr double kMore = 1.5, kLeast = 0.005;
  bool isAccepted = true;
  for (const auto& init : inits) {
    VekSurParam params[2];
    for (int side = 0; side < 2; ++side)
      if (init.start >= 0)
        params[side] = starts[side].Get(init.start);
      else
        guides.curves[side]->GetSurParam(init.onGuide[side], params[side]);
    // The operator numbers the ends 0 and 1; -1 stands for a point that is at neither.
    const short end = init.kind == -1 ? 0 : init.kind == 1 ? 1 : -1;
    const int status = op.CheckAndReconvergeInit(params[0], params[1], end, added[end == 1] >= 0 && end >= 0);
    // Bit 1 must be set and bit 8 clear. One init that fails this rejects the whole set.
    isAccepted &= (status & 1) && !(status & 8);
    // Surfaces that cross at a small angle may touch along inexact guides. Then a larger threshold may work.
    double sine = 0;
    if ((status & 4) && end >= 0) {
      sine = EvalSine(surfaces, params);
    } else if ((status & 8) && end >= 0) {
      op.SmoothSharpStatus(end, sine);
      sine += kLeast;
    }
    // With a sine of 0.02 and a threshold still at -1, 0.03 exceeds 0.005 and becomes the new
    // threshold. A sine of 0.003 gives 0.0045, which is too little, so the threshold stays and the
    // caller gives up.
    if (kMore * sine > std::max(threshold, kLeast)) threshold = kMore * sine;
    op.SetInit(params[0], params[1], end, init.kind, init.onGuide[0], init.onGuide[1]);
  }
  return isAccepted;
}

// Marks the starting points through which curves along guides pass, by their ranks.
void MarkContacts(VekIntersectionSurSurTg& op, VekSurface* const surfaces[2], const VekMathSetOfLongs& ranks,
                  VekSurSurInits& in) {
  VekMathSetOfLongs crossed, along;
  op.GetAllInitsCrossed(crossed, along);
  for (int i = 0; i < crossed.GetNumberOfElements(); ++i) {
    const int passed = crossed.GetElement(i), rank = ranks.GetElement(passed);
    if (rank >= in.GetNumberOfInits()) continue;
    // A crossing goes on beyond the guides, a contact does not.
    const VekSurParam params[2] = {in.params[0].Get(rank), in.params[1].Get(rank)};
    const bool goesOn = along.Find(passed) >= 0 && EvalSine(surfaces, params) > VekSurSurInits::kClearlySharp;
    in.contacts[static_cast<size_t>(rank)] = goesOn ? VekSurSurInits::OnContactGoingOn : VekSurSurInits::OnContact;
  }
}

}  // namespace

// The older rule: one pair of guides, with a starting point for each of its ends. Without these points the guides are
// ignored.
void VekIntersectionSurSurWithInits::SurSurTgHookBetweenTwo() {
  VekSurSurInits& in = *inits_;
  if (in.hasLists || in.guides.size() != 1 || in.GetNumberOfInits() != 2) return;
  const VekSurSurGuides& guides = in.guides.front();
  // Ends given as {1, 0} make first 1 and ranks {1, 0}; {0, 1} and {-1, -1} both give {0, 1}. One
  // fixed end is enough to settle the other, as there are just two points.
  const int first = guides.ends[0] != 1 && guides.ends[1] != 0 ? 0 : 1;
  const int ranks[2] = {first, 1 - first};
  VekSurParam params[2][2];
  for (int end = 0; end < 2; ++end)
    for (int side = 0; side < 2; ++side) params[end][side] = in.params[side].Get(ranks[end]);
  const std::unique_ptr<VekIntersectionSurSurTg> op(VekCreateIntersectionSurSurTg(
      GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], guides.curves[0],
      guides.curves[1], state_->limits[0], state_->limits[1], guides.limits[0], guides.limits[1], guides.orientation));
  if (!op) return;
  op->SetInputTol(in.guideTolerance);
  op->SetExtrapolation(in.isExtrapolated);
  if (in.isExtrapolated && in.extrapolation != 0) op->SetExtrapolationValue(in.extrapolation);
  // Both ends must have bit 1. A failed end asks for the looser threshold only if it has bit 4 and
  // the caller named this very point for it, not if the rank was merely deduced.
  const auto check = [&](bool& mayCrossLess) {
    bool isValid = true;
    for (short end = 0; end < 2; ++end) {
      const int status = op->CheckAndReconvergeInit(end, false, params[end][0], params[end][1]);
      isValid &= status & 1;
      mayCrossLess |= !(status & 1) && (status & 4) && guides.ends[end] == ranks[end];
    }
    return isValid;
  };
  bool mayCrossLess = false;
  // There is one retry, on the same operator, and it must accept both ends.
  if (!check(mayCrossLess)) {
    constexpr double kLooseThreshold = 0.01;
    if (!mayCrossLess) return;
    op->SetThreshold(kLooseThreshold);
    if (!check(mayCrossLess)) return;
  }
  for (short end = 0; end < 2; ++end) op->SetInit(end, params[end][0], params[end][1]);
  op->MayTryAgain(false);
  op->Run();
  VekMathSetOfLongs numbers;
  for (const int rank : ranks) numbers.AddElement(rank);
  while (op->NextEdge()) {
    VekSurSurTgResultCurve* const curve = op->GetResultCurve(true);
    StoreCurveSolution(curve);
    // The curve is still used through this pointer after it was stored, so storing has to keep the
    // object alive.
    curve->RenumberInits(numbers, state_->numberOfIndexes);
    curve->SetHookIndex(0);
  }
}

// One pair of guides. Its curves join the answer, with the ranks of their starting points; ends without one are
// numbered on.
void VekIntersectionSurSurWithInits::SurSurTgHook(size_t index) {
  VekSurSurInits& in = *inits_;
  const VekSurSurGuides& guides = in.guides[index];
  std::vector<VekSurSurGuides::Init> inits = in.hasLists ? guides.inits : ListInits(guides, in.GetNumberOfInits());
  // This must come before AddMissingEnds: the added ends have start -1 and would be erased here,
  // and erasing later would shift the positions kept in artificial.
  std::erase_if(inits, [&](const auto& init) { return init.start < 0 || init.start >= in.GetNumberOfInits(); });
  short artificial[2] = {-1, -1};
  AddMissingEnds(guides, inits, artificial);

  std::unique_ptr<VekIntersectionSurSurTg> op;
  double threshold = -1;
  constexpr int kMostTries = 3;  // the threshold grows twice at most
  bool isAccepted = false;
  for (int attempt = 0; attempt < kMostTries && !isAccepted; ++attempt) {
    // Every attempt gets a new operator, since SetInits hands over its points even when it rejects
    // them.
    op.reset(VekCreateIntersectionSurSurTg(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                           state_->surfaces[1], guides.curves[0], guides.curves[1], state_->limits[0],
                                           state_->limits[1], guides.limits[0], guides.limits[1], guides.orientation));
    if (!op) return;
    op->SetInputTol(in.guideTolerance), op->SetQualityTol(in.guideQuality);
    op->SetExtrapolation(in.isExtrapolated);
    if (in.extrapolation > 0) op->SetExtrapolationValue(in.extrapolation);
    op->SetReconverge(in.converges);
    // -1 leaves the operator at its own threshold on the first attempt.
    if (threshold > 0) op->SetThreshold(threshold);
    const double former = threshold;
    isAccepted = SetInits(*op, state_->surfaces, guides, inits, in.params, artificial, threshold);
    // Without growth another attempt would repeat this one. If a sine of 0.02 raised the threshold
    // to 0.03 and the second attempt finds 0.02 again, it stays at 0.03 and the search ends.
    if (!isAccepted && !(threshold > former)) return;
  }
  if (!isAccepted) return;

  op->SetArtificialIndices(artificial);
  if (in.isOnlyBetweenInits) op->SetRelimitMode(1);
  op->SetCheckSurfsOverlap(in.checksOverlap);
  op->SetRespectShapeOut(in.respectsShapeOut);
  // Other values leave the operator's own setting untouched.
  if (in.guideRetry == 0 || in.guideRetry == 1) op->MayTryAgain(in.guideRetry == 1);
  op->Run();
  if (!op->HasPossibleSolution()) return;
  VekMathSetOfLongs ranks;
  // Ranks follow the order of inits, as the operator counts them. With three starting points, the
  // first added end gets number 3 and the next 4; the counter is shared, so later guides number on
  // from there.
  for (const auto& init : inits) ranks.AddElement(init.start >= 0 ? init.start : state_->numberOfIndexes++);
  while (op->NextEdge()) {
    VekSurSurTgResultCurve* const curve = op->GetResultCurve(true);
    StoreCurveSolution(curve);
    curve->RenumberInits(ranks, state_->numberOfIndexes);
    curve->SetTolerance(in.guideQuality);
    curve->SetHookIndex(static_cast<int>(index));
  }
  MarkContacts(*op, state_->surfaces, ranks, in);
}

// Returns whether the search should go on beyond the guides. The marks are reset before the first
// return, so contacts has one entry per starting point even without guides.
bool VekIntersectionSurSurWithInits::RunSurSurTg() {
  VekSurSurInits& in = *inits_;
  const int n = in.GetNumberOfInits();
  in.contacts.assign(static_cast<size_t>(n), VekSurSurInits::NoContact);
  if (in.guides.empty()) return true;
  if (in.spec == SpecInterOp || in.spec == SpecExtrapol) return false;  // these have no guides
  // Has to precede the hooks, which give out numbers from here on for ends without a starting
  // point.
  state_->numberOfIndexes = n;
  if (GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurWithInits::SurSurTgHook") <
      VekOzmVersionLevel_Offset_XSurTgPCGuideInSmoothContext)
    SurSurTgHookBetweenTwo();
  else
    for (size_t i = 0; i < in.guides.size(); ++i) SurSurTgHook(i);
  // When the guides gave nothing, the search goes on unless only tangent curves are wanted.
  if (state_->curves.empty()) return !in.isOnlyTangent;
  if (GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurWithInits::RunSurSurTg") <
      VekOzmVersionLevel_VekIntersectionSurSurWithInits_ProcessInits_AfterSurSurTg)
    return false;  // once, curves along guides were the whole answer
  const auto left = std::count(in.contacts.begin(), in.contacts.end(), VekSurSurInits::NoContact);
  // A curve between starting points needs two of them, so a single one left is not enough then.
  // With three points and two on contacts, one is left: the search goes on normally, but ends when
  // isOnlyBetweenInits is set.
  return left > (in.isOnlyBetweenInits ? 1 : 0);
}
