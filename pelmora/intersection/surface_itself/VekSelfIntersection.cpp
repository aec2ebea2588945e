/*
 * Runs the engine for two surfaces with the same surface on both sides, and removes what this
 * produces in excess: places paired with themselves, and the mirror image of each solution. Starts
 * are sought for the first place only, on borders and beside creases. A march is skipped if a
 * known curve covers its mirrored start, and new curves are erased or cut at cusp tips. Later,
 * mirrored regions, curves and points are dropped. The steps share the lists in state_; fold_ and
 * byPlace_ are set only while MultiMarching runs.
 */
#include "VekSelfIntersection.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekCurvesByPlace.h"
#include "VekCuspTips.h"
#include "VekFoldTest.h"
#include "VekFollowLine.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekRestore.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekTolerance.h"

namespace {

// Exchanges the two places of a solution: (1, 2, 3, 4) becomes (3, 4, 1, 2). It serves for
// tangents too, whose parts have the same order. The array lives in the object, so that of a
// temporary is gone at the end of the statement.
struct Mirrored {
  explicit Mirrored(const double* uvrs) : x{uvrs[2], uvrs[3], uvrs[0], uvrs[1]} {}
  double x[4];
};

}  // namespace

VekSelfIntersection::VekSelfIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface)
    : VekIntersectionSurSurGen(factory, configuration, surface, surface) {}

// A surface always meets itself, so there is nothing to test in advance.
int VekSelfIntersection::IsIntersecting() { return 1; }

void VekSelfIntersection::ComputeBorderPoints() {
  const VekSurSurPair& pair = RequirePair();
  VekSurSurSearch& search = RequireSearch();
  const auto fold = std::make_shared<const VekFoldTest>(pair);
  search.SetFoldTest(fold);
  // Where the second place lies on a border, the first one of the mirror image does.
  for (int k = 0; k < 2; ++k)
    for (const bool isLow : {true, false}) {
      double line = isLow ? pair.domain.GetMin(k) : pair.domain.GetMax(k);
      const bool isPole = pair.IsPole(k, line);
      // At a pole the whole line is one point in space, which tells nothing about places along it;
      // a line beside it does.
      if (isPole) line = pair.GetLineBesidePole(k, line);
      const std::vector<VekSurSurSearch::Find> finds = search.FindOnLine(k, line);
      // Asked once the line has been searched. A line moved off a pole is no border, so it is
      // never followed as one.
      const bool isOverlap = search.HasContinuum() && !isPole;
      // Without an overlap each find is a starting point. With one, the border itself is followed
      // from the find, except beside a ridge, where the find is dropped.
      for (const VekSurSurSearch::Find& find : finds)
        if (!isOverlap)
          StorePointSolution(find.x, PtBothWays, isPole ? InitPole : InitBorderSurface);
        else if (!fold->IsBesideRidge(find.x))
          FollowBorder(k, line, find.x);
    }
}

void VekSelfIntersection::ComputePointsBesideCreases() {
  const VekSurSurPair& pair = RequirePair();
  VekSurSurSearch& search = RequireSearch();
  constexpr double kBesideCrease = 10;  // in resolutions
  for (const VekCrease& crease : pair.creases)
    for (const double side : {-kBesideCrease, kBesideCrease}) {
      // Creases of the second place are left out, as the mirror image has them in the first.
      if (crease.k >= 2) continue;
      // Dividing by the speed turns a length into a parameter step: with a resolution of 0.001 and
      // a speed of 2, the line lies 0.005 beside the crease.
      for (const VekSurSurSearch::Find& find :
           search.FindOnLine(crease.k, crease.value + side * pair.resolution / pair.speed[crease.k]))
        StorePointSolution(find.x, PtBothWays, InitLoop);
    }
}

