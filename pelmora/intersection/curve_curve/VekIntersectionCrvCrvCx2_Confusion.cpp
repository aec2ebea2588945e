// Ends of the curves that lie on the other one, and stretches that both curves share.

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <set>
#include <utility>

#include "MinimizeFunctionXY.h"
#include "VekArcsSideBySide.h"
#include "VekContactProfile.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekKnownStretches.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathSquareDistXYs.h"
#include "VekMeetingPlaces.h"
#include "VekOzmVersionLevels.h"
#include "VekReturningCurves.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekEndsOnCurves.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

namespace {

constexpr size_t kMany = 100;  // places, which need a better way than to try them all
constexpr double kNear = 10;   // tolerances: within so little, curves run together at any angle

}  // namespace

// --- Ends

void VekIntersectionCrvCrvCx2::TestExtremities(const Range& range) {
  const auto find = [&](bool all) {
    std::vector<VekEndOnCurve> ends =
        VekFindEndsOnCurves(GetFactory(), configuration_.Get(), curve_, range.on, tolerance_, {true, false, all});
    std::erase_if(ends, [&](const VekEndOnCurve& end) { return end.distance > tolerance_; });
    return ends;
  };
  const std::vector<VekEndOnCurve> ends = find(false);
  // Ends inside a shared stretch belong to it; the others are points of their own.
  if (ends.size() >= 2 && !TryConfusion(range, ends)) {
    const std::vector<VekEndOnCurve> all = find(true);
    if (all.size() > ends.size()) TryConfusion(range, all);
  }
  AddEnds(range, ends);
}

// The older rule takes both ends of a closed curve for one place, the newer one for two solutions.
void VekIntersectionCrvCrvCx2::AddEnds(const Range& range, const std::vector<VekEndOnCurve>& ends) {
  const bool keepsBothEnds = GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::TestExtremities") >=
                             VekOzmVersionLevel_IntersectionCrvCrv_ClosedExtremity;
  const double noise = VekGetDefaultTolerance().RelativeEpsilon();
  const auto isSameValue = [&](double a, double b) {
    return std::fabs(a - b) <= tolerance_ + std::max(std::fabs(a), std::fabs(b)) * noise;
  };
  const auto isNear = [&](int side, double a, double b) {
    const VekCurve* curve = curve_[side];
    return curve->EvalPoint(curve->CreateParam(a)).DistanceTo(curve->EvalPoint(curve->CreateParam(b))) < tolerance_;
  };
  const auto isEnd = [&](int side, const VekEndOnCurve& end) {
    return end.on[side] == range.on[side].GetLow() || end.on[side] == range.on[side].GetHigh();
  };
  for (size_t i = 0; i < ends.size(); ++i) {
    const Point point{{ends[i].on[0].GetParam(), ends[i].on[1].GetParam()}, curve_[0]->EvalPoint(ends[i].on[0])};
    // One end of the first curve on both ends of a closed second one.
    if (i > 0 && isEnd(0, ends[i]) && isEnd(1, ends[i - 1]) && isEnd(1, ends[i]) &&
        ends[i - 1].on[0] == ends[i].on[0] && isNear(1, ends[i - 1].on[1].GetParam(), point.w[1]))
      continue;
    const bool isKnown = std::ranges::any_of(points_, [&](const Point& known) {
      return keepsBothEnds ? isSameValue(known.w[0], point.w[0]) && isSameValue(known.w[1], point.w[1])
                           : IsOnePlace(0, known.w[0], point.w[0]) || IsOnePlace(1, known.w[1], point.w[1]);
    });
    if (!isKnown) points_.push_back(point);
  }
}

// --- Shared stretches

bool VekIntersectionCrvCrvCx2::TryConfusion(const Range& range, const std::vector<VekEndOnCurve>& places) {
  CheckInterrupt();
  const std::shared_ptr<VekTryConfusionCrvCrv> attempt(VekCreateTryConfusionCrvCrv(
      GetFactory(), configuration_.Get(), curve_[0], range.on[0], curve_[1], range.on[1], tolerance_));
  if (!attempt) return false;
  constexpr size_t kMost = 8;
  VekCrvParam on1[kMost], on2[kMost][2];
  int counts[kMost];
  const size_t n = std::min(places.size(), kMost);
  for (size_t i = 0; i < n; ++i) on1[i] = places[i].on[0], on2[i][0] = places[i].on[1], counts[i] = 1;
  attempt->SetParamIncl(on1, on2, counts, static_cast<int>(n));
  attempt->Run();
  if (!attempt->GetConfusion()) return false;
  attempt->BeginningConfusion();
  for (int rank = 0; attempt->NextConfusion(); ++rank) {
    VekCrvParam start[2], end[2];
    attempt->GetFirstConfusionParam(start[0], start[1]);
    attempt->GetSecondConfusionParam(end[0], end[1]);
    AddConfusion(start, end, 0, [attempt, rank] {
      attempt->BeginningConfusion();
      for (int k = 0; k <= rank; ++k) attempt->NextConfusion();
      return attempt->GetEdgeCurve();
    });
  }
  return true;
}

