/*
 * Finds the curve in which two grids of surfaces meet between two end points, led by further
 * points to pass. The ends are the last two entries of `points_`; those to pass stand before them.
 * Each point is located on both grids and cached by its number, so new points empty the cache.
 * Walks start from such places, are rated by how closely and in what order they pass the points,
 * and leave the best way in `result_`. Where no walk arrives, there are steps that cut, join,
 * interpolate or lengthen the grids. The operator owns `result_` until the curves are handed out.
 */
#include "VekIntersectionMultiSurfaceCx1.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekInterpolateMultiSurfaces.h"
#include "VekMultiSurface.h"
#include "VekMultiSurfaceIntersectionFlags.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOwnedCurves.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/extension/VekExtrapolMultiSurface.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/projection/VekInclusionPtMultiSurf.h"

using Flags = VekMultiSurfaceIntersectionFlags;

VekIntersectionMultiSurface::VekIntersectionMultiSurface(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekIntersectionMultiSurface, VekGeoOperator)

VekIntersectionMultiSurfaceCx1::VekIntersectionMultiSurfaceCx1(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               VekMultiSurface* first, VekMultiSurface* second)
    : VekIntersectionMultiSurface(factory), configuration_(configuration), grids_{first, second} {
  if (!first || !second) VekOzmnull();
}

VekIntersectionMultiSurfaceCx1::~VekIntersectionMultiSurfaceCx1() { Reset(); }

// The guard takes the curves out of `result_` and disposes of them on leaving, unless they have
// been handed out: then it has to let go of them first. The next result belongs to the operator
// again.
void VekIntersectionMultiSurfaceCx1::Reset() {
  VekOwnedCurves former(GetFactory(), std::exchange(result_, {}));
  if (!ownsResult_) former.Release();
  ownsResult_ = true, blocked_ = {};
}

// --- Points

void VekIntersectionMultiSurfaceCx1::SetPoints(const VekListPtrVekMathPoint* points) {
  if (!points) return VekOzmnull();
  std::vector<VekMathPoint> copies;
  for (const VekMathPoint* point : *points)
    if (point) copies.push_back(*point);
  // A null entry makes the copy shorter than the list and is refused, as it would shift the
  // numbers of all later points. Two points are the least, since `GetInit` counts back two from
  // the end. The check stands before the first change to a member.
  if (copies.size() < 2 || static_cast<int>(copies.size()) < points->Size())
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekMathPoint", "SetPoints", "VekIntersectionMultiSurface");
  points_ = std::move(copies);
  // The cache and the given locations go by point number, so they mean nothing for a new row.
  for (auto& locations : locations_) locations.clear();
  given_ = nullptr, isDrawn_ = false;
}