void VekSelfIntersection::FollowBorder(int unknown, double value, const double* near) {
  const VekSurSurPair& pair = RequirePair();
  double place[4];
  // The find may lie slightly outside the domain. It is moved onto the border and into the limits,
  // and given up if that shifts a parameter by more than the resolution.
  for (int k = 0; k < 4; ++k) {
    place[k] = k == unknown ? value : std::clamp(near[k], pair.domain.GetMin(k), pair.domain.GetMax(k));
    if (std::fabs(place[k] - near[k]) * pair.speed[k] > pair.resolution) return;  // beyond the limits
  }
  const auto passes = [&](VekSurSurCurveRef& curve) { return curve->IsContaining(place) != 0; };
  // Many finds may lie on one stretch; the first one stores it, and the others end here.
  if (std::ranges::any_of(state_->curves, passes)) return;
  // unknown ^ 1 is the other parameter of the same place, the one that runs along the border.
  const VekMathInterval range = pair.domain.GetInterval(unknown ^ 1);
  std::unique_ptr<VekSurSurResultCurve> curve = VekFollowLine(state_->pair, unknown, place, range, CurveOnBorder);
  constexpr double kLeastLength = 300;  // in resolutions: a border that crosses the surface leaves it sooner
  // With a resolution of 0.001, a stretch shorter than 0.3 counts as a crossing, and only its
  // point is kept.
  if (!curve || curve->GetApproximateLength() < kLeastLength * pair.resolution) {
    StorePointSolution(place, PtBothWays, InitBorderSurface);
    return;
  }
  // A region is bordered by the first place here and by the second one there, so both images of a stretch are needed.
  StoreCurveSolution(curve.release());
  // unknown ^ 2 is the same parameter of the other place, 0 to 2 or 1 to 3. The range still fits,
  // because both places have the same limits.
  curve = VekFollowLine(state_->pair, unknown ^ 2, Mirrored(place).x, range, CurveOnBorder);
  if (curve) StoreCurveSolution(curve.release());
}

// On entry uvrs holds the wanted first place. It is saved as the goal, because the middle of the
// border then overwrites uvrs as the start from which Move leads place 0 there.
bool VekSelfIntersection::FindPartner(const VekSurSurResultCurve& border, double* uvrs) const {
  const double goal[2] = {uvrs[0], uvrs[1]};
  const_cast<VekSurSurResultCurve&>(border).GetMiddlePoint(uvrs);
  return RequirePair().Move(0, goal, uvrs);
}

void VekSelfIntersection::ComputeConfusedFaces() {
  // Has to come first: it provides the regions that are compared below.
  VekIntersectionSurSurGen::ComputeConfusedFaces();
  auto& regions = state_->regions;
  for (size_t i = 0; i < regions.size(); ++i)
    for (size_t j = i + 1; j < regions.size(); ++j) {
      // A region is dropped if the mirrored middles of all its edges lie in an earlier one, so the
      // earlier of two images stays.
      bool isMirrored = true;
      for (int k = 0; k < regions[j]->GetNumberOfEdges() && isMirrored; ++k) {
        double x[4];
        regions[j]->GetEdge(k)->GetMiddlePoint(x);
        isMirrored = IsPointInLoop(Mirrored(x).x, *regions[i]);
      }
      // After the erasure the next region stands at j, so j steps back. It is at least 1 here and
      // can't wrap round.
      if (isMirrored) regions.erase(regions.begin() + static_cast<long>(j--));
    }
  const VekFoldTest fold(RequirePair());
  for (VekSurSurCurveRef& curve : state_->curves) {
    double x[3][4];
    curve->GetExtremities(x[0], x[2]), curve->GetMiddlePoint(x[1]);
    const auto holds = [&](const auto& region) {
      return std::all_of(x, x + 3, [&](const double* place) { return IsPointInLoop(Mirrored(place).x, *region); });
    };
    // Beyond the edge of a fold its border runs on with each place and itself.
    const bool isTrivial = std::all_of(x, x + 3, [&](const double* place) { return fold.IsTrivial(place); });
    // A curve goes if its start, middle and end, mirrored, all lie in one and the same region.
    if (isTrivial || std::ranges::any_of(regions, holds)) curve->_RemovalMark = 1;
  }
  RemoveRedundantCurves();
}

void VekSelfIntersection::MultiMarching() {
  const VekFoldTest fold(RequirePair());  // looks at all patches: one for all marches
  VekCurvesByPlace byPlace(state_->curves);
  // Declared after the fold test and the index, so that the former pointers are back before these
  // two die, also when a march throws. Otherwise fold_ and byPlace_ would dangle.
  const VekRestore formerFold(fold_);
  const VekRestore formerPlaces(byPlace_);
  fold_ = &fold, byPlace_ = &byPlace;
  VekIntersectionSurSurGen::MultiMarching();
}

