/*
 * Finds or builds one edge curve that relates all entry curves, starting from merged edge curves
 * given by the caller. Both kinds of input come first. RunOperator then notes for each entry the
 * merged curve that holds it, and keeps an edge curve that already consists of just the entries.
 * GetResult and IsEdgeCurveSimplifiable share ComputeResult, which takes that find or lets Build
 * map the first entry to each of the others. GetPoecs needs the finished result, so it comes last.
 */
#include "pelmora/curve_tools/VekEdgeCrvSimplify.h"

#include <algorithm>
#include <cmath>

#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIdOf.h"
#include "VekIntCurve.h"
#include "VekMathSetOfLongs.h"
#include "VekMergedCurve.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSetOfPointsMapX.h"
#include "VekSimCurve.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekTrace.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekSharedSwitches.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// Meeting this rank ends the search, as nothing can replace such a result.
constexpr int kBestRank = 3;

// Orders the kinds of edge curve when several hold exactly the entries. A kind not named here gets
// 0, which still beats the -1 that bestRank_ starts from, so it is accepted when nothing better
// turns up.
int GetRank(const VekEdgeCurve* curve) {
  return curve->IsATypeOf(VekIntCurve::kType)      ? kBestRank
         : curve->IsATypeOf(VekSimCurve::kType)    ? 2
         : curve->IsATypeOf(VekMergedCurve::kType) ? 1
                                                   : 0;
}

VekEdgeCurve* AsEdgeCurve(VekCurve* curve) {
  return curve && curve->IsATypeOf(VekEdgeCurve::kType) ? static_cast<VekEdgeCurve*>(curve) : nullptr;
}

// Goes down through reference curves until one is not an edge curve itself. A null on the way ends
// the loop and is returned.
VekCurve* GetInnerReference(VekCurve* curve) {
  while (VekEdgeCurve* const nested = AsEdgeCurve(curve)) curve = nested->GetRefCurve();
  return curve;
}

VekTrace& GetTrace() {
  // Shared by all operators of the process and made at first use.
  static VekTrace trace("ECSimplDump", "Dump de VekEdgeCrvSimplify", 0, "STDOUT", 1024);
  return trace;
}

}  // namespace