// Gives both ends a position along the row of points to pass and lists the whole numbers between
// these positions. With points 0 to 5, a start at 1.4 and an end at 4, it lists 2 and 3.
bool VekIntersectionMultiSurfaceCx1::CollectPoints(bool allowsBackwards, std::vector<int>& between) {
  between.clear();
  const int last = GetInit() - 1;  // of the points to pass
  // Without points to pass, only the ends can tell a direction, so they must lie apart.
  if (last < 0) return points_[0].DistanceTo(points_[1]) >= GetFactory()->GetResolution();
  VekListPtrVekMathPoint points;
  for (VekMathPoint& point : points_) points.Append(&point);
  uchar isClosed, areOne;
  int places[2][2];
  if (VekIntersectionMultiSurface_OrderInitExit(GetFactory(), &points, isClosed, areOne, places) == 2) return false;
  const auto add = [&](int from, int to) {
    for (int i = from; i <= to; ++i) between.push_back(i);
  };
  if (last == 0) {
    add(0, 0);
    return true;
  }
  // A negative neighbour marks an end that lies on a point of the row; the other entry is then
  // that point's number.
  const bool onPoint[2] = {places[0][0] < 0, places[1][1] < 0};
  // How far along the row an end lies: a point's number, and a part of the way to the next one.
  double positions[2];
  for (const int end : {0, 1}) {
    positions[end] = onPoint[end] ? places[end][end == 0 ? 1 : 0] : places[end][0];
    if (onPoint[end] || positions[end] < 0) continue;
    const VekMathPoint &a = points_[static_cast<size_t>(places[end][0])],
                       &b = points_[static_cast<size_t>(places[end][1])];
    const VekMathPoint& point = points_[static_cast<size_t>(end == 0 ? GetInit() : GetExit())];
    const double square = (b - a).SquareNorm();
    // The share is the projection onto the segment between both neighbours. It is kept off 0 and 1
    // because a whole number would mean that the end is the neighbour itself, and this would then
    // be left out. Neighbours that coincide give no direction, hence the half.
    positions[end] += square > 0 ? std::clamp((point - a) * (b - a) / square, 1e-9, 1 - 1e-9) : 0.5;
  }
  const int after = static_cast<int>(std::floor(positions[0])) + 1;  // the first one after the start
  const int before = static_cast<int>(std::ceil(positions[1])) - 1;  // the last one before the end
  if (positions[0] < positions[1]) {
    add(after, before);
    return true;
  }
  // The way runs over the seam. With `last` at 4, a start at 3.5 and an end at 1.5, it passes 4
  // and then 1; point 0 is left out as the same point as 4. It is taken only when the first part
  // is empty.
  if (isClosed) {  // the last point is the first one again
    add(after, last);
    add(after > last ? 0 : 1, before);
    return true;
  }
  if (!allowsBackwards) return false;
  // Against the row: from 3.5 to 1.5 this gives 3, 2. An end on a point of the row is itself left
  // out.
  for (int i = static_cast<int>(std::ceil(positions[0])) - 1; i > positions[1]; --i) between.push_back(i);
  return true;
}

// Adds one place for each solution, so a point on a border may get several cells. `places` has to
// be empty on entry, or the return value says nothing about this search.
bool VekIntersectionMultiSurfaceCx1::Locate(int point, int grid, double tolerance,
                                            std::vector<VekMultiSurfacePoint>& places) const {
  VekInclusionPtMultiSurf inclusion(GetFactory(), configuration_.Get(), points_[static_cast<size_t>(point)],
                                    grids_[grid]);
  inclusion.SetTolerance(tolerance);
  inclusion.Run();
  for (inclusion.BeginningPoint(); inclusion.NextPoint();) {
    VekMultiSurfacePoint& place = places.emplace_back();
    inclusion.GetSolution(place.cell[0], place.cell[1], place.uv[0], place.uv[1]);
  }
  return !places.empty();
}

// Searches with the resolution first and doubles it up to nine times, so the last try uses 512
// resolutions. The first tolerance that finds something ends the search, which keeps farther
// places out. A failure is recorded too, and is not searched for again.
const std::vector<VekMultiSurfacePoint>& VekIntersectionMultiSurfaceCx1::Locate(int point, int grid) {
  locations_[grid].resize(points_.size());
  Location& location = locations_[grid][static_cast<size_t>(point)];
  constexpr int kDoublings = 9;
  double tolerance = GetFactory()->GetResolution();
  for (int i = 0; i <= kDoublings && location.status == Location::Unknown; ++i, tolerance *= 2)
    if (Locate(point, grid, tolerance, location.places)) location.status = Location::Found;
  if (location.status == Location::Unknown) location.status = Location::NotFound;
  return location.places;
}

