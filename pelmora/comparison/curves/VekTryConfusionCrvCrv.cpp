/*
 * Finds the stretches along which two limited curves coincide within a tolerance, and builds edge
 * curves from them on request. Run2 collects contacts, pairs of parameters where an end of one
 * curve lies on the other, groups them into places along the first curve and tries to run from one
 * place to a later one; what succeeds is stored in confusions_. The getters then read the
 * confusion at the cursor current_, which NextConfusion moves. In arrays of two, index 0 belongs
 * to stretches_[0], which may be the caller's second curve after a swap. Several steps depend on
 * the configuration's level.
 */
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekFatalError.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSetOfPointsMapX.h"
#include "VekSimCurve.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/comparison/VekEndsOnCurves.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

void AddPair(VekMathSetOfPointsND& mapping, double on1, double on2) {
  const double pair[2] = {on1, on2};
  mapping.AddPoint(pair);
}

// The pairs from the other curve's point of view, still in the ascending order that edge curves ask for.
VekMathSetOfPointsND Exchange(const VekMathSetOfPointsND& mapping) {
  const int n = mapping.GetNumberOfPoints();
  // Only the ends are compared, so the second parameters have to run one way throughout. The pairs
  // (0, 5), (1, 3) become (3, 1), (5, 0).
  const bool isReversed = n > 1 && mapping[n - 1][1] < mapping[0][1];
  VekMathSetOfPointsND exchanged(2, n);
  for (int i = 0; i < n; ++i) {
    const double* pair = mapping[isReversed ? n - 1 - i : i];
    AddPair(exchanged, pair[1], pair[0]);
  }
  return exchanged;
}

}  // namespace

VekTryConfusionCrvCrv::VekTryConfusionCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

// The stretches keep only the two ends of each range, so whether a range was empty has to be
// remembered apart, in hasNoRange_.
VekTryConfusionCrvCrv::VekTryConfusionCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                             const VekCrvLimits& limits2, double tolerance)
    : VekGeoOperator(factory),
      stretches_{{curve1, limits1.GetLow(), limits1.GetHigh()}, {curve2, limits2.GetLow(), limits2.GetHigh()}},
      configuration_(configuration),
      tolerance_(tolerance),
      hasNoRange_(limits1.IsEmpty() || limits2.IsEmpty()) {}

VekTryConfusionCrvCrv::~VekTryConfusionCrvCrv() = default;

VEK_CLASS_RECORD(VekTryConfusionCrvCrv, VekGeoOperator)

VekSoftwareConfiguration* VekTryConfusionCrvCrv::GetSoftwareConfiguration() const {
  return GetOzmLevel(configuration_.Get(), "VekTryConfusionCrvCrv::GetSoftwareConfiguration") >=
                 VekOzmVersionLevel_TryConfusionCrvCrv_SameCurve_Mapping
             ? configuration_.Get()
             : VekGeoOperator::GetSoftwareConfiguration();
}

// --- The run

void VekTryConfusionCrvCrv::SetParamIncl(const VekCrvParam* on1, const VekCrvParam (*on2)[2], const int* counts,
                                         int n) {
  if (VekReportMissingItems(n, on1, on2, counts)) return;
  contacts_.clear();
  // Each on1[i] is paired with the first counts[i] entries of on2[i], so a count may not exceed 2.
  // Counts of 1 and 2 give three contacts.
  for (int i = 0; i < n; ++i)
    for (int k = 0; k < counts[i]; ++k) contacts_.push_back({on1[i], on2[i][k]});
  // From now on Run2 uses these contacts as they are: it neither searches, nor swaps the curves,
  // nor tries again.
  contactsGiven_ = true;
}

int VekTryConfusionCrvCrv::RunOperator() {
  Run2();
  return 0;
}