VekEdgeCrvSimplify::VekEdgeCrvSimplify(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : VekOzmOperator(factory), configuration_(configuration) {
  GetTrace().Write("--->VekEdgeCrvSimplify : constructor\n");
}
VekEdgeCrvSimplify::~VekEdgeCrvSimplify() { GetTrace().Write("<---VekEdgeCrvSimplify : destructor\n"); }

const VekString* VekEdgeCrvSimplify::GetOperatorId() { return VekIdOf<"VekEdgeCrvSimplify">(); }
VekGeoOpTimer* VekEdgeCrvSimplify::GetTimer() { return VekTimerOf<"VekEdgeCrvSimplify">(); }

// --- Inputs

void VekEdgeCrvSimplify::AddMergedCurve(VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end) {
  if (VekReportMissing(edgeCurve)) return;
  // The place in this list, counted from 1, is what an entry stores as its position. The order of
  // the calls also matters to the search, which goes through the list from the front.
  merged_.push_back({edgeCurve, VekGivenOrNull(start), VekGivenOrNull(end)});
  // Leaves before the tags are turned into text, so that work is done only for an active trace.
  if (!GetTrace().IsActive()) return;
  const auto tag = [](const VekGeometry* object) { return std::to_string(object ? object->GetPersistentTag() : 0); };
  GetTrace().Write(("VekEdgeCrvSimplify::AddMergedCurve(EC(" + tag(edgeCurve) + "), StartPOEC(" + tag(start) +
                    "), EndPOEC(" + tag(end) + "))\n")
                       .c_str());
}
// The surface plays no part. Position 0 means "not found yet". The first entry added has a special
// role: the others are mapped to it, and the orientation of the result is given relative to it.
void VekEdgeCrvSimplify::AddEntry(VekCurve* curve, VekSurface*) {
  if (!VekReportMissing(curve)) entries_.push_back({curve, 0});
}
// Replaces former entries instead of adding to them. A missing curve is skipped, so fewer than two
// may remain.
void VekEdgeCrvSimplify::SetEntries(VekCurve* curve1, VekSurface* surface1, VekCurve* curve2, VekSurface* surface2) {
  entries_.clear();
  AddEntry(curve1, surface1);
  AddEntry(curve2, surface2);
}

bool VekEdgeCrvSimplify::IsEdgeCurveAlreadySimplified(VekEdgeCurve* edgeCurve, int count, VekPCurve** pcurves) {
  if (VekReportMissing(edgeCurve) || VekReportMissingItems(count, pcurves)) return false;
  // Once the counts agree, it is enough to look up each curve of the edge curve in the array. The
  // order is free, and curves inside a nested edge curve are not looked at: the nested one itself
  // would have to be in the array.
  if (edgeCurve->GetNumberOfCurves() != count) return false;
  for (VekCurve* curve = edgeCurve->GetNextCurve(nullptr); curve; curve = edgeCurve->GetNextCurve(curve))
    if (std::find(pcurves, pcurves + count, curve) == pcurves + count) return false;
  return true;
}

// --- The search

int VekEdgeCrvSimplify::RunOperator() {
  GetTrace().Write("--->VekEdgeCrvSimplify::Run\n");
  // A second run must not see finds of the first: a result left here would make ComputeResult skip
  // Build, and an old position could point to the wrong merged curve.
  result_ = common_ = nullptr;
  bestRank_ = -1;
  for (Entry& entry : entries_) entry.position = 0;
  if (entries_.empty()) return 0;
  for (size_t i = 0; i < merged_.size(); ++i) {
    CheckInterrupt(static_cast<int>(i), static_cast<int>(merged_.size()));
    // Positions start at 1, since 0 stands for "not found". Stopping early loses nothing: the best
    // rank is reached only in an edge curve that holds all entries, so each has its position by
    // then.
    if (SearchPCrvs(merged_[i].curve, static_cast<int>(i) + 1, nullptr) == kBestRank) break;
  }
  // Says whether every entry was met somewhere, not whether a result exists. With positions set
  // and result_ still null, ComputeResult goes on to Build.
  return std::all_of(entries_.begin(), entries_.end(), [](const Entry& entry) { return entry.position != 0; });
}

bool VekEdgeCrvSimplify::SetResult(VekEdgeCurve* edgeCurve) {
  const int rank = GetRank(edgeCurve);
  // Of two edge curves of equal rank, the one met first stays.
  if (rank <= bestRank_) return false;
  bestRank_ = rank;
  result_ = edgeCurve;
  return true;
}

// Looks for the entries in an edge curve and in those inside it, and marks in `parentFound` which it found. Returns the
// best rank met.
int VekEdgeCrvSimplify::SearchPCrvs(VekEdgeCurve* edgeCurve, int position, std::vector<bool>* parentFound) {
  // Starts empty for each edge curve, unlike the positions, which last through the whole run. This
  // is how the code tells "all in this one" from "all found somewhere".
  std::vector<bool> found(entries_.size());
  // Entries that stand together in one edge curve stay there.
  const bool areTogether = std::all_of(entries_.begin(), entries_.end(), [&](const Entry& entry) {
    // Decided before the loop, so entries can still move until they meet. If A was found in merged
    // curve 1 and B in 2, a third one that holds both moves both to 3. From then on they keep 3,
    // even if a later one holds A alone.
    return entry.position != 0 && entry.position == entries_[0].position;
  });
  bool hasNested = false;
  int best = 0;
  for (VekCurve* curve = edgeCurve->GetNextCurve(nullptr); curve; curve = edgeCurve->GetNextCurve(curve)) {
    if (VekEdgeCurve* const nested = AsEdgeCurve(curve)) {
      hasNested = true;
      // The nested search gets the same position, so an entry deep inside counts as found in the
      // outermost merged curve. Its finds are added to `found` here.
      best = std::max(best, SearchPCrvs(nested, position, &found));
      // Returns without filling `parentFound`. That does no harm, since every caller up to
      // RunOperator stops on this rank as well.
      if (best == kBestRank) return best;
      continue;
    }
    for (size_t k = 0; k < entries_.size(); ++k) {
      if (entries_[k].curve != curve) continue;
      found[k] = true;
      if (!areTogether) entries_[k].position = position;
    }
  }
  const bool hasAll = std::find(found.begin(), found.end(), false) == found.end();
  // An edge curve can serve as it is only if it holds the entries directly and nothing else: with
  // two entries, one of three curves is refused. When the reference is forced, the first entry
  // must also be its reference curve.
  if (hasAll && !hasNested && edgeCurve->GetNumberOfCurves() == static_cast<int>(entries_.size()) &&
      !(forcesReference_ && edgeCurve->GetRefCurve() != entries_[0].curve)) {
    SetResult(edgeCurve);
    // SetResult may have refused this one for its rank, so the best rank kept so far is passed up.
    best = std::max(best, bestRank_);
  }
  // The recursion above has already passed here for each nested edge curve, so the outer one is
  // taken only if none inside holds all entries. GetReportForNewEdgeCurve then asks this curve for
  // its mappings and not the whole merged curve.
  if (hasAll && !common_) common_ = edgeCurve;  // inner ones come first
  if (parentFound)
    for (size_t k = 0; k < found.size(); ++k) (*parentFound)[k] = (*parentFound)[k] || found[k];
  return best;
}

// --- The result

VekEdgeCurve* VekEdgeCrvSimplify::GetResult(short* orientation, short* isNew) {
  // The returned flag is not needed, since a failure leaves result_ null. The first call may build
  // the curve; later calls return the same one.
  ComputeResult(orientation, isNew, false);
  return result_;
}
// Takes the path of GetResult in test mode, where Build checks the mappings but makes no result.
bool VekEdgeCrvSimplify::IsEdgeCurveSimplifiable() { return ComputeResult(nullptr, nullptr, true); }

bool VekEdgeCrvSimplify::ComputeResult(short* orientation, short* isNew, bool testOnly) {
  if (orientation) *orientation = 0;
  if (isNew) *isNew = 0;
  if (entries_.empty()) return false;
  if (!result_) {
    if (VekReportMissing(GetFactory())) return false;
    // An entry at position 0 lies in none of the merged curves, or the operator has not run. Build
    // uses positions to find limits, so it must not start.
    if (std::any_of(entries_.begin(), entries_.end(), [](const Entry& entry) { return entry.position == 0; }))
      return false;
    // Reached only while result_ is null. A result found by the search, or built by an earlier
    // call, is therefore reported as not new.
    if (isNew) *isNew = 1;
    const bool isPossible = Build(testOnly);
    if (testOnly || !isPossible) return isPossible;
    // A built curve does not have the sharpness of the merged ones yet. One found by the search
    // skips this step.
    TransferSharpness();
  }
  if (testOnly) return true;
  VekCrvParam start, end;
  VekCurve* const first = entries_[0].curve;
  // Combines the sense of the result on the first entry with the sense in which the merged curve
  // runs along it. If GetOrientation gives 1 and the ends lie at 5 and 2, the merged curve runs
  // backwards and the answer is -1. If the ends cannot be read, it stays 0.
  if (orientation && GetMCrvLimitsOnCrv(entries_[0].position, first, start, end))
    *orientation = static_cast<short>(result_->GetOrientation(first) * (start > end ? -1 : 1));
  if (kVekEdgeCurveDebug) result_->Check();
  return true;
}

bool VekEdgeCrvSimplify::GetMCrvLimitsOnCrv(int position, const VekCurve* curve, VekCrvParam& start,
                                            VekCrvParam& end) const {
  // Positions count from 1, so 0 for an entry not found is turned away here, before it could index
  // the list at -1.
  if (position < 1 || position > static_cast<int>(merged_.size())) return false;
  const auto read = [&](VekPointOnEdgeCurve* Merged::*which, VekCrvParam& param) {
    // The start or end point given with the merged curve decides, if there is one. The pointer to
    // member lets the same steps serve both ends.
    if (const VekPointOnEdgeCurve* const own = merged_[static_cast<size_t>(position - 1)].*which)
      return own->GetParam(curve, param) != 0;
    // Without a point of its own, the first merged curve that owns the curve supplies it. The
    // search fails at once on a merged curve without such a point, even if a later one could
    // answer.
    for (const Merged& merged : merged_) {
      if (VekReportIf(!(merged.*which))) return false;
      if (merged.curve->IsOwning(curve)) return (merged.*which)->GetParam(curve, param) != 0;
    }
    return false;
  };
  return read(&Merged::start, start) && read(&Merged::end, end);
}
bool VekEdgeCrvSimplify::GetMCrvLimitsOnCrv(const Entry& entry, VekCrvLimits& limits) const {
  VekCrvParam start, end;
  if (!GetMCrvLimitsOnCrv(entry.position, entry.curve, start, end)) return false;
  limits = VekCrvLimits(start, end, 1);
  return true;
}

// Makes the result, or only reports whether it can be made.
bool VekEdgeCrvSimplify::Build(bool testOnly) {
  const Entry& first = entries_[0];
  const size_t count = entries_.size();
  VekCrvLimits onFirst;
  // Every mapping is related to this stretch of the first entry, so nothing can be built without
  // it.
  if (!GetMCrvLimitsOnCrv(first, onFirst)) return false;
  // A single entry needs no mapping, and its limits are already known, so the test is settled
  // here.
  if (count == 1) return testOnly || BuildFromOne(onFirst);

  const double resolution = GetFactory()->GetResolution();
  std::vector<Report> reports;
  // Each call below overwrites this. It is read only with two entries, where there is just one
  // call.
  bool isTrivial = false;
  // Each of the other entries is mapped to the first, not to its neighbour: four entries give
  // three mappings that share one curve, which CutToCommonPart relies on.
  for (size_t i = 1; i < count; ++i) {
    const Entry& other = entries_[i];
    VekCrvLimits onOther;
    if (!GetMCrvLimitsOnCrv(other, onOther)) return false;
    Report report = GetReportForNewEdgeCurve(first, other, onFirst, onOther, isTrivial);
    // In a test with two entries the attempt is left out, because its curve would itself be the
    // result; the missing mapping then makes the answer false.
    if (!report && !(testOnly && count == 2)) {
      // No edge curve relates the two, but they may still run together.
      const std::unique_ptr<VekTryConfusionCrvCrv> attempt(VekCreateTryConfusionCrvCrv(
          GetFactory(), configuration_.Get(), first.curve, onFirst, other.curve, onOther, resolution));
      attempt->Run();
      VekEdgeCurve* const confused = attempt->GetEdgeCurve();
      // With two entries the curve from the attempt is already the wanted result, so composing and
      // the checks below are skipped.
      if (count == 2) return result_ = confused, confused != nullptr;
      if (confused) {
        // With more entries only the mapping is of use. It is taken from the helper curve first,
        // and then that curve is removed so that it does not stay in the container.
        report.reset(confused->CreateMapX(first.curve, other.curve));
        GetFactory()->Remove(confused);
      }
    }
    if (!report) return false;
    reports.push_back(std::move(report));
  }
  // With several mappings, each may cover a different stretch of the first entry, while the merged
  // curve needs one that all of them cover. This must come before the check against the curves, as
  // it changes the limits.
  if (count > 2 && !CutToCommonPart(reports)) return false;
  if (!AreReportsOnCurves(reports)) return false;
  if (testOnly) return true;

  std::vector<const VekMapX*> maps;
  for (const Report& report : reports) maps.push_back(report.get());
  // A single mapping brings its own gap. For several, the resolution is passed.
  const double gap = count == 2 ? reports[0]->GetMaxGap() : resolution;
  VekEdgeCurve* const made = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory())
                                 ->CreateMergedCurve(static_cast<int>(maps.size()), maps.data(), gap);
  if (VekReportIf(!made)) return false;
  const double measured = made->ComputeMaxGap();
  // A gap that an edge curve of the same two curves declares stays valid, unless the measured one is larger.
  if (count == 2 && isTrivial) made->SetMaxGap(std::max(gap, measured));
  result_ = made;
  return true;
}