// Splits the way from the place to the point into a part along the normal and the rest. Only the
// rest counts: with a way of (3, 0, 4) and the normal (0, 0, 1) the point is 3 beside the grid,
// however high it lies above it.
bool VekIntersectionMultiSurfaceCx1::IsBeside(int point, int grid, double tolerance) {
  const VekMathPoint& given = points_[static_cast<size_t>(point)];
  // Both calls return the same cached vector, so the iterators belong together. A point without a
  // place counts as beside, because `none_of` is true for an empty range.
  return std::none_of(Locate(point, grid).begin(), Locate(point, grid).end(), [&](const VekMultiSurfacePoint& place) {
    VekSurLimits unused;
    const VekSurface* const cell = grids_[grid]->GetSurface(place.cell[0], place.cell[1], unused);
    const VekMathVector way = given - place.Evaluate(*grids_[grid]);
    VekMathVector normal;
    // Without a normal the way cannot be split; such a place counts as on the grid.
    if (!cell->EvalNormal(cell->CreateParam(place.uv[0], place.uv[1]), normal)) return true;
    return (way - normal * (way * normal)).Norm() <= tolerance;
  });
}

bool VekIntersectionMultiSurfaceCx1::AreEndsBeside() {
  // The grid that carries the bound is left out, so only the other one is asked about in that
  // mode.
  for (const int grid : {0, 1})
    for (const int end : {GetInit(), GetExit()})
      if (!(IsBoundMode() && GetBoundMultiSurface() == grid) &&
          IsBeside(end, grid, kFar * GetFactory()->GetResolution()))
        return true;
  return false;
}

// All pairs of places, those nearest to each other first.
std::vector<VekCellPairPlace> VekIntersectionMultiSurfaceCx1::LocateOnBoth(int point) {
  // Stays empty when the point has no place on one of the grids. Callers use this as the test for
  // whether a walk can start or end there.
  std::vector<std::pair<double, VekCellPairPlace>> pairs;
  for (const VekMultiSurfacePoint& a : Locate(point, 0))
    for (const VekMultiSurfacePoint& b : Locate(point, 1))
      pairs.push_back({a.Evaluate(*grids_[0]).DistanceTo(b.Evaluate(*grids_[1])),
                       {{{a.cell[0], a.cell[1]}, {b.cell[0], b.cell[1]}}, {a.uv[0], a.uv[1], b.uv[0], b.uv[1]}}});
  const double resolution = GetFactory()->GetResolution();
  std::ranges::stable_sort(pairs, [&](const auto& a, const auto& b) { return a.first < b.first - resolution; });
  std::vector<VekCellPairPlace> places;
  for (const auto& [gap, place] : pairs) places.push_back(place);
  return places;
}

// Fills the cache from outside, so that `Locate` need not search. It has to follow `SetPoints`,
// which fixes the number of points and empties the cache.
uchar VekIntersectionMultiSurfaceCx1::SetPointLocations(const VekListPtrVekMultiSurfaceLocation* locations) {
  given_ = nullptr;
  if (!locations || locations->Size() == 0) return 1;
  if (VekReportIf(!GetFactory() || !grids_[0] || !grids_[1])) return 1;
  // Only the pointer is kept here, while the places are copied into the cache below.
  given_ = locations;
  for (const int grid : {0, 1}) {
    const int count[2] = {grids_[grid]->GetNumberOfSurfacesU(), grids_[grid]->GetNumberOfSurfacesV()};
    locations_[grid].assign(points_.size(), {});
    for (int i = 1; i <= std::min(locations->Size(), static_cast<int>(points_.size())); ++i) {
      const VekMultiSurfaceLocation* const given = (*locations)[i];
      // Such a point stays unknown and is searched for when it is first needed.
      if (!given || given->found[grid] != 1) continue;
      const int* const cell = given->cell[grid];
      if (cell[0] < 0 || cell[0] >= count[0] || cell[1] < 0 || cell[1] >= count[1])
        VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekMultiSurfaceLocation", "SetPointLocations",
                      "VekIntersectionMultiSurface");
      Location& location = locations_[grid][static_cast<size_t>(i - 1)];
      const VekMultiSurfacePoint place{{cell[0], cell[1]}, {given->uv[grid][0], given->uv[grid][1]}};
      // A point on a border belongs to the cells beyond it as well, and a walk may have to start
      // in one of those. The given place is put in front of them.
      location.places = place.GetNeighbours(*grids_[grid], GetModelTolerance());
      location.places.insert(location.places.begin(), place);
      location.status = Location::Found;
    }
  }
  return 1;
}