void VekTryConfusionCrvCrv::Run2() {
  // A new run forgets the old confusions, with the edge curves remembered in them, and puts the
  // cursor before the first.
  confusions_.clear();
  current_ = -1;
  if (!VekIsGiven(stretches_[0].curve) || !VekIsGiven(stretches_[1].curve)) return VekOzmnull();
  VekRequireFinite(*this, "VekCrvParam", stretches_[0].start, stretches_[0].end, stretches_[1].start, stretches_[1].end,
                   tolerance_);
  if (hasNoRange_) return;
  const short level = static_cast<short>(GetOzmLevel(configuration_.Get(), "VekTryConfusionCrvCrv::RunOperator"));
  if (stretches_[0].curve == stretches_[1].curve) return RunOnSameCurve(level);
  // Given contacts name their parameters in the caller's order, so a swap would put them on the
  // wrong curves.
  if (stableReference_ && !contactsGiven_ && IsSecondSmaller()) std::swap(stretches_[0], stretches_[1]);

  const VekLocked<const VekCurve> locked[] = {stretches_[0].curve, stretches_[1].curve};
  // Counts, from 0 to 2, the stretches that VekGetConfusion reports as confused from start to end;
  // it stays 0 for given contacts.
  int shrunk = 0;
  if (!contactsGiven_) {
    if (level >= VekOzmVersionLevel_TryConfusionCrvCrv_GrandeTolerance)
      for (const Stretch& stretch : stretches_)
        shrunk += VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), stretch.start, stretch.end,
                                               stretch.curve, tolerance_, 1) != 0;
    FindContacts(level, shrunk, false);
  }
  TryContacts(shrunk, level);
  // The curves may run together from another place where the same end lies.
  if (confusions_.empty() && !contactsGiven_ && contacts_.size() >= 2) {
    FindContacts(level, shrunk, true);
    TryContacts(shrunk, level);
  }
  if (level >= VekOzmVersionLevel_TryConfusionCrvCrv_GrandeTolerance) RemoveMirrored();
}

void VekTryConfusionCrvCrv::RunOnSameCurve(short level) {
  const VekCurve* curve = stretches_[0].curve;
  Confusion confusion;
  // The overlap of both ranges: 0 to 5 and 3 to 8 give 3 to 5, while ranges that only touch give
  // nothing.
  const VekCrvParam start = std::max(stretches_[0].start, stretches_[1].start),
                    end = std::min(stretches_[0].end, stretches_[1].end);
  if (!(start < end)) return;
  // A cheap estimate goes first: speed times length, squared to save a root. With speed 2, length
  // 3 and tolerance 0.01, 36 exceeds 0.0001 and the second test is not called.
  const double length = end - start;
  // A curve that stands still at the start may leave it after all.
  if (curve->EvalFirstDeriv(start).SquareNorm() * length * length <= tolerance_ * tolerance_ &&
      VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), start, end, curve, tolerance_, 0))
    return;
  for (int i = 0; i < 2; ++i) confusion.start[i] = start, confusion.end[i] = end;
  // Two pairs are enough, for each parameter maps to itself. Below this level there is no mapping,
  // which is why both GetParamMapping methods test for null.
  if (level >= VekOzmVersionLevel_TryConfusionCrvCrv_SameCurve_Mapping) {
    confusion.mapping = std::make_unique<VekMathSetOfPointsND>(2);
    for (const double t : {start.GetParam(), end.GetParam()}) AddPair(*confusion.mapping, t, t);
  }
  confusions_.push_back(std::move(confusion));
}

// Places where an end of one curve lies on the other.
void VekTryConfusionCrvCrv::FindContacts(short level, int shrunk, bool all) {
  contacts_.clear();
  const bool keepsNearer = level >= VekOzmVersionLevel_TryConfusionCrvCrv_IsSmallerCurve;
  const VekCurve* const curves[2] = {stretches_[0].curve, stretches_[1].curve};
  const VekCrvLimits limits[2] = {VekCrvLimits(stretches_[0].start, stretches_[0].end),
                                  VekCrvLimits(stretches_[1].start, stretches_[1].end)};
  // The first flag is off only when a stretch has shrunk and the level is too low for keepsNearer.
  // `all` is set on the second try alone.
  for (const VekEndOnCurve& end : VekFindEndsOnCurves(GetFactory(), configuration_.Get(), curves, limits, tolerance_,
                                                      {shrunk == 0 || keepsNearer, keepsNearer, all}))
    contacts_.push_back({end.on[0], end.on[1]});
}