void VekIntersectionCrvCrvCx2::AddConfusion(const VekCrvParam start[2], const VekCrvParam end[2], int kind,
                                            std::function<VekEdgeCurve*()> makeEdgeCurve) {
  const auto on = [&](int side, const VekCrvParam& param) {  // of an edge curve, found on its only member
    return param.GetReference() == curve_[side]->GetParamReference() ? param
                                                                     : curve_[side]->CreateParam(param.GetParam());
  };
  std::unique_ptr<VekConfusionStretch> added(
      new VekConfusionStretch{{GetFactory(), configuration_.Get(), nullptr, curve_[0], curve_[1], GetLimits(0),
                               GetLimits(1), on(0, start[0]), on(1, start[1]), on(0, end[0]), on(1, end[1]), kind},
                              std::move(makeEdgeCurve)});
  VekCrvParam ends[2][2];
  added->record.GetFirstConfusionParam(ends[0][0], ends[0][1]);
  added->record.GetSecondConfusionParam(ends[1][0], ends[1][1]);
  for (const int k : {0, 1}) {
    for (const int i : {0, 1}) added->ends[k][i] = ends[k][i].GetParam();
    added->places[k] = curve_[0]->EvalPoint(ends[k][0]);
  }
  double low[2], high[2];
  for (const int i : {0, 1}) {
    const auto [first, last] = std::minmax(added->ends[0][i], added->ends[1][i]);
    low[i] = GetEndOfPlace(i, first, -1), high[i] = GetEndOfPlace(i, last, 1);
  }
  added->reach = VekMathBox(VekMathPoint(low[0], low[1], 0), VekMathPoint(high[0], high[1], 0));
  confusions_->Add(std::move(added));
}

// What is left to search when some stretches are known: the rest of the first curve against all of the second, and the
// known stretches of the first against the rest of the second. Curves that come back may share others between the same
// places.
std::vector<VekIntersectionCrvCrvCx2::Range> VekIntersectionCrvCrvCx2::GetUncovered(const Range& range) const {
  if (confusions_->IsEmpty() || GetReturning().DoBoth()) return {range};
  const double epsilon = GetModelTolerance().Epsg();
  const auto cut = [&](int side) {
    std::vector<VekCrvLimits> known;
    for (const auto& confusion : *confusions_) {
      VekCrvLimits stretch;
      VekCrvParam ends[2][2];
      confusion->record.GetFirstConfusionParam(ends[0][0], ends[0][1]);
      confusion->record.GetSecondConfusionParam(ends[1][0], ends[1][1]);
      if (stretch.SetToIntersection(VekCrvLimits(ends[0][side], ends[1][side], 1), range.on[side]) == 0)
        known.push_back(stretch);
    }
    std::ranges::sort(known, [](const VekCrvLimits& a, const VekCrvLimits& b) { return a.GetLow() < b.GetLow(); });
    std::vector<VekCrvLimits> rest;
    VekCrvParam from = range.on[side].GetLow();
    for (const VekCrvLimits& stretch : known) {
      if (stretch.GetLow() - from > epsilon) rest.push_back(VekCrvLimits(from, stretch.GetLow()));
      if (stretch.GetHigh() > from) from = stretch.GetHigh();
    }
    if (range.on[side].GetHigh() - from > epsilon) rest.push_back(VekCrvLimits(from, range.on[side].GetHigh()));
    return rest;
  };
  std::vector<Range> result;
  for (const VekCrvLimits& rest : cut(0)) result.push_back({{rest, range.on[1]}});
  const std::vector<VekCrvLimits> rest2 = cut(1);
  for (const auto& confusion : *confusions_) {
    VekCrvLimits on1;
    confusion->record.GetCurveLimits(curve_[0], on1);
    if (on1.SetToIntersection(range.on[0]) != 0) continue;
    for (const VekCrvLimits& rest : rest2) result.push_back({{on1, rest}});
  }
  return result;
}