void VekSelfIntersection::SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular) {
  double tangent[4];
  const Mirrored place(start->GetUVRSPtr());
  VekSurSurResultPoint mirrored(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1],
                                place.x, start->_Type);
  if (start->HasTangent()) {
    start->GetTangent(tangent);
    mirrored.SetTangent(Mirrored(tangent).x);
  }
  // If a known curve covers the mirror image, marching from here would only yield the same curve
  // with its places exchanged.
  if (IsCovered(&mirrored, oneWay, byPlace_)) {
    start->SetStatus(VekSurSurResultPoint::Covered);
    return;
  }
  // Only curves added behind this number come from the present march and are examined below.
  const size_t known = state_->curves.size();
  VekIntersectionSurSurGen::SingleComponentMarching(start, oneWay, singular);
  if (known == state_->curves.size()) return;
  // Outside MultiMarching there is no common test, so one is built here; it is declared outside
  // the reference to live as long as that does.
  std::optional<VekFoldTest> own;
  const VekFoldTest& fold = fold_ ? *fold_ : own.emplace(RequirePair());
  // Erasing brings the next curve to position i, so i steps back. From 0 it wraps round, and ++i
  // makes it 0 again.
  for (size_t i = known; i < state_->curves.size(); ++i) {
    const VekMathSetOfPointsND& track = *state_->curves[i]->GetDefinitionPoints();
    // Beside a tip a march may go astray, and follow each place and itself.
    const int last = track.GetNumberOfPoints() - 1;
    if (fold.IsTrivial(track[0]) && fold.IsTrivial(track[last / 2]) && fold.IsTrivial(track[last]))
      state_->curves.erase(state_->curves.begin() + static_cast<std::ptrdiff_t>(i--));
    else if (auto part = VekCutAtCuspTips(RequirePair(), track))
      state_->curves[i]->SetDefinitionPoints(part.release());
  }
}

int VekSelfIntersection::CleanSolutions() {
  VekIntersectionSurSurGen::CleanSolutions();
  auto& curves = state_->curves;
  VekCurvesByPlace byPlace(curves);
  for (size_t i = 0; i < curves.size(); ++i) {
    double x[3][4];
    curves[i]->GetExtremities(x[0], x[2]), curves[i]->GetMiddlePoint(x[1]);
    const Mirrored middle(x[1]);
    // The index yields the curves whose reach holds the mirrored middle; only these get the
    // costlier test of all three places. The marks keep one of each pair: if curves 0 and 1 are
    // images, 0 is marked first, and 1 then stays since 0 no longer counts. A curve that is its
    // own image is spared by i != j.
    for (const size_t j : byPlace.Find([&](const auto& reach) { return reach.Holds(middle.x); }))
      if (i != j && !curves[i]->_RemovalMark && !curves[j]->_RemovalMark &&
          std::all_of(x, x + 3, [&](const double* place) { return curves[j]->IsContaining(Mirrored(place).x); }))
        curves[i]->_RemovalMark = 1;
  }
  // Done before the points are tested, so that these are measured against the curves that remain.
  RemoveRedundantCurves();
  auto& points = state_->points;
  for (size_t i = 0; i < points.size(); ++i) {
    const Mirrored place(points[i]->GetUVRSPtr());
    // Compared with earlier points only, so the first of two images stays. Points that already
    // have a status don't count, or a point could be dropped in favour of one that goes as well.
    const bool isDouble =
        std::any_of(points.begin(), points.begin() + static_cast<long>(i),
                    [&](const auto& other) {
                      return !other->HasAnyStatus() && RequirePair().IsSamePoint(other->GetUVRSPtr(), place.x);
                    }) ||
        std::ranges::any_of(curves, [&](VekSurSurCurveRef& curve) { return curve->IsContaining(place.x); }) ||
        std::ranges::any_of(state_->regions, [&](const auto& region) { return IsPointInLoop(place.x, *region); });
    if (isDouble) points[i]->SetStatus(VekSurSurResultPoint::Rejected);
  }
  // Also takes points that got a status earlier, such as starts marked as covered.
  std::erase_if(points, [](const auto& point) { return point->HasAnyStatus(); });
  return 1;
}
