/*
 * Intersects two planes directly from their limited parts. A run resets old results, computes the
 * corners common to both planes and stores what their number calls for: one is a point, two a
 * segment, more a region. If starting points were set before the run, only a segment gives
 * results, cut into pieces at these points. Every place holds four numbers, the two parameters on
 * the first surface and then the two on the second.
 */
#include "VekIntersectionPlnPlnCx2.h"

#include <algorithm>

#include "VekGeoFactory.h"
#include "VekPlane.h"
#include "VekPlnPlnResultCurve.h"
#include "VekReportIf.h"
#include "VekSetOfSurParams.h"
#include "VekSurSurState.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VekIntersectionPlnPlnCx2::VekIntersectionPlnPlnCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* first, VekSurface* second)
    : VekIntersectionSurSurGen(factory, configuration, first, second) {}

VEK_CLASS_RECORD(VekIntersectionPlnPlnCx2, VekIntersectionSurSurGen)

void VekIntersectionPlnPlnCx2::SetSurface(VekSurface* second) {
  // A missing surface is not refused here but goes on to the base class.
  if (VekIsGiven(second) && !second->GetBasicSurface()->IsATypeOf(VekPlane::kType))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSurface", "SetSurface", "VekIntersectionPlnPln");
  VekIntersectionSurSurGen::SetSurface(second);
}

void VekIntersectionPlnPlnCx2::SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                                                 const VekIntersectionSign* signs, const double*, uchar) {
  const int n = onFirst.GetNumberOfParams();
  // Points are paired by index, so both sets must have the same length.
  if (n != onSecond.GetNumberOfParams())
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSetOfSurParams", "SetStartingPoints",
                  "VekIntersectionPlnPln");
  // A new call replaces the earlier points and does not add to them.
  starts_.clear();
  for (int i = 0; i < n; ++i) {
    VekRequireFinite(*this, "VekSurParam", onFirst.Get(i), onSecond.Get(i));
    // Slots 0 and 1 take the parameters on the first surface, 2 and 3 those on the second; the
    // rest of the class relies on this order.
    Start start{{}, signs ? signs[i] : VekIntersectionSignUnknown};
    onFirst.Get(i).GetParams(start.place[0], start.place[1]);
    onSecond.Get(i).GetParams(start.place[2], start.place[3]);
    starts_.push_back(start);
  }
}

int VekIntersectionPlnPlnCx2::RunOperator() {
  Reset();
  if (VekReportIf(!GetFactory())) return 0;
  if (!CheckInputs()) return 0;
  try {
    return Solve();
  } catch (...) {
    Reset();  // half an answer would look like a whole one
    throw;
  }
}

int VekIntersectionPlnPlnCx2::Solve() {
  // The common part is computed in the limits of the wide pair, but Reach below gets the limits
  // held in the state.
  const VekLimitedPlanes planes(state_->surfaces, RequireWidePair()->limits, GetFactory()->GetResolution());
  if (planes.AreApart()) return 0;
  std::vector<Place> common = planes.FindCommonPart();
  // Only a segment can be prolonged, and only when the borders of both planes are to be reached;
  // one side alone changes nothing.
  if (common.size() == 2 && state_->reaches[0] && state_->reaches[1]) planes.Reach(state_->limits, common);
  // With starting points, a common point or region stores nothing, although the run still returns
  // 1.
  if (!starts_.empty()) {
    if (common.size() == 2) StorePieces(planes, common);
  } else if (common.size() == 1) {
    StorePointSolution(common[0].data(), PtPlain, InitDefault);
  } else if (common.size() == 2) {
    StoreSegment(common[0], common[1], 0, 1);
  } else if (common.size() > 2) {
    StoreRegion(common);
  }
  return 1;
}

void VekIntersectionPlnPlnCx2::StoreSegment(const Place& start, const Place& end, int startIndex, int endIndex) {
  auto* curve = new VekPlnPlnResultCurve(RequireWidePair(), start.data(), end.data(), CurveMarched);
  curve->SetIndexes(startIndex, endIndex);
  StoreCurveSolution(curve);
}