// The closing point of a curve stands at both of its ends. False for any other place.
bool VekIntersectionCrvCrvCx2::GoToOtherEnd(int side, double& w) const {
  const VekCrvLimits limits = GetLimits(side);
  const double low = limits.GetLowParam(), high = limits.GetHighParam(), same = GetModelTolerance().Epsg();
  if (curve_[side]->EvalPoint(limits.GetLow()).DistanceTo(curve_[side]->EvalPoint(limits.GetHigh())) > tolerance_)
    return false;
  const auto isAt = [&](double end) { return std::fabs(w - end) <= same || IsOnePlace(side, w, end); };
  const bool isLow = isAt(low);
  if (!isLow && !isAt(high)) return false;
  w = isLow ? high : low;
  return true;
}

// Whether a curve stays within the tolerance between two of its values.
bool VekIntersectionCrvCrvCx2::IsOnePlace(int side, double a, double b) const {
  return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), curve_[side]->CreateParam(a),
                                      curve_[side]->CreateParam(b), curve_[side], 2 * tolerance_, 0) != 0;
}

// A value beyond which a curve has surely left the place of another one.
double VekIntersectionCrvCrvCx2::GetEndOfPlace(int side, double w, int sense) const {
  constexpr double kGrowth = 2, kShrinking = 1. / 16;
  const VekCrvLimits whole = curve_[side]->GetMaxLimits();
  const double most = std::max(whole.GetHighParam() - whole.GetLowParam(), tolerance_),
               speed = curve_[side]->EvalFirstDeriv(curve_[side]->CreateParam(w)).Norm();
  double way = speed * most > 2 * tolerance_ ? 2 * kGrowth * tolerance_ / speed : most;
  const auto isLeft = [&](double there) { return !IsOnePlace(side, w, w + sense * there); };
  while (way > tolerance_ * kShrinking && isLeft(way * kShrinking)) way *= kShrinking;
  while (way < most && !isLeft(way)) way *= kGrowth;
  return w + sense * way;
}

bool VekIntersectionCrvCrvCx2::Covers(const VekConfusionStretch& confusion, const Point& point) const {
  const auto [low, high] = std::minmax(confusion.ends[0][0], confusion.ends[1][0]);
  const double beyond = std::max(low - point.w[0], point.w[0] - high);
  const auto isFar = [&](const VekMathPoint& end) {
    return end.DistanceTo(point.at) > VekMeetingPlaces::kFar * tolerance_;
  };
  if (beyond > GetModelTolerance().MinLength() && isFar(confusion.places[0]) && isFar(confusion.places[1]))
    return false;
  for (int i = 0; i < 2; ++i) {
    const double a = confusion.ends[0][i], b = confusion.ends[1][i];
    const auto holds = [&](double w) {
      if (w >= std::min(a, b) && w <= std::max(a, b)) return true;
      const double end = std::fabs(w - a) < std::fabs(w - b) ? a : b;
      return IsOnePlace(i, w, end);
    };
    double w = point.w[i];
    if (holds(w)) continue;
    if (!GoToOtherEnd(i, w) || !holds(w)) return false;
  }
  return true;
}

// Whether a stretch covers all between two places. Curves that turn back can share several stretches with the same
// ends: each of them covers those of the others, but runs elsewhere or in the other sense.
bool VekIntersectionCrvCrvCx2::Holds(const VekConfusionStretch& stretch, const Point& from, const Point& to) const {
  if (!Covers(stretch, from) || !Covers(stretch, to)) return false;
  double sense = 1;
  for (int i = 0; i < 2; ++i) {
    if (IsOnePlace(i, from.w[i], to.w[i])) return true;
    const auto [low, high] = std::minmax(stretch.ends[0][i], stretch.ends[1][i]);
    const double start = std::max(low, std::min(from.w[i], to.w[i])),
                 end = std::min(high, std::max(from.w[i], to.w[i]));
    if (end <= start || IsOnePlace(i, start, end)) return false;
    sense *= (to.w[i] - from.w[i]) * (stretch.ends[1][i] - stretch.ends[0][i]);
  }
  const VekReturningCurves& both = GetReturning();
  return sense > 0 && (!both.DoBoth() || (both.IsOn(stretch.ends, from.w) && both.IsOn(stretch.ends, to.w)));
}

const VekReturningCurves& VekIntersectionCrvCrvCx2::GetReturning() const {
  if (!returning_) {
    const VekCrvLimits limits[] = {GetLimits(0), GetLimits(1)};
    returning_ = std::make_unique<VekReturningCurves>(configuration_.Get(), curve_, limits, tolerance_);
  }
  return *returning_;
}