// Appends one record for each point, also for those without a place, so that the records keep the
// order of the points. When nothing has been located yet, the list stays as it is and the return
// value is still 1.
uchar VekIntersectionMultiSurfaceCx1::GetPointLocations(VekListPtrVekMultiSurfaceLocation* locations) {
  if (points_.empty() || (locations_[0].empty() && locations_[1].empty())) return 1;
  if (VekReportIf(!locations || !grids_[0] || !grids_[1])) return 0;
  for (size_t i = 0; i < points_.size(); ++i) {
    auto record = std::make_unique<VekMultiSurfaceLocation>();
    for (const int grid : {0, 1}) {
      // One grid may have been asked about while the cache of the other is still empty.
      if (i >= locations_[grid].size()) continue;
      double nearest = HUGE_VAL;
      for (const VekMultiSurfacePoint& place : locations_[grid][i].places) {
        const double distance = place.Evaluate(*grids_[grid]).DistanceTo(points_[i]);
        // Of several places the nearest one is reported, and the first of equally near ones.
        if (distance >= nearest) continue;
        nearest = distance, record->found[grid] = 1;
        std::copy_n(place.cell, 2, record->cell[grid]), std::copy_n(place.uv, 2, record->uv[grid]);
      }
    }
    // The list gets the bare pointer; from here on the record is no longer owned by this method.
    locations->Append(record.release());
  }
  return 1;
}

// --- The run

bool VekIntersectionMultiSurfaceCx1::Walk(int from, const std::vector<int>& between, int to, bool turnsRound,
                                          VekMathVector towards) {
  // Tries the places of the starting point one by one and keeps the best way in `result_`. `ends`
  // may be empty: the walk then has no goal and gives what there is, and the return value is
  // false.
  const std::vector<VekCellPairPlace> starts = LocateOnBoth(from), ends = LocateOnBoth(to);
  if (starts.empty()) return false;
  const double resolution = GetFactory()->GetResolution();
  const VekMathPoint& origin = points_[static_cast<size_t>(from)];
  const bool isGuess = towards.SquareNorm() == 0;
  // Points within the resolution of the start give no usable direction, so the first one farther
  // away is taken, and `to` when none of those between is.
  for (size_t i = 0; isGuess && i <= between.size() && towards.Norm() <= resolution; ++i)
    towards = points_[static_cast<size_t>(i < between.size() ? between[i] : to)] - origin;
  if (isGuess && towards.Norm() <= resolution) return false;

  VekMultiSurfaceWalk walk(GetFactory(), configuration_.Get(), grids_, turnsRound);
  // The direction in which the curve leaves the first point is only a guess: the next point may lie beyond a bend.
  // Where the point lies on a border, cells on both sides may give it differently.
  bool hasArrived = false;
  // Belongs to what is in `result_` and starts at zero, so `result_` has to be empty on entry.
  Misses misses;
  for (const double way : {1., -1.})
    for (const VekCellPairPlace& start : starts) {
      // A direction set by the caller is binding; the opposite one is tried only for a guess.
      if (way < 0 && !isGuess) return hasArrived;
      // Further starts are tried until a way is good enough: it arrives, or has nowhere to arrive,
      // and passes the points in order and within `kFar` resolutions.
      const bool isEnough = hasArrived || (ends.empty() && !result_.empty());
      if (isEnough && !misses.isDisordered && misses.largest <= kFar * resolution) return hasArrived;
      const bool arrives = walk.Follow(start, towards * way, ends);
      if (walk.IsEmpty() || (hasArrived && !arrives)) continue;
      VekOwnedCurves curves(GetFactory(), walk.CreateCurves());
      if (curves.list.empty()) continue;
      // With `turnsRound` the curves run from `to` back to `from`, so the points have to be
      // compared in that order, or a good way would seem disordered.
      const Misses own =
          MeasureMisses(turnsRound ? std::vector<int>(between.rbegin(), between.rend()) : between, curves.list);
      // Ways that do not arrive after one that did were skipped above, so a difference here means
      // the first arrival. It replaces the former result whatever the misses are; otherwise the
      // smaller misses decide.
      if (result_.empty() || arrives != hasArrived || own < misses) {
        // After the swap the guard holds the losing curves and disposes of them.
        std::swap(curves.list, result_), misses = own;
        hasArrived = arrives;
        blocked_ = walk.GetBlockedDirections();
      }
    }
  return hasArrived;
}