// The contacts along the first curve, those at one place together: the seam of a closed second curve gives two there,
// and only one of them goes on into the next stretch.
std::vector<std::vector<VekTryConfusionCrvCrv::Contact>> VekTryConfusionCrvCrv::GetPlaces() const {
  std::vector<Contact> sorted = contacts_;
  std::stable_sort(sorted.begin(), sorted.end(), [](const Contact& a, const Contact& b) { return a.on1 < b.on1; });
  std::vector<std::vector<Contact>> places;
  const double resolution = GetModelTolerance().Resolution();
  for (const Contact& contact : sorted) {
    // Compared with the first contact of the place, not the last, so a chain of near contacts
    // cannot stretch a place further and further.
    const bool isSame =
        !places.empty() && VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), places.back().front().on1,
                                                        contact.on1, stretches_[0].curve, resolution, 0);
    if (!isSame) places.emplace_back();
    places.back().push_back(contact);
  }
  return places;
}

void VekTryConfusionCrvCrv::TryContacts(int shrunk, short level) {
  const std::vector<std::vector<Contact>> places = GetPlaces();
  // A stretch may pass a place where an end of one curve only touches the other.
  for (size_t i = 0; i < places.size(); ++i)
    for (const Contact& from : places[i]) {
      bool isFound = false;
      // Once a later place is reached, those beyond it are left to the start from there: with
      // places 0, 1 and 2, success from 0 to 1 means 0 to 2 is not tried from this contact.
      // TryPair stands before the `||`, so all contacts of the reached place still get their turn.
      for (size_t next = i + 1; next < places.size() && !isFound; ++next)
        for (const Contact& to : places[next]) isFound = TryPair(from, to, shrunk, level) || isFound;
    }
}

// Returns whether the curves run together from one contact to the other.
bool VekTryConfusionCrvCrv::TryPair(const Contact& from, const Contact& to, int shrunk, short level) {
  const VekTolerance& model = GetModelTolerance();
  const auto isSame = [&](const VekCrvParam& a, const VekCrvParam& b, double apart) {
    return std::fabs(a - b) <=
           VekGetDefaultTolerance().RelativeEpsilon() * std::max(std::fabs(a.GetParam()), std::fabs(b.GetParam())) +
               apart;
  };
  // A pair that does not move on one of the curves spans no stretch. The relative part of the test
  // allows for rounding that grows with the parameters.
  if (level >= VekOzmVersionLevel_TryConfusionCrvCrv_SameCrvParams &&
      (isSame(from.on1, to.on1, model.Epsg()) || isSame(from.on2, to.on2, model.Epsg())))
    return false;
  CheckInterrupt();
  // A unit of a parameter may be much shorter than one of length, and a curve may stand still at its corners.
  const auto isBeside = [&](int side, const VekCrvParam& a, const VekCrvParam& b) {
    return isSame(a, b, model.Resolution()) ||
           VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), a, b, stretches_[side].curve,
                                        model.Resolution(), 0) != 0;
  };
  for (const Confusion& known : confusions_)  // from a contact that stands twice in its place
    if (isBeside(0, known.start[0], from.on1) && isBeside(1, known.start[1], from.on2) &&
        isBeside(0, known.end[0], to.on1) && isBeside(1, known.end[1], to.on2))
      return true;
  const std::unique_ptr<VekConfusionCrvCrv> op(
      VekCreateConfusion(GetFactory(), configuration_.Get(), stretches_[0].curve, stretches_[1].curve, tolerance_,
                         from.on1, to.on1, from.on2, to.on2, nullptr, nullptr));
  if (!op) return false;
  Confusion confusion{{from.on1, from.on2}, {to.on1, to.on2}, std::make_unique<VekMathSetOfPointsND>(2), 0, nullptr};
  // Has to come before Run, which fills the mapping; op gets a plain pointer, so confusion keeps
  // the set alive until the run is over.
  op->FillParamMapping(confusion.mapping.get());
  if (detectsInvalid_ || (level < VekOzmVersionLevel_ConfusionCrvCrv_CorrectionTest && shrunk == 2))
    op->SetDetectInvalidMergedCurve();
  op->Run();
  if (!op->GetConfusion()) return false;
  confusion.gap = op->GetMaxGap();
  confusions_.push_back(std::move(confusion));
  return true;
}