// Calls visit(stretch) for all that may cover a place, which may be the closing point of a curve.
template <class Visit>
void VekIntersectionCrvCrvCx2::VisitStretchesAt(const Point& point, const Visit& visit) const {
  double w[2][2];
  int counts[2];
  for (const int i : {0, 1}) w[i][0] = w[i][1] = point.w[i], counts[i] = GoToOtherEnd(i, w[i][1]) ? 2 : 1;
  for (int i = 0; i < counts[0]; ++i)
    for (int k = 0; k < counts[1]; ++k) confusions_->VisitAt(w[0][i], w[1][k], visit);
}

bool VekIntersectionCrvCrvCx2::IsCovered(const Point& from, const Point& to) const {
  bool isCovered = false;
  VisitStretchesAt(from,
                   [&](const VekConfusionStretch& stretch) { isCovered = isCovered || Holds(stretch, from, to); });
  return isCovered;
}

void VekIntersectionCrvCrvCx2::DropCoveredPoints() {
  if (confusions_->IsEmpty()) return;
  places_.reset();
  std::erase_if(points_, [&](const Point& point) { return IsCovered(point, point); });
}

// Neighbouring points may bound a stretch that both curves share. Such a stretch grows over as many points as it can.
void VekIntersectionCrvCrvCx2::SearchConfusionsBetweenSolutions() {
  // Curves that come back meet in many other places between the ends of a stretch. Among thousands of them, the longest
  // stretches are found first along the ways.
  const bool areMany = points_.size() > kMany &&
                       std::ranges::any_of(points_, [&](const Point& point) { return IsFlat(point); }) &&
                       GetReturning().DoBoth();
  if (areMany) SearchConfusionsAlongWays();
  const auto rises = [](int side) { return [side](const Point& a, const Point& b) { return a.w[side] < b.w[side]; }; };
  std::vector<Point> places = GetPlaces();
  std::ranges::stable_sort(places, rises(0));
  SearchConfusionsBetween(places);
  // Where the second curve also crosses a shared stretch, its ends are neighbours along that curve only.
  places = GetPlaces();
  std::ranges::stable_sort(places, rises(0));
  if (!std::is_sorted(places.begin(), places.end(), rises(1)) &&
      !std::is_sorted(places.rbegin(), places.rend(), rises(1))) {
    std::ranges::stable_sort(places, rises(1));
    SearchConfusionsBetween(places);
  }
  if (!confusions_->IsEmpty() && GetReturning().DoBoth()) SearchConfusionsAlongWays();
  DropCoveredPoints();
}

void VekIntersectionCrvCrvCx2::SearchConfusionsAlongWays() {
  for (const int sense : {1, -1}) {
    std::vector<Point> places = GetPlaces();
    SortAlongStretches(places, sense);
    SearchConfusionsBetween(places);
  }
}

// Curves that keep a small distance may share more than their nearest places tell.
void VekIntersectionCrvCrvCx2::AddStretchesSideBySide() {
  if (!sideBySide_ || sideBySide_->IsEmpty()) return;
  const auto getPoint = [&](const double w[2]) {
    return Point{{w[0], w[1]}, curve_[0]->EvalPoint(curve_[0]->CreateParam(w[0]))};
  };
  for (const std::vector<VekArcsSideBySide::Stretch>& row : sideBySide_->Join(GetReturning())) {
    std::vector<std::pair<size_t, size_t>> open = {{0, row.size() - 1}};
    while (!open.empty()) {
      const auto [first, last] = open.back();
      open.pop_back();
      const Point from = getPoint(row[first].from), to = getPoint(row[last].to);
      if (IsCovered(from, to) || TryLongerConfusion(from, to) || first == last) continue;
      // Curves that stand still at their corners may not be followed over all of them.
      const size_t middle = std::midpoint(first, last);
      open.insert(open.end(), {{middle + 1, last}, {first, middle}});
    }
  }
}

// Two places of one stretch are equally far from each other on both curves. Puts together those that may be.
void VekIntersectionCrvCrvCx2::SortAlongStretches(std::vector<Point>& places, int sense) const {
  std::vector<std::pair<double, Point>> sorted;
  for (const Point& place : places)
    sorted.emplace_back(GetReturning().GetWay(0, place.w[0]) - sense * GetReturning().GetWay(1, place.w[1]), place);
  std::ranges::stable_sort(sorted, [](const auto& a, const auto& b) { return a.first < b.first; });
  for (auto from = sorted.begin(); from != sorted.end();) {
    auto to = from + 1;
    while (to != sorted.end() && to->first - (to - 1)->first <= VekMeetingPlaces::kFar * tolerance_) ++to;
    std::stable_sort(from, to, [](const auto& a, const auto& b) { return a.second.w[0] < b.second.w[0]; });
    from = to;
  }
  for (size_t i = 0; i < places.size(); ++i) places[i] = sorted[i].second;
}