// Cuts the result at the foot of an end that it runs past or only comes near to. For the first end
// the part behind the foot stays, for the last one the part before it.
void VekIntersectionMultiSurfaceCx1::CutNear(int point) {
  if (result_.empty()) return;
  const Foot foot = FindNearest(points_[static_cast<size_t>(point)], result_, 0);
  VekCurve* const curve = result_[foot.curve];
  const VekCrvLimits limits = curve->GetLimits();
  const bool isStart = point == GetInit();
  // A cut may leave nothing of its curve.
  const VekMathPoint kept = curve->EvalPoint(isStart ? limits.GetHigh() : limits.GetLow());
  const bool keepsCurve = curve->EvalPoint(foot.at).DistanceTo(kept) > GetFactory()->GetResolution();
  if (keepsCurve)
    curve->SetLimits(isStart ? VekCrvLimits(foot.at, limits.GetHigh(), 1) : VekCrvLimits(limits.GetLow(), foot.at, 1));
  // Decides on which side the cut curve itself falls. With the foot on curve 2 of 0 to 4, the
  // first end keeps 2 to 4, or 3 and 4 when nothing is left of curve 2; the last end keeps 0 to 2,
  // or 0 and 1.
  const auto cut = result_.begin() + static_cast<long>(foot.curve + (isStart != keepsCurve));
  VekOwnedCurves start(GetFactory(), {result_.begin(), cut}), end(GetFactory(), {cut, result_.end()});
  result_ = (isStart ? end : start).Release();
}

// Looks for the first curve in `before` whose end lies on the result and passes over to the result
// there. When curve 1 of three ends on curve 2 of four, the new result is 0 and 1 of `before`,
// then 2 and 3 of the old result.
bool VekIntersectionMultiSurfaceCx1::Join(std::vector<VekCurve*>& before) {
  for (size_t i = 0; i < before.size(); ++i) {
    const VekMathPoint end = before[i]->EvalPoint(before[i]->GetLimits().GetHigh());
    const Foot foot = FindNearest(end, result_, 0);
    if (foot.distance > GetFactory()->GetResolution()) continue;
    VekCurve* const next = result_[foot.curve];
    const VekCrvParam high = next->GetLimits().GetHigh();
    const bool keepsNext = next->EvalPoint(high).DistanceTo(end) > GetFactory()->GetResolution();
    if (keepsNext) next->SetLimits(VekCrvLimits(foot.at, high, 1));
    // When the meeting point is the end of the curve, nothing of it is left and the next one
    // follows directly.
    const auto kept = result_.begin() + static_cast<long>(foot.curve + !keepsNext);
    std::vector<VekCurve*> joined(before.begin(), before.begin() + static_cast<long>(i + 1));
    joined.insert(joined.end(), kept, result_.end());
    before.erase(before.begin(), before.begin() + static_cast<long>(i + 1));
    // Each curve must stay in exactly one of the two lists, as both are owned. What the joined way
    // leaves out goes to `before`, whose owner disposes of it.
    before.insert(before.end(), result_.begin(), kept);  // no longer needed either
    result_ = std::move(joined);
    blocked_ = {};
    return true;
  }
  return false;
}