bool VekEdgeCrvSimplify::BuildFromOne(const VekCrvLimits& limits) {
  // Below this level the limits are left unused and only the curve is handed over.
  const bool isCut =
      GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_EdgeCrvSimplify_SimCurveLimitsFomEdgeLimits;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  if (isCut) {
    VekListPtrVekCurve curves;
    VekListPtrVekCrvLimits stretches;
    VekMathSetOfLongs orientations;
    // The list takes a pointer to limits that may be changed, so a local copy is made. It has to
    // live until CreateSimCurve has returned.
    VekCrvLimits stretch(limits);
    curves.Append(entries_[0].curve), stretches.Append(&stretch), orientations.AddElement(1);
    result_ = maker->CreateSimCurve(curves, stretches, orientations, 0);
  } else {
    result_ = maker->CreateSimCurve(entries_[0].curve);
  }
  return result_ != nullptr;
}

// Restricts all reports to the part of the first entry that they share.
bool VekEdgeCrvSimplify::CutToCommonPart(std::vector<Report>& reports) const {
  const VekCurve* const first = entries_[0].curve;
  const VekTolerance& tolerance = GetModelTolerance();
  VekCrvLimits common;
  // Restrict is allowed the largest gap of the merged curves, but at least 100 resolutions: with a
  // resolution of 0.001 that is 0.1, unless a merged curve has more, say 0.25.
  double gap = 100 * tolerance.Resolution();
  for (const Merged& merged : merged_) gap = std::max(gap, merged.curve->GetMaxGap());
  for (size_t i = 0; i < reports.size(); ++i) {
    VekCrvLimits limits;
    reports[i]->GetLimits(first, limits);
    if (i == 0)
      common = limits;
    else if (common.SetToIntersection(limits) != 0)
      return false;
  }
  // The allowed difference grows with the parameter, and the scale keeps it above zero for
  // parameters near 0.
  const auto isEqual = [&](double a, double b) {
    return std::fabs(a - b) <= (std::fabs(a) + tolerance.Scale()) * tolerance.RelativeEpsilon();
  };
  for (const Report& report : reports) {
    VekCrvLimits limits;
    report->GetLimits(first, limits);
    // A mapping that already ends where the common part does is left untouched. With stretches 0
    // to 10 and 2 to 10, the common part is 2 to 10 and only the first is cut.
    if (isEqual(limits.GetLowParam(), common.GetLowParam()) && isEqual(limits.GetHighParam(), common.GetHighParam()))
      continue;
    if (report->Restrict(common, gap, 0) < 0) return false;
  }
  return true;
}