// Where a stretch may end: at the points, where known ones do, and for the closing point of a curve at both ends of it.
std::vector<VekIntersectionCrvCrvCx2::Point> VekIntersectionCrvCrvCx2::GetPlaces() const {
  std::vector<Point> places = points_;
  constexpr double kSteep = 0.1;  // radians: flatter crossings may prolong a stretch beside them
  if (places.size() > kMany)
    std::erase_if(places, [&](const Point& point) {
      return !IsFlat(point, kSteep) && IsPlainCrossing(point, tolerance_ / kSteep);
    });
  VekNumberedValues onFirst;
  for (size_t i = 0; i < places.size(); ++i) onFirst.Add(places[i].w[0], i);
  const auto add = [&](const Point& point) {
    double near[2];
    for (int i = 0; i < 2; ++i) {
      const double speed = curve_[i]->EvalFirstDeriv(curve_[i]->CreateParam(point.w[i])).Norm();
      // Where a curve stands still, its speed is only rounding, and any place of it would seem near.
      near[i] = speed > 0 ? 2 * tolerance_ / speed : 0;
    }
    bool isKnown = false;
    onFirst.VisitNear(point.w[0], near[0], [&](size_t i) {
      const Point& known = places[i];
      isKnown = isKnown || (std::fabs(known.w[1] - point.w[1]) <= near[1] && IsOnePlace(0, known.w[0], point.w[0]) &&
                            IsOnePlace(1, known.w[1], point.w[1]));
    });
    if (!isKnown) onFirst.Add(point.w[0], places.size()), places.push_back(point);
  };
  for (const auto& confusion : *confusions_)
    for (const Point& end : GetEnds(*confusion)) add(end);
  for (const int side : {0, 1})
    for (size_t i = 0, n = places.size(); i < n; ++i) {
      Point twin = places[i];
      if (GoToOtherEnd(side, twin.w[side])) add(twin);
    }
  return places;
}

std::array<VekIntersectionCrvCrvCx2::Point, 2> VekIntersectionCrvCrvCx2::GetEnds(
    const VekConfusionStretch& confusion) const {
  const auto point = [&](int k) { return Point{{confusion.ends[k][0], confusion.ends[k][1]}, confusion.places[k]}; };
  return {point(0), point(1)};
}

void VekIntersectionCrvCrvCx2::SearchConfusionsBetween(const std::vector<Point>& points) {
  const size_t n = points.size();
  constexpr int kMostMisses = 4;  // an end that only touches the other curve may lie between
  struct {
    size_t start, end, tried;
    std::vector<size_t> others;  // points between its ends that it does not hold
  } last = {0, 0, 0, {}};        // the last stretch, and up to which point it did not go on
  for (size_t i = 0; i + 1 < n; ++i) {
    const bool mayPartLater = MayPartLater(points[i]);
    // Where a stretch does not go on from its start, it doesn't from its inside.
    const bool isInside = n > kMany && i < last.end && !std::ranges::binary_search(last.others, i);
    const auto isBeyond = [&](size_t j) {
      const auto goesOn = [&](int side) {
        const double to = points[last.end].w[side];
        return (to - points[i].w[side]) * (points[j].w[side] - to) > 0;
      };
      return isInside && j > last.end && j <= last.tried && goesOn(0) && goesOn(1);
    };
    int misses = 0;
    size_t found = i, end = i, tried = i;
    // A long stretch has solutions all along: each success doubles the step, and a miss resets it.
    for (size_t j = i + 1, step = 1; j < n && misses < kMostMisses;) {
      if (isInside && j < last.end) {
        const auto next = std::ranges::lower_bound(last.others, j);
        j = next == last.others.end() ? last.end : *next;
      }
      const bool isKnown = IsCovered(points[i], points[j]);
      const bool isNear = points[i].at.DistanceTo(points[j].at) <= kNear * tolerance_;
      const bool isFound = !isKnown && !isBeyond(j) && (mayPartLater || isNear) &&
                           MayRunTogether(points[i], points[j]) && TryLongerConfusion(points[i], points[j]);
      (isKnown || isFound ? end : tried) = j;
      if (isFound) {
        found = j, misses = 0, step *= 2;
        const size_t over = FindOtherEnd(points, j);
        j = over > j ? over : j + 1 < n ? std::min(j + step, n - 1) : n;
      } else if (step > 1 && !isKnown) {
        j = found + 1, step = 1;
      } else {
        misses += !isKnown;
        ++j;
      }
    }
    if (isInside || end == i) continue;
    last = {i, end, tried, {}};
    if (n <= kMany) continue;
    const VekConfusionStretch* holding = nullptr;
    VisitStretchesAt(points[i], [&](const VekConfusionStretch& stretch) {
      if (!holding && Holds(stretch, points[i], points[end])) holding = &stretch;
    });
    // A curve that turns back passes each place of the stretch several times, and runs along it only once.
    const auto isHeld = [&](const Point& point) {
      return holding && Holds(*holding, points[i], point) && Holds(*holding, point, points[end]) &&
             (!GetReturning().DoBoth() || GetReturning().IsOn(holding->ends, point.w));
    };
    for (size_t k = i + 1; k < end; ++k)
      if (!isHeld(points[k])) last.others.push_back(k);
  }
}