// With five points between and `start` at 2, the first walk passes 3 and 4, the second one 1 and
// 0. `start` has to be a valid index.
void VekIntersectionMultiSurfaceCx1::WalkBothWays(const std::vector<int>& between, size_t start) {
  const auto from = between.begin() + static_cast<long>(start);
  VekMathVector ahead;  // behind the last point on the grids there may be nothing
  if (std::none_of(from + 1, between.end(), [&](int i) { return !LocateOnBoth(i).empty(); }))
    ahead = points_[static_cast<size_t>(GetExit())] - points_[static_cast<size_t>(*from)];
  Walk(*from, {from + 1, between.end()}, GetExit(), false, ahead);
  // The second walk has to leave on the other side, so it gets the reversed tangent of the first
  // one. When the first walk found nothing and no direction was set, the zero vector lets `Walk`
  // guess again.
  if (!result_.empty()) ahead = result_.front()->EvalFirstDeriv(result_.front()->GetLimits().GetLow());
  // `Walk` needs an empty result, so the first half waits in a guard. The second half is turned
  // round and already runs towards the starting point, so the first is simply added behind it.
  VekOwnedCurves after(GetFactory(), std::exchange(result_, {}));
  Walk(*from, {std::make_reverse_iterator(from), between.rend()}, GetInit(), true, ahead * -1);
  result_.insert(result_.end(), after.list.begin(), after.list.end());
  after.Release();
}

void VekIntersectionMultiSurfaceCx1::TryFromMiddle(const std::vector<int>& between) {
  constexpr size_t kFew = 2;
  const size_t middle = between.size() / 2;
  // The middle point must lie on both grids to start from. With one or two points between, nothing
  // is tried.
  if (between.size() <= kFew || LocateOnBoth(between[middle]).empty()) return;
  const auto countMet = [&](const std::vector<VekCurve*>& curves) {
    return std::ranges::count_if(between, [&](int i) {
      return FindNearest(points_[static_cast<size_t>(i)], curves, 0).distance <= kFar * GetFactory()->GetResolution();
    });
  };
  VekOwnedCurves former(GetFactory(), std::exchange(result_, {}));
  const std::array<short, 4> blocked = blocked_;
  WalkBothWays(between, middle);
  // Only a larger number of points met justifies the change; on a tie the former result comes back
  // together with its blocked directions.
  if (countMet(result_) > countMet(former.list)) return;
  std::swap(result_, former.list);
  blocked_ = blocked;
}

// Chooses the start by which ends lie on both grids. Only a way between two such ends can return
// true; in the other cases the result is a part that is cut near the end it cannot reach.
bool VekIntersectionMultiSurfaceCx1::FindWay(std::vector<int> between) {
  const bool isInitOn = !LocateOnBoth(GetInit()).empty(), isExitOn = !LocateOnBoth(GetExit()).empty();
  const std::vector<int> backwards(between.rbegin(), between.rend());
  if (!isInitOn && isExitOn) {  // towards it as far as it goes
    Walk(GetExit(), backwards, GetInit(), true);
    CutNear(GetInit());
    return false;
  }
  if (!isInitOn && !isExitOn) {  // from the first point on the grids, to either side
    const auto isOn = [&](int i) { return !LocateOnBoth(i).empty(); };
    const auto start = std::ranges::find_if(between, isOn);
    if (start == between.end()) return false;
    WalkBothWays(between, static_cast<size_t>(start - between.begin()));
    CutNear(GetInit()), CutNear(GetExit());
    return false;
  }
  if (Walk(GetInit(), between, GetExit(), false)) return true;
  if (!isExitOn) {
    CutNear(GetExit());
    return false;
  }
  if (!Flags::IsActive(Flags::K2V_Backup_Backwards)) return false;
  // A way that is blocked from one end may be open from the other.
  VekOwnedCurves forward(GetFactory(), std::exchange(result_, {}));
  const std::array<short, 4> blocked = blocked_;
  if (Walk(GetExit(), backwards, GetInit(), true) || Join(forward.list)) return true;
  // `WalkBothWays` does not tell whether it arrived, so the check of the result has to decide
  // here.
  if (result_.empty() && forward.list.empty() && !between.empty()) {  // no walk leaves a pole, but one may arrive there
    WalkBothWays(between, between.size() / 2);
    int badPoint;
    uchar reversed;
    if (IsResultValid(badPoint, reversed)) return true;
  }
  // Neither way nor their join arrived: the forward one is restored with its blocked directions,
  // and the guard disposes of the other.
  std::swap(forward.list, result_);
  blocked_ = blocked;
  return false;
}