// Whether every report stays where its curves exist.
bool VekEdgeCrvSimplify::AreReportsOnCurves(const std::vector<Report>& reports) const {
  // Needed because GetReportForNewEdgeCurve may have widened the limits of a mapping beyond the
  // end of a curve.
  for (const Report& report : reports) {
    for (VekCurve* const curve : {report->GetRefCurve(), report->GetCurve()}) {
      VekCrvLimits limits;
      report->GetLimits(curve, limits);
      if (!IsLimitsIncluded(limits, curve->GetMaxLimits(), curve)) return false;
    }
  }
  return true;
}

bool VekEdgeCrvSimplify::IsLimitsIncluded(const VekCrvLimits& inner, const VekCrvLimits& outer, VekCurve* curve) const {
  // Parameters alone settle most of the question; the test on points below is made only where they
  // do not.
  const double margin = 10 * GetModelTolerance().Epsg();
  if (outer.IsContaining(inner, margin)) return true;
  const auto isOnePoint = [&](const VekCrvParam& a, const VekCrvParam& b) {
    const std::unique_ptr<VekConfusionPtOnCrvPtOnCrv> confusion(VekCreateConfusion(
        GetFactory(), configuration_.Get(), a, b, curve, GetFactory()->GetResolution(), VekSkillRunNow));
    return confusion && confusion->GetConfusion();
  };
  // An end that lies outside by more than the margin still passes if both parameters give the same
  // point. With an inner low of 0 and an outer low of 0.5, the curve must have one point at 0 and
  // 0.5. Each end is judged by itself.
  return (inner.GetLow() - outer.GetLow() >= -margin || isOnePoint(inner.GetLow(), outer.GetLow())) &&
         (outer.GetHigh() - inner.GetHigh() >= -margin || isOnePoint(inner.GetHigh(), outer.GetHigh()));
}