// Where a long stretch ends that begins at a point; else the point itself.
size_t VekIntersectionCrvCrvCx2::FindOtherEnd(const std::vector<Point>& points, size_t point) const {
  const auto isSame = [](const Point& a, const Point& b) { return a.w[0] == b.w[0] && a.w[1] == b.w[1]; };
  for (const std::array<Point, 2>& ends : longStretches_)
    for (const int k : {0, 1})
      if (isSame(ends[k], points[point]))
        for (size_t i = 0; i < points.size(); ++i)
          if (isSame(ends[1 - k], points[i])) return i;
  return point;
}

bool VekIntersectionCrvCrvCx2::TryLongerConfusion(const Point& from, const Point& to) {
  const size_t known = confusions_->size();
  std::vector<VekEndOnCurve> places;
  for (const Point* end : {&from, &to})
    places.push_back({{curve_[0]->CreateParam(end->w[0]), curve_[1]->CreateParam(end->w[1])}});
  if (!TryConfusion(
          {{VekCrvLimits(places[0].on[0], places[1].on[0], 1), VekCrvLimits(places[0].on[1], places[1].on[1], 1)}},
          places))
    return false;
  // The longer stretch takes the place of those that it holds.
  std::set<const VekConfusionStretch*> held;
  for (size_t i = known; i < confusions_->size(); ++i) {
    const VekConfusionStretch& outer = (*confusions_)[i];
    const auto visit = [&](const VekConfusionStretch& old) {
      if (old.number >= (*confusions_)[known].number) return;
      const std::array<Point, 2> inner = GetEnds(old);
      if (Holds(outer, inner[0], inner[1])) held.insert(&old);
    };
    confusions_->VisitIn(outer.reach, visit);
    for (const Point& end : GetEnds(outer)) VisitStretchesAt(end, visit);
  }
  for (const VekConfusionStretch* old : held) confusions_->Remove(*old);
  return true;
}

// Curves that keep a small distance come closest anywhere, or in one place only: their solutions do not show where the
// stretch ends.
void VekIntersectionCrvCrvCx2::GrowConfusions(const Range& range) {
  std::vector<std::array<Point, 2>> seeds;
  for (const auto& confusion : *confusions_) seeds.push_back(GetEnds(*confusion));
  for (const Point& point : points_)
    if (IsFlat(point)) seeds.push_back({point, point});
  for (const std::array<Point, 2>& seed : seeds) {
    CheckInterrupt();
    std::array<Point, 2> grown = seed;
    if (!VekContactProfile::FindSharedPart(curve_, range.on, tolerance_, grown[0].w, grown[1].w)) continue;
    if (!IsCovered(grown[0], grown[1])) TryLongerConfusion(grown[0], grown[1]);
  }
  DropCoveredPoints();
}

// Returns whether a point lies on a stretch of many arcs that the curves share, and two places a few arcs from its
// ends. A search between these and the ends finds where the stretch ends.
bool VekIntersectionCrvCrvCx2::FindLongStretch(const Range& range, const Point& point, std::array<Point, 2>& ends) {
  constexpr int kMargin = 3, kMany = 16;  // arcs
  constexpr double kOne = 1e-3;           // tolerances: curves that keep a distance have few solutions, and need each
  if (!IsFlat(point)) return false;
  double reach[2][2] = {{point.w[0], point.w[1]}, {point.w[0], point.w[1]}};
  VekContactProfile::FindReach(curve_, range.on, tolerance_, reach[0], reach[1]);
  const int first = curve_[0]->CreateParam(reach[0][0]).GetArc() + kMargin,
            last = curve_[0]->CreateParam(reach[1][0]).GetArc() - kMargin;
  if (last - first < kMany) return false;
  const VekCrvLimits onSecond(curve_[1]->CreateParam(reach[0][1]), curve_[1]->CreateParam(reach[1][1]), 1);
  std::vector<VekEndOnCurve> places;
  for (const int arc : {first, last}) {
    const VekCrvParam place = curve_[0]->CreateParam(0., arc);
    Point& end = ends[places.size()];
    end.at = curve_[0]->EvalPoint(place);
    VekDistanceMinPtCrvCx2 nearest(GetFactory(), configuration_.Get(), end.at, curve_[1], onSecond);
    nearest.Run();
    if (nearest.GetDistance() > kOne * tolerance_) return false;
    end.w[0] = place.GetParam(), end.w[1] = nearest.GetParam().GetParam();
    places.push_back({{place, nearest.GetParam()}});
  }
  // The stretch itself is found later, in the order of the others.
  const size_t known = confusions_->size();
  const bool isShared = TryConfusion(
      {{VekCrvLimits(places[0].on[0], places[1].on[0], 1), VekCrvLimits(places[0].on[1], places[1].on[1], 1)}}, places);
  while (confusions_->size() > known) confusions_->Remove((*confusions_)[known]);
  return isShared;
}