bool VekIntersectionMultiSurfaceCx1::Interpolate(const std::vector<int>& between) {
  std::vector<VekMathPoint> points{points_[static_cast<size_t>(GetInit())]};
  for (const int i : between) points.push_back(points_[static_cast<size_t>(i)]);
  points.push_back(points_[static_cast<size_t>(GetExit())]);
  const double resolution = GetFactory()->GetResolution();
  const auto isSame = [&](const VekMathPoint& a, const VekMathPoint& b) { return a.DistanceTo(b) <= resolution; };
  // Neighbours are compared with the last point kept. At a resolution of 0.001, points at 0,
  // 0.0006 and 0.0012 leave the first and the third.
  points.erase(std::unique(points.begin(), points.end(), isSame), points.end());
  if (points.size() < 2) return false;
  // From here on the former result is lost, even if the interpolation gives nothing. With fewer
  // than two distinct points it is still there.
  Reset();
  result_ = VekInterpolateMultiSurfaces(GetFactory(), configuration_.Get(), grids_, points);
  return !result_.empty();
}

bool VekIntersectionMultiSurfaceCx1::ExtrapolateSupports(bool allowsOffsets) {
  bool isLonger = false;
  for (const int side : {0, 1}) {
    VekMultiSurface& grid = *grids_[side];
    if (IsBoundMode() && GetBoundMultiSurface() == side) continue;
    VekSurLimits first, last;
    const VekSurface* surface = grid.GetSurface(0, 0, first);
    if (!VekIsGiven(surface)) continue;
    grid.GetSurface(grid.GetNumberOfSurfacesU() - 1, grid.GetNumberOfSurfacesV() - 1, last);
    if (allowsOffsets && surface->IsATypeOf(VekOffsetSurface::kType))
      surface = static_cast<const VekOffsetSurface*>(surface)->GetReferenceSurface();
    // The first cell stands for the whole grid. This test also covers the cast to a NURBS surface
    // below, which uses the same pointer, be it the cell or the reference surface of an offset.
    if (!surface->IsATypeOf(VekNurbsSurface::kType)) continue;
    constexpr double kShare = 0.1;  // of a cell
    double limits[4], low[4], high[4];
    grid.GetGlobalLimits(limits[0], limits[1], limits[2], limits[3]);
    // Each side grows by the size of the cell at its own corner: with limits of 0 to 9, a first
    // cell of 0 to 2 and a last one of 5 to 9, the new limits are -0.2 and 9.4.
    first.GetExtremities(low[0], low[1], low[2], low[3]), last.GetExtremities(high[0], high[1], high[2], high[3]);
    for (int k = 0; k < 2; ++k)
      limits[k] -= kShare * (low[k + 2] - low[k]), limits[k + 2] += kShare * (high[k + 2] - high[k]);
    const std::unique_ptr<VekExtrapolMultiSurface> op(
        CreateExtrapolation(GetFactory(), configuration_.Get(), &grid, limits,
                            Flags::IsActive(Flags::K2V_AllowMultiExtrapolation), allowsOffsets));
    // Surfaces that are used repeatedly must not grow each time.
    double spans[4], grown[4];
    int inU, inV;
    static_cast<const VekNurbsSurface*>(surface)->GetExtrapolationRecord(spans, grown, inU, inV);
    if ((inU || inV) && Flags::IsActive(Flags::WKE2_DisableNurbsReExtrapolation)) op->SetExtensionModeOn();
    op->Run();
    isLonger |= op->IsExtrapolated() != 0;
  }
  // A longer grid may now reach points that lay beside it, so these become unknown and are
  // searched for again. This includes points not found before, which have no place and thus count
  // as beside.
  for (const int grid : {0, 1})
    for (size_t i = 0; isLonger && i < locations_[grid].size(); ++i)  // what lies on the grid is still there
      if (locations_[grid][i].status != Location::Unknown &&
          IsBeside(static_cast<int>(i), grid, GetFactory()->GetResolution()))
        locations_[grid][i] = {};
  return isLonger;
}