// The mapping from one entry to another that their edge curve holds, over the stretch at least.
VekEdgeCrvSimplify::Report VekEdgeCrvSimplify::GetReportForNewEdgeCurve(const Entry& a, const Entry& b,
                                                                        const VekCrvLimits& onA,
                                                                        const VekCrvLimits& onB,
                                                                        bool& isTrivial) const {
  isTrivial = false;
  // Entries found in different merged curves have no edge curve in common here. The null sends
  // Build to its attempt by confusion.
  if (a.position != b.position) return nullptr;
  const VekEdgeCurve* const edgeCurve = common_ ? common_ : merged_[static_cast<size_t>(a.position - 1)].curve;
  VekCurve* const reference = GetInnerReference(edgeCurve->GetRefCurve());
  VekCurve* const second = GetInnerReference(edgeCurve->GetNextCurve(edgeCurve->GetRefCurve()));
  Report report;
  // Covers an edge curve whose reference and next curve, followed down to the innermost, are the
  // two entries in either order. Its own mapping can then be used directly instead of composing
  // one.
  if ((reference == a.curve && second == b.curve) || (reference == b.curve && second == a.curve)) {
    // An edge curve has the parameters of its innermost reference curve.
    report.reset(edgeCurve->GetMapX(edgeCurve->GetRefCurve())->Duplicate());
    isTrivial = true;
    // The mapping starts at the reference curve, but callers want it from `a` to `b`. Turning it
    // round and naming new curves is done on a duplicate, so the mapping of the edge curve stays
    // unchanged.
    if (reference != a.curve) report->Invert();
    report->SetCurves(a.curve, b.curve);
    static const bool isGapRenewed = VekSwitchPresent("HMZ_ECG_ECSIMP") || VekSwitchPresent("HMZ_ECG_FIXES");
    if (isGapRenewed) report->ComputeMaxGap();
  } else {
    report.reset(edgeCurve->CreateMapX(a.curve, b.curve));
    if (!report) return nullptr;
  }
  if (const auto* const pairs = dynamic_cast<const VekSetOfPointsMapX*>(report.get())) {
    int senses[2];
    pairs->GetOrientationValidated(senses[0], senses[1]);
    // A sense of 0 on either curve is traced, but the mapping is still used unless the operator is
    // in simulation mode and at the required level or above. Only then is null returned.
    if (senses[0] == 0 || senses[1] == 0) {
      VekOzmOutput& out = VekGetDebugTrace();
      out << " VekEdgeCrvSimplify::GetReportForNewEdgeCurve FAT_Edge_Non_Simplifiable "
          << "\n";
      vekozmerror();
      report->Dump(out);
      if (isSimulation_) {
        out << " VekEdgeCrvSimplify::GetReportForNewEdgeCurve FAT_Edge_Non_Simplifiable Destruction du mapping en mode "
               "Simulation "
            << "\n";
        if (GetOzmLevel(configuration_.Get(), "VekEdgeCrvSimplify::GetReportForNewEdgeCurve") >=
            VekOzmVersionLevel_EdgeCrvSimplify_NotComposeWithTrivial)
          return nullptr;
      }
    }
  }
  // The mapping has to reach both ends of the merged curve: limits of 2 to 5 with a stretch of 1
  // to 4 become 1 to 5. AreReportsOnCurves later checks that this did not leave the curve.
  for (const auto& [curve, stretch] : {std::pair(a.curve, &onA), std::pair(b.curve, &onB)}) {
    VekCrvLimits limits;
    report->GetLimits(curve, limits);
    limits.AddInside(*stretch);
    report->SetLimits(curve, limits);
  }
  return report;
}