// Whether the curves leave a point side by side.
bool VekIntersectionCrvCrvCx2::IsFlat(const Point& point, double angle) const {
  const VekMathVector along[2] = {curve_[0]->EvalFirstDeriv(curve_[0]->CreateParam(point.w[0])),
                                  curve_[1]->EvalFirstDeriv(curve_[1]->CreateParam(point.w[1]))};
  return (along[0] ^ along[1]).Norm() <= angle * along[0].Norm() * along[1].Norm();
}

// Of a range: how far from a point its sides are looked at.
static constexpr double kAside = 1e-9;

// Whether the curves cross where neither ends or has a corner, also within a reach: no shared stretch ends there.
bool VekIntersectionCrvCrvCx2::IsPlainCrossing(const Point& point, double reach) const {
  constexpr double kSmooth = 0.999;  // cosine
  for (int i = 0; i < 2; ++i) {
    const double low = GetLimits(i).GetLowParam(), high = GetLimits(i).GetHighParam(),
                 speed = curve_[i]->EvalFirstDeriv(curve_[i]->CreateParam(point.w[i])).Norm(),
                 way = std::max(kAside * (high - low), reach > 0 ? reach / speed : 0);
    if (point.w[i] - way <= low || point.w[i] + way >= high) return false;
    const VekMathVector before = curve_[i]->EvalFirstDeriv(curve_[i]->CreateParam(point.w[i] - way)),
                        after = curve_[i]->EvalFirstDeriv(curve_[i]->CreateParam(point.w[i] + way));
    if (!(before * after > kSmooth * before.Norm() * after.Norm())) return false;
  }
  return !IsFlat(point);
}

// Whether both curves leave a point in about the same direction, forwards or backwards; there may be corners.
bool VekIntersectionCrvCrvCx2::MayPartLater(const Point& point) const {
  constexpr double kSame = 0.97;  // cosine; tiny chords of one curve may differ so much from the other
  // A curve that stands still at a corner shows its direction a little farther on: the place is less exact there.
  constexpr double kFarther = 1e-3, kSlow = 0.1;
  constexpr double kCorner = 2;  // tolerances: a crossing beside a corner may begin a stretch
  VekMathVector along[2][2], farther[2][2], beyond[2][2];
  for (int i = 0; i < 2; ++i)
    for (const int sense : {0, 1}) {
      const double range = GetLimits(i).GetHighParam() - GetLimits(i).GetLowParam();
      const auto look = [&](double way) {
        return curve_[i]->EvalFirstDeriv(curve_[i]->CreateParam(point.w[i] + (sense ? way : -way)));
      };
      along[i][sense] = look(kAside * range), farther[i][sense] = look(kFarther * range);
      const double speed = along[i][sense].Norm();
      if (speed >= kSlow * farther[i][sense].Norm()) farther[i][sense] = along[i][sense];
      beyond[i][sense] = speed > 0 ? look(kCorner * tolerance_ / speed) : along[i][sense];
    }
  for (const auto& d : {along, farther, beyond})
    for (const int k : {0, 1})
      for (const int m : {0, 1})
        if (d[0][k] * d[1][m] * (k == m ? 1 : -1) >= kSame * d[0][k].Norm() * d[1][m].Norm()) return true;
  return false;
}