// Two closed curves so thin that they coincide in both senses: keeps the better one.
void VekTryConfusionCrvCrv::RemoveMirrored() {
  if (confusions_.size() != 2) return;
  // The same ends on the first curve but exchanged ones on the second, such as (0, 0) to (1, 1)
  // beside (0, 1) to (1, 0), mark a mirrored couple. The first stays unless its gap is worse by
  // more than epsilon.
  const Confusion &first = confusions_[0], &second = confusions_[1];
  const double epsilon = GetModelTolerance().Epsg();
  const auto isNear = [&](const VekCrvParam& a, const VekCrvParam& b) { return std::fabs(a - b) < epsilon; };
  if (isNear(first.start[0], second.start[0]) && isNear(first.end[0], second.end[0]) &&
      isNear(first.start[1], second.end[1]) && isNear(first.end[1], second.start[1]))
    confusions_.erase(confusions_.begin() + (first.gap - second.gap <= epsilon ? 1 : 0));
}

bool VekTryConfusionCrvCrv::IsSecondSmaller() const {
  double volume[2];
  for (int i = 0; i < 2; ++i) {
    const VekMathBox box = stretches_[i].curve->GetBoundingBox(VekCrvLimits(stretches_[i].start, stretches_[i].end));
    volume[i] = box.Volume();
  }
  const VekTolerance& model = GetModelTolerance();
  double margin = model.Epsg();
  // Volumes are compared, so the margin is a length cubed: a resolution of 0.001 gives 0.0001
  // cubed, which is 1e-12.
  if (GetOzmLevel(configuration_.Get(), "VekTryConfusionCrvCrv::RunOperator") >=
      VekOzmVersionLevel_XScale_Geometry_R28_SP1)
    margin = std::pow(0.1 * model.Resolution(), 3);
  // Near ties leave the order alone, and after a swap the answer is false, so the curves are not
  // exchanged twice.
  return volume[1] + margin < volume[0];
}

// --- Results

bool VekTryConfusionCrvCrv::NextConfusion() { return VekGoOn(current_, static_cast<int>(confusions_.size())); }

// Changes the cursor from this level on: a getter called before NextConfusion settles on the first
// confusion. Below it null comes back, and the getters for parameters leave their arguments as
// they were.
VekTryConfusionCrvCrv::Confusion* VekTryConfusionCrvCrv::GetCurrent() {
  if (current_ < 0 && GetOzmLevel(configuration_.Get(), "VekTryConfusionCrvCrv::CheckConfusionIndex") >=
                          VekOzmVersionLevel_TryConfusionCrvCrv_ConfIndex)
    current_ = 0;
  return current_ >= 0 && current_ < static_cast<int>(confusions_.size()) ? &confusions_[static_cast<size_t>(current_)]
                                                                          : nullptr;
}

void VekTryConfusionCrvCrv::GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) {
  if (const Confusion* confusion = GetCurrent()) on1 = confusion->start[0], on2 = confusion->start[1];
}

void VekTryConfusionCrvCrv::GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) {
  if (const Confusion* confusion = GetCurrent()) on1 = confusion->end[0], on2 = confusion->end[1];
}

// Empty limits are set first, so unlike the overload with two parameters this one also gives a
// clear answer without a confusion.
void VekTryConfusionCrvCrv::GetConfusionLimits(const VekCurve* curve, VekCrvLimits& limits) {
  limits.SetEmpty();
  if (!GetCurrent()) return;
  VekCrvParam start, end;
  GetConfusionLimits(curve, start, end);
  limits = VekCrvLimits(start, end, 1);
}

void VekTryConfusionCrvCrv::GetConfusionLimits(const VekCurve* curve, VekCrvParam& start, VekCrvParam& end) {
  const int side = curve != stretches_[0].curve;
  if (const Confusion* confusion = GetCurrent()) start = confusion->start[side], end = confusion->end[side];
}