// --- What goes with the result

void VekEdgeCrvSimplify::TransferSharpness() {
  // Depending on the level, either the edge curves are passed on as a whole or the loop below
  // copies values pair by pair. Both need result_ to be set.
  if (GetOzmLevel(configuration_.Get(), "") < VekOzmVersionLevel_EdgeCrvSimplify_TransferSharpness_Perfos)
    return ObsoleteAlgorithmForSharpnessTransfer();
  VekListPtrVekEdgeCurve from;
  for (const Merged& merged : merged_) from.Append(merged.curve);
  VekOzmDebug::GetOzmImplement()->TransferSharpness(from, result_);
}
// For each pair, the last edge curve that has a value counts.
void VekEdgeCrvSimplify::ObsoleteAlgorithmForSharpnessTransfer() {
  for (size_t i = 0; i < entries_.size(); ++i)
    for (size_t j = i + 1; j < entries_.size(); ++j)
      for (const Merged& merged : merged_) {
        short sharpness, convexity;
        const VekCurve *const a = entries_[i].curve, *const b = entries_[j].curve;
        // The two values have no initial content, so they may be used only after GetSharpness has
        // reported success. An edge curve that lacks one of the two curves is not asked.
        if (merged.curve->IsOwning(a) && merged.curve->IsOwning(b) &&
            merged.curve->GetSharpness(a, b, sharpness, convexity))
          result_->SetSharpness(a, b, sharpness, convexity);
      }
}

short VekEdgeCrvSimplify::GetPoecs(VekPointOnEdgeCurve** start, VekPointOnEdgeCurve** end) {
  // GetResult has to come first, since this method builds no curve. On this return the pointers
  // are left untouched, so callers set them to null beforehand. Every successful call makes a new
  // pair of points.
  if (!result_) return 0;
  *start = *end = nullptr;
  if (VekReportMissing(GetFactory())) return 0;
  std::vector<VekCurve*> curves;
  std::vector<VekCrvParam> starts(entries_.size()), ends(entries_.size());
  for (size_t i = 0; i < entries_.size(); ++i) {
    curves.push_back(entries_[i].curve);
    // Each point needs a parameter on every entry, in the order of `curves`. One that cannot be
    // read ends the call with both pointers null, before any point is made.
    if (!GetMCrvLimitsOnCrv(entries_[i].position, entries_[i].curve, starts[i], ends[i])) return 0;
  }
  const int count = static_cast<int>(curves.size());
  *start = GetFactory()->CreatePointOnEdgeCurve(count, curves.data(), starts.data(), result_);
  *end = GetFactory()->CreatePointOnEdgeCurve(count, curves.data(), ends.data(), result_);
  return 1;
}