// A quick check that avoids most attempts: between the points the first curve must stay near the second one.
bool VekIntersectionCrvCrvCx2::MayRunTogether(const Point& from, const Point& to) const {
  if (returning_ && returning_->DoBoth() && !returning_->MayRunTogether(from.w, to.w)) return false;
  const VekCrvLimits onSecond(curve_[1]->CreateParam(from.w[1]), curve_[1]->CreateParam(to.w[1]), 1);
  const auto at = [&](double ratio) {
    return curve_[0]->EvalPoint(curve_[0]->CreateParam(from.w[0] + ratio * (to.w[0] - from.w[0])));
  };
  const VekMathPoint middle = at(0.5);
  const VekMathBox box = curve_[1]->GetBoundingBox(onSecond);
  if (!box.IsContaining(middle, tolerance_)) return false;
  VekDistanceMinPtCrvCx2 nearest(GetFactory(), configuration_.Get(), middle, curve_[1], onSecond);
  nearest.Run();
  return nearest.GetDistance() <= tolerance_;
}

// --- The best place of a shared stretch

void VekIntersectionCrvCrvCx2::RunReconvergence() {
  for (const auto& confusion : *confusions_) ImproveBest(*confusion);
}

void VekIntersectionCrvCrvCx2::ImproveBest(VekConfusionStretch& stretch) {
  const int level = GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::RunReconvergence");
  VekCrvParam ends[2][2];
  stretch.record.GetFirstConfusionParam(ends[0][0], ends[0][1]);
  stretch.record.GetSecondConfusionParam(ends[1][0], ends[1][1]);
  const VekMathFunctionX* xyz[2][3];
  for (int i = 0; i < 2; ++i) curve_[i]->GetEquation(xyz[i][0], xyz[i][1], xyz[i][2]);
  const VekMathSquareDistXYs distance(3, xyz[0], xyz[1], configuration_.Get());
  using Pair = std::array<double, 2>;
  const auto square = [&](const Pair& w) { return distance.Eval(w[0], w[1]); };
  const Pair first{ends[0][0].GetParam(), ends[0][1].GetParam()}, second{ends[1][0].GetParam(), ends[1][1].GetParam()};
  Pair middle{0.5 * (first[0] + second[0]), 0.5 * (first[1] + second[1])}, best = middle;
  const double limit = tolerance_ * tolerance_;
  if (level < VekOzmVersionLevel_IntersectionCrvCrv_BestPoint_Reconverge) {
    best = square(first) <= square(second) ? first : second;
  } else if (square(middle) > limit && level >= VekOzmVersionLevel_IntersectionCrvCrv_BestPoint_ReconvergeV2) {
    VekDistanceMinPtCrvCx2 projection(GetFactory(), configuration_.Get(),
                                      curve_[0]->EvalPoint(curve_[0]->CreateParam(middle[0])), curve_[1]);
    projection.SetLimits(VekCrvLimits(ends[0][1], ends[1][1], 1));
    projection.Run();
    const Pair projected{middle[0], projection.GetParam().GetParam()};
    if (square(projected) < square(middle)) middle = best = projected;
  }
  const VekMathAttrScaleOption scale(2, 1);
  Pair found = middle;
  const bool isFound = MinimizeNewtonFunctionXY(
      distance, found[0], found[1], std::min(first[0], second[0]), std::max(first[0], second[0]),
      std::min(first[1], second[1]), std::max(first[1], second[1]), GetModelTolerance(), &scale,
      level >= VekOzmVersionLevel_Sweep_DeploySoftwareConfigurationV10 ? configuration_.Get() : nullptr);
  if (isFound && square(found) < square(best)) best = found;
  std::copy(best.begin(), best.end(), stretch.best);
  stretch.hasBest = true;
  if (isFound || level < VekOzmVersionLevel_IntersectionCrvCrv_BestConfusionCorrection) return;
  const double reached = square(best);
  if (reached <= limit && reached < square(first) && reached < square(second)) return;
  // The solver searches the whole stretch, and improves the values that it finds.
  improved_ = &stretch;
  RunCurveCurve({{VekCrvLimits(ends[0][0], ends[1][0], 1), VekCrvLimits(ends[0][1], ends[1][1], 1)}});
  improved_ = nullptr;
}

// --- Stretches that are in truth one point

void VekIntersectionCrvCrvCx2::Stabilize() {
  const bool byLevel = GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::RunOperator") >=
                       VekOzmVersionLevel_VekIntersectionCrvCrvCx2_StabConf;
  if (stabilize_ < 0 ? !byLevel : !stabilize_) return;
  confusions_->RemoveIf([&](VekConfusionStretch& stretch) {
    VekBoolean isPoint, isAmbiguous;
    VekCrvParam on1, on2;
    stretch.record.EvaluateExtremityConfusion(isPoint, isAmbiguous, on1, on2);
    if (!isPoint) return false;
    const Point point{{on1.GetParam(), on2.GetParam()}, curve_[0]->EvalPoint(on1)};
    NumberPlaces();
    if (!IsKnown(point)) points_.push_back(point);
    return true;
  });
}