// An invalid result is disposed of, so callers do not get curves together with a return value of
// 0.
int VekIntersectionMultiSurfaceCx1::Finish() {
  int badPoint;
  uchar reversed;
  if (IsResultValid(badPoint, reversed)) return 1;
  Reset();
  return 0;
}

VekIntersectionMultiSurfaceCx1::Foot VekIntersectionMultiSurfaceCx1::FindNearest(const VekMathPoint& point,
                                                                                 const std::vector<VekCurve*>& curves,
                                                                                 size_t from) const {
  // For an empty row the distance stays infinite and `curve` is 0 without being a valid index, so
  // callers have to test the distance or the row first.
  Foot foot;
  for (size_t i = from; i < curves.size() && foot.distance > GetFactory()->GetResolution(); ++i) {
    const std::unique_ptr<VekDistanceMinPtCrv> distance(
        VekCreateDistanceMin(GetFactory(), configuration_.Get(), point, curves[i], VekSkillUnrun));
    distance->SetLimits(curves[i]->GetLimits());
    // The best distance so far bounds the next search; before the first foot there is no bound to
    // set.
    if (std::isfinite(foot.distance)) distance->SetMaxDistance(foot.distance);
    distance->Run();
    if (distance->GetDistance() < foot.distance) foot = {distance->GetDistance(), i, distance->GetParam()};
  }
  return foot;
}

// Follows the points along the curves and records the largest distance and whether the feet go
// forward.
VekIntersectionMultiSurfaceCx1::Misses VekIntersectionMultiSurfaceCx1::MeasureMisses(
    const std::vector<int>& between, const std::vector<VekCurve*>& curves) const {
  Misses misses;
  const double resolution = GetFactory()->GetResolution();
  size_t reached = 0;
  double reachedParam = -HUGE_VAL;
  for (const int i : between) {
    const VekMathPoint& point = points_[static_cast<size_t>(i)];
    Foot foot = FindNearest(point, curves, reached);
    // The search starts at the curve reached last, so that a way crossing itself is not taken for
    // disordered. Only when that gives no foot within the resolution are the earlier curves asked
    // too.
    if (foot.distance > resolution && reached > 0)
      if (const Foot before = FindNearest(point, curves, 0); before.distance < foot.distance) foot = before;
    const double param = foot.at.GetParam();
    misses.largest = std::max(misses.largest, foot.distance);
    // Feet on curves 0, 2 and then 1 are out of order, and so is parameter 0.4 after 0.7 on one
    // curve. Steps back within the resolution are tolerated.
    misses.isDisordered |= foot.curve < reached || (foot.curve == reached && param < reachedParam - resolution);
    reached = foot.curve, reachedParam = param;
  }
  return misses;
}

// --- The result

void VekIntersectionMultiSurfaceCx1::GetCurves(VekListPtrVekCurve* curves) {
  if (!curves) return VekOzmnull();
  for (VekCurve* curve : result_) curves->Append(curve);
  // `result_` still holds the pointers, so the result can be checked or asked for again, but
  // `Reset` will no longer dispose of the curves.
  ownsResult_ = false;
}

// A result is made of edge curves, or of p-curves on a bound: these are returned as curves.
void VekIntersectionMultiSurfaceCx1::GetEdgeCurves(VekListPtrVekEdgeCurve* curves) {
  if (!curves) return VekOzmnull();
  for (VekCurve* curve : result_) {
    if (!curve->IsATypeOf(VekEdgeCurve::kType)) continue;
    curves->Append(static_cast<VekEdgeCurve*>(curve));
    // Set only once a curve has really been handed out: a result of p-curves alone still belongs
    // to the operator after this call.
    ownsResult_ = false;
  }
}