void VekIntersectionPlnPlnCx2::StoreRegion(const std::vector<Place>& corners) {
  const size_t n = corners.size();
  std::vector<VekSurSurCurveRef> edges;
  std::vector<VekSurSurResultCurve*> curves;
  // Sums of cross products, twice the signed area of the region in the parameters of each surface.
  // For the corners (0,0), (1,0), (1,1), (0,1) the terms are 0, 1, 1, 0; the sum 2 is positive and
  // the orientation 1. The reverse order gives -2 and -1. The two surfaces can differ in sign, so
  // each has its own sum.
  double areas[2] = {};
  for (size_t i = 0; i < n; ++i) {
    const Place &a = corners[i], &b = corners[(i + 1) % n], &from = corners[0];
    curves.push_back(new VekPlnPlnResultCurve(RequireWidePair(), a.data(), b.data(), CurveOnBorder));
    edges.emplace_back(curves.back());
    // Edge i runs from corner i to corner i + 1, and the last one returns to corner 0, which
    // closes the loop.
    curves.back()->SetIndexes(static_cast<int>(i), static_cast<int>((i + 1) % n));
    for (size_t k = 0; k < 2; ++k)
      areas[k] += (a[2 * k] - from[2 * k]) * (b[2 * k + 1] - from[2 * k + 1]) -
                  (a[2 * k + 1] - from[2 * k + 1]) * (b[2 * k] - from[2 * k]);
  }
  auto region = std::make_unique<VekSurSurResultLoop>(state_->surfaces[0], state_->surfaces[1], curves.data(),
                                                      static_cast<int>(n));
  region->SetOrientations(areas[0] > 0 ? 1 : -1, areas[1] > 0 ? 1 : -1);
  for (size_t i = 0; i < n; ++i) region->SetEdgeSides(static_cast<int>(i), 1, 1);
  StoreSurfaceSolution(region.release());
}

// A piece remains when the sign of its start allows going forwards, or the sign of its end allows arriving so. Signs
// refer to the product of the normals. Ends of the segment without a starting point set no condition.
void VekIntersectionPlnPlnCx2::StorePieces(const VekLimitedPlanes& planes, const std::vector<Place>& ends) {
  // Works along the segment from the first end to the second. Starting points and ends become cuts
  // with a position, the cuts are sorted, and each stretch between neighbours is kept or dropped
  // by the signs at its two cuts.
  const VekMathPoint origin = planes.EvalPoint(0, ends[0]);
  const VekMathVector along = planes.EvalPoint(0, ends[1]) - origin;
  struct Cut {
    const Place* place;
    int index;
    double position;
  };
  std::vector<Cut> cuts;
  const auto add = [&](const Place& place, size_t index) {
    // Dividing by the norm makes the position a length, so that it can be compared with the
    // resolution: the middle of a segment of length 10 lies at 5.
    cuts.push_back({&place, static_cast<int>(index), (planes.EvalPoint(0, place) - origin) * along / along.Norm()});
  };
  const double resolution = GetFactory()->GetResolution();
  for (size_t i = 0; i < starts_.size(); ++i) {
    if (planes.ComputeGap(starts_[i].place) > resolution) continue;  // no place of the intersection
    add(starts_[i].place, i);
    const double position = cuts.back().position;
    // The cut is added first because its position is computed there; one outside the segment by
    // more than the resolution is taken out again.
    if (position < -resolution || position > along.Norm() + resolution) cuts.pop_back();  // beyond the limits
  }
  // Ends are numbered after all starting points, which is how they are told apart below. An end
  // that coincides with a starting point is left out, so that the sign of that point still counts
  // there.
  size_t next = starts_.size();
  for (const Place& end : ends) {
    const VekMathPoint p = planes.EvalPoint(0, end);
    const bool isKnown = std::ranges::any_of(
        cuts, [&](const Cut& cut) { return (planes.EvalPoint(0, *cut.place) - p).Norm() < resolution; });
    if (!isKnown) add(end, next++);
  }
  std::ranges::stable_sort(cuts, [](const Cut& a, const Cut& b) { return a.position < b.position; });
  const bool isForward = along * planes.GetAcross() > 0;
  // When the segment runs with the direction across, a point allows leaving unless its sign is
  // negative and arriving unless it is positive; against that direction the two change places. For
  // one positive start at 5 on a segment from 0 to 10, the piece 0 to 5 is dropped and 5 to 10 is
  // stored with the indexes 0 and 2. An unknown sign allows both.
  const auto asks = [&](int index, bool leaves) {
    if (index >= static_cast<int>(starts_.size())) return false;
    return starts_[static_cast<size_t>(index)].sign !=
           (isForward == leaves ? VekIntersectionSignNegative : VekIntersectionSignPositive);
  };
  for (size_t i = 0, k = 1; k < cuts.size(); ++k) {
    // Here i stays where it is, so of several cuts at one position the first stands for all, with
    // its sign and index.
    if (cuts[k].position - cuts[i].position <= resolution) continue;  // given twice
    if (asks(cuts[i].index, true) || asks(cuts[k].index, false))
      StoreSegment(*cuts[i].place, *cuts[k].place, cuts[i].index, cuts[k].index);
    i = k;
  }
}