// The caller owns the new set. Null means a confusion without a mapping; with no confusion at all,
// copy keeps its old value.
void VekTryConfusionCrvCrv::GetParamMapping(VekMathSetOfPointsND*& copy) {
  const Confusion* confusion = GetCurrent();
  if (!confusion) return;
  copy = confusion->mapping ? new VekMathSetOfPointsND(*confusion->mapping) : nullptr;
}

void VekTryConfusionCrvCrv::GetParamMapping(VekMathSetOfPointsND& copy) {
  const Confusion* confusion = GetCurrent();
  if (!confusion) return;
  copy.Reset();
  if (confusion->mapping) copy = *confusion->mapping;
}

VekEdgeCurve* VekTryConfusionCrvCrv::GetEdgeCurve() {
  VekCurve* curve[2] = {stretches_[0].curve, stretches_[1].curve};
  if (VekReportIf(!curve[0] || !curve[1] || !GetFactory())) return nullptr;
  // Goes to the first confusion at any level, which GetCurrent does only from a certain one.
  current_ = std::max(current_, 0);
  Confusion* confusion = GetCurrent();
  if (!confusion || confusion->edgeCurve) return confusion ? confusion->edgeCurve : nullptr;
  if (curve[0] == curve[1] && curve[0]->IsATypeOf(VekEdgeCurve::kType))
    return confusion->edgeCurve = static_cast<VekEdgeCurve*>(curve[0]);
  VekGeoFactoryProtected* maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  if (!maker) VekFatalError("AssertionFailed:pFactoryProtectedItf != NULL", __FILE__, __LINE__);
  if (curve[0] == curve[1]) return confusion->edgeCurve = maker->CreateSimCurve(curve[0]);
  // After a swap in Run2 this is 0; 1 can arise with given contacts, for which Run2 leaves the
  // order.
  const int first = stableReference_ && IsSecondSmaller() ? 1 : 0, second = 1 - first;
  const auto limits = [&](int side) { return VekCrvLimits(confusion->start[side], confusion->end[side], 1); };
  // TryPair gives a mapping at any level, so there is one here; only a curve with itself may lack
  // it, and that case has returned above.
  const VekMathSetOfPointsND pairs = first ? Exchange(*confusion->mapping) : *confusion->mapping;
  // The pairs were found some way apart: between them the edge curve may be less exact than the curves are confused.
  const double gap = std::max(confusion->gap, VekSetOfPointsMapX(curve[first], limits(first), curve[second],
                                                                 limits(second), confusion->gap, &pairs)
                                                  .ComputeMaxGap());
  return confusion->edgeCurve =
             maker->CreateMergedCurve(curve[first], limits(first), curve[second], limits(second), pairs, gap);
}

VekEdgeCurve* VekTryConfusionCrvCrv::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  start = end = nullptr;
  // GetCurrent goes first, so below the level where it settles on the first confusion, nothing is
  // built before NextConfusion has been called.
  VekEdgeCurve* edgeCurve = GetCurrent() ? GetEdgeCurve() : nullptr;
  if (!edgeCurve) return nullptr;
  Confusion& confusion = *GetCurrent();
  VekCurve* curve[2] = {stretches_[0].curve, stretches_[1].curve};
  const auto create = [&](const VekCrvParam(&on)[2]) {
    return curve[0] == curve[1] ? GetFactory()->CreatePointOnEdgeCurve(curve[0], on[0], edgeCurve)
                                : GetFactory()->CreatePointOnEdgeCurve(curve[0], on[0], curve[1], on[1], edgeCurve);
  };
  start = create(confusion.start), end = create(confusion.end);
  if (!start || !end) return edgeCurve;
  VekCrvParam low, high;
  start->GetParam(low), end->GetParam(high);
  // The order on the edge curve decides. With start at 7 and end at 2 the points are exchanged,
  // and the confusion's ends with them, so that the getters agree with the points.
  if (high < low) {
    std::swap(start, end);
    std::swap(confusion.start, confusion.end);
  }
  return edgeCurve;
}
