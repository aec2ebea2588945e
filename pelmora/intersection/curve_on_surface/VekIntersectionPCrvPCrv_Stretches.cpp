// Which of the places that are found are ends of stretches that both curves share.

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <numeric>
#include <optional>

#include "VekContactProfile.h"
#include "VekFindFoot.h"
#include "VekFormulaBreaks.h"
#include "VekGrowingBoxes.h"
#include "VekLongArc.h"
#include "VekMathConstants.h"
#include "VekPCrvPCrvState.h"
#include "VekPCurve.h"
#include "VekReturningCurves.h"
#include "VekSpreadOverArcs.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/intersection/VekCrvCrvSolution.h"

using State = VekIntersectionPCrvPCrv::State;

namespace {

constexpr double kCorner = 10;  // tolerances that corners leave open: there a curve runs beside itself for so long
constexpr size_t kFew = 16;     // places, which are compared sooner than the curves are looked at

VekMathBox GetBox(const State::Confusion& found) {  // of the values on both curves
  return VekMathBox(VekMathPoint(found.start.w[0], found.start.w[1], 0),
                    VekMathPoint(found.end.w[0], found.end.w[1], 0));
}

}  // namespace

// --- Stretches

// Curves that run together, though not on each other, are nearest somewhere on the way only. Where one touches the
// other, the ends of the common stretch are searched on both sides of that place, as far as the curves reach.
void State::AddSharedEnds() {
  const size_t n = points.size();
  const double nothing = GetTolerance().Epsg();
  std::vector<Confusion> shared;
  VekGrowingBoxes boxes;                                // of these
  Place parted[2] = {{{HUGE_VAL, 0}, 0}, {{0, 0}, 0}};  // the last ends of both curves that failed
  for (size_t k = 0; k < n; ++k) {
    const Place at = points[k];
    const auto isOn = [&](int i) {
      const Confusion& known = shared[static_cast<size_t>(i)];
      return IsInside(known, at) && (!GetReturning().DoBoth() || GetReturning().AreEven(known.start.w, at.w));
    };
    if (n > kFew && boxes.FindNear(VekMathPoint(at.w[0], at.w[1], 0), GetReach(at), isOn)) continue;
    const VekMathVector t[2] = {curve[0]->EvalFirstDeriv(GetParam(0, at.w[0])),
                                curve[1]->EvalFirstDeriv(GetParam(1, at.w[1]))};
    const double speed[2] = {t[0].Norm(), t[1].Norm()};
    constexpr double kAlong = 1e-3;  // steeper ones share no more than a place
    if (!(speed[0] * speed[1] > 0 && (t[0] ^ t[1]).Norm() <= kAlong * speed[0] * speed[1])) continue;
    const double sense = t[0] * t[1] > 0 ? 1 : -1;
    Place ends[2];
    for (const int way : {-1, 1}) {
      // The curve that ends first ends the stretch.
      const double last[2] = {way > 0 ? limits[0].GetHighParam() : limits[0].GetLowParam(),
                              way * sense > 0 ? limits[1].GetHighParam() : limits[1].GetLowParam()};
      const double left[2] = {std::fabs(last[0] - at.w[0]) * speed[0], std::fabs(last[1] - at.w[1]) * speed[1]};
      const auto getEnd = [&](int first) {
        const int other = 1 - first;
        const double along = other == 0 ? way : way * sense;
        Place end;
        end.w[first] = last[first];
        end.w[other] = GetFoot(first, last[first], at.w[other] + along * left[first] / speed[other],
                               limits[other].GetLowParam(), limits[other].GetHighParam());
        end.gap = At(0, end.w[0]).DistanceTo(At(1, end.w[1]));
        return end;
      };
      const int first = left[1] < left[0];
      Place& end = ends[way > 0];
      end = getEnd(first);
      if (end.gap > tangential) end = getEnd(1 - first);  // curves change their speed
    }
    const auto isSame = [&](int k) {
      return std::fabs(ends[k].w[0] - parted[k].w[0]) <= nothing && std::fabs(ends[k].w[1] - parted[k].w[1]) <= nothing;
    };
    if ((isSame(0) && isSame(1)) || !RunTogether(ends[0], ends[1])) {  // they may part before, as at a corner
      const VekCurve* const curves[2] = {curve[0], curve[1]};
      std::copy(ends, ends + 2, parted);
      double part[2][2] = {{at.w[0], at.w[1]}, {at.w[0], at.w[1]}};
      if (!VekContactProfile::FindSharedPart(curves, limits, confusion, part[0], part[1])) continue;
      for (const int i : {0, 1}) ends[i] = {{part[i][0], part[i][1]}, At(0, part[i][0]).DistanceTo(At(1, part[i][1]))};
      if (!RunTogether(ends[0], ends[1])) continue;
    }
    shared.push_back({ends[0], ends[1]}), boxes.Add(GetBox(shared.back()));
    for (const Place& end : ends)
      if (std::ranges::none_of(points, [&](const Place& known) {
            return std::fabs(known.w[0] - end.w[0]) * speed[0] <= extremity &&
                   std::fabs(known.w[1] - end.w[1]) * speed[1] <= extremity;
          }))
        points.push_back(end);
  }
}

// Neighbours along the first curve between which the curves run together bound a confusion. It grows over as many
// places as it can. Curves that come back share several ones between the same places: the ways along both then tell
// which places belong together.
void State::FindConfusions() {
  const bool areMany = points.size() > kFew;
  std::vector<bool> isInside = JoinPlaces(areMany && GetReturning().DoBoth());
  if (!areMany && points.size() > 2 && !confusions.empty() && GetReturning().DoBoth()) isInside = JoinPlaces(true);
  size_t k = 0;
  std::erase_if(points, [&](const Place&) { return isInside[k++]; });
  AddStretchesSideBySide();
}

// Curves that keep a small distance may share more than their nearest places tell.
void State::AddStretchesSideBySide() {
  if (sideBySide->IsEmpty()) return;
  const std::vector<std::vector<VekArcsSideBySide::Stretch>> stretches = sideBySide->Join(GetReturning());
  if (stretches.empty()) return;
  VekGrowingBoxes known, added;
  for (const Confusion& found : confusions) known.Add(GetBox(found));
  std::vector<bool> isPart(confusions.size(), false);
  std::vector<Confusion> others;
  for (const std::vector<VekArcsSideBySide::Stretch>& stretch : stretches) {
    const auto getPlace = [&](const double w[2]) { return Place{{w[0], w[1]}, At(0, w[0]).DistanceTo(At(1, w[1]))}; };
    Confusion found{getPlace(stretch.front().from), getPlace(stretch.back().to)};
    bool isKnown = false;
    for (bool hasGrown = true; hasGrown && !isKnown;) {
      hasGrown = false;
      known.VisitMeeting(GetBox(found), [&](int i) {
        const size_t k = static_cast<size_t>(i);
        if (isPart[k]) return;
        if (!isKnown && Holds(confusions[k], found))
          isKnown = true;
        else if (Holds(found, confusions[k]))
          isPart[k] = true;
        else if (!isKnown && GrowOver(found, confusions[k]))
          isPart[k] = hasGrown = true;
      });
    }
    if (!isKnown) others.push_back(found), added.Add(GetBox(found));
  }
  size_t k = 0;
  std::erase_if(confusions, [&](const Confusion&) { return isPart[k++]; });
  std::erase_if(points, [&](const Place& place) {
    return added.FindNear(VekMathPoint(place.w[0], place.w[1], 0), GetReach(place),
                          [&](int i) { return IsInside(others[static_cast<size_t>(i)], place); });
  });
  confusions.insert(confusions.end(), others.begin(), others.end());
  std::ranges::stable_sort(confusions,
                           [](const Confusion& a, const Confusion& b) { return a.start.w[0] < b.start.w[0]; });
}

// Whether one stretch runs along another one as a part of it, but for what corners leave open.
bool State::Holds(const Confusion& outer, const Confusion& inner) const {
  const double ends[2][2] = {{outer.start.w[0], outer.start.w[1]}, {outer.end.w[0], outer.end.w[1]}};
  for (const int c : {0, 1}) {
    const auto [low, high] = std::minmax(ends[0][c], ends[1][c]);
    if ((ends[1][c] - ends[0][c]) * (inner.end.w[c] - inner.start.w[c]) <= 0) return false;
    for (const double w : {inner.start.w[c], inner.end.w[c]})
      if ((w < low && GetLength(c, low, w) > kCorner * confusion) ||
          (w > high && GetLength(c, high, w) > kCorner * confusion))
        return false;
  }
  return GetReturning().IsOn(ends, inner.start.w) && GetReturning().IsOn(ends, inner.end.w);
}

// Puts two stretches together where each goes on beyond an end of the other. Returns whether they do.
bool State::GrowOver(Confusion& found, const Confusion& other) const {
  const Place &first = found.start.w[0] < other.start.w[0] ? other.start : found.start,
              &last = found.end.w[0] < other.end.w[0] ? found.end : other.end;
  const double sense = found.end.w[1] - found.start.w[1];
  if (sense * (other.end.w[1] - other.start.w[1]) <= 0) return false;
  if (last.w[0] <= first.w[0] || sense * (last.w[1] - first.w[1]) <= 0) return false;
  for (const int c : {0, 1})
    if (GetLength(c, first.w[c], last.w[c]) <= kCorner * confusion) return false;
  const double ends[2][2] = {{found.start.w[0], found.start.w[1]}, {found.end.w[0], found.end.w[1]}};
  if (!GetReturning().IsOn(ends, other.start.w) || !GetReturning().IsOn(ends, other.end.w)) return false;
  found = {found.start.w[0] < other.start.w[0] ? found.start : other.start,
           found.end.w[0] < other.end.w[0] ? other.end : found.end};
  return true;
}

std::vector<bool> State::JoinPlaces(bool byWay) {
  // Places that the ways put together lie on one stretch as far as it goes, but for some that corners put there, too.
  constexpr int kMostMisses = 8;
  confusions.clear();
  const size_t n = points.size();
  std::vector<bool> isInside(n, false), isEnd(n, false), isJoined[2] = {isInside, isInside};
  const std::vector<std::array<int, 2>> parts = GetParts();
  std::map<std::array<int, 3>, std::vector<size_t>> neighbours[2];
  std::vector<int> rows[2];
  for (const int against : {0, 1}) {
    rows[against] = byWay ? GetRows(against ? -1 : 1) : std::vector<int>(n, 0);
    for (size_t i = 0; i < n; ++i) neighbours[against][{parts[i][0], parts[i][1], rows[against][i]}].push_back(i);
  }
  double reached = 0;  // by the stretches so far, on the first curve
  std::vector<double> ways[2];
  if (n > kFew)
    for (const int c : {0, 1})
      for (const Place& place : points) ways[c].push_back(GetReturning().GetWay(c, place.w[c]));
  // Curves that run together are equally long, but for those that waver. One that turns back on the other is longer.
  const auto areEven = [&](size_t from, size_t to) {
    if (ways[0].empty()) return true;
    constexpr double kEven = 0.01;
    const double way[] = {std::fabs(ways[0][to] - ways[0][from]), std::fabs(ways[1][to] - ways[1][from])};
    return std::fabs(way[0] - way[1]) <= std::max(kCorner * confusion, kEven * way[0]);
  };
  for (size_t i = 0; i < n; ++i) {
    if (isInside[i] && !isEnd[i] && !byWay) continue;
    for (const int against : {0, 1}) {
      if (isJoined[against][i]) continue;
      size_t last = i;
      const std::vector<size_t>& others = neighbours[against][{parts[i][0], parts[i][1], rows[against][i]}];
      int misses = 0;
      for (auto j = std::ranges::upper_bound(others, i); j != others.end() && (!byWay || misses < kMostMisses); ++j) {
        if (!areEven(last, *j)) continue;
        const double from = points[last].w[1], to = points[*j].w[1];
        if ((against ? to > from : to < from) && GetLength(1, from, to) > extremity) continue;
        if (RunTogether(points[last], points[*j]))
          last = *j, misses = 0;
        else
          ++misses;
      }
      const Confusion found{points[i], points[last]};
      const auto isHeldBy = [&](const Confusion& known) {
        return IsInside(known, found.start) && IsInside(known, found.end);
      };
      const bool isCorner = GetLength(0, found.start.w[0], found.end.w[0]) <= kCorner * confusion;
      const bool isBeyond =
          confusions.empty() || (found.end.w[0] > reached && GetLength(0, reached, found.end.w[0]) > extremity);
      if (last == i || ((!byWay || isCorner) && !isBeyond && std::ranges::any_of(confusions, isHeldBy))) continue;
      if (byWay)
        for (auto j = std::ranges::lower_bound(others, i); j != others.end() && *j <= last; ++j)
          isJoined[against][*j] = true;
      const auto isBeside = [&](size_t k, double end) { return GetLength(0, end, points[k].w[0]) <= extremity; };
      // A curve that goes round another time begins at the closing point of the other one again.
      const auto isOtherEnd = [&](const Place& place) {
        for (const Place* end : {&found.start, &found.end})
          for (const int c : {0, 1})
            if (GetLength(c, end->w[c], place.w[c]) <= extremity &&
                GetLength(1 - c, end->w[1 - c], place.w[1 - c]) > kCorner * confusion)
              return true;
        return false;
      };
      const auto mark = [&](size_t k) {
        if (!IsInside(found, points[k])) return;
        isInside[k] = true;
        if (isOtherEnd(points[k])) isEnd[k] = true;
      };
      for (size_t k = i; k > 0 && isBeside(k - 1, found.start.w[0]); --k) mark(k - 1);
      for (size_t k = i; k < n && (k <= last || isBeside(k, found.end.w[0])); ++k) mark(k);
      reached = confusions.empty() ? found.end.w[0] : std::max(reached, found.end.w[0]);
      isEnd[i] = isEnd[last] = true;
      confusions.push_back(found);
    }
  }
  return isInside;
}

// Two places of one stretch are equally far from each other on both curves, which run in one sense or against each
// other. Gives places that may be on one stretch the same number.
std::vector<int> State::GetRows(int sense) const {
  constexpr double kFar = 5;  // tolerances
  std::vector<std::pair<double, size_t>> ways;
  for (size_t i = 0; i < points.size(); ++i)
    ways.emplace_back(GetReturning().GetWay(0, points[i].w[0]) - sense * GetReturning().GetWay(1, points[i].w[1]), i);
  std::ranges::sort(ways);
  std::vector<int> rows(points.size());
  for (size_t k = 1; k < ways.size(); ++k)
    rows[ways[k].second] = rows[ways[k - 1].second] + (ways[k].first - ways[k - 1].first > kFar * confusion);
  return rows;
}

const VekReturningCurves& State::GetReturning() const {
  if (!returning) {
    const VekCurve* const curves[2] = {curve[0], curve[1]};
    returning = std::make_unique<VekReturningCurves>(configuration.Get(), curves, limits, confusion);
  }
  return *returning;
}

// Gives each place the numbers of the parts of both curves on which it lies. Between two parts the curves are apart
// somewhere, and so don't run together from one to the other: it is tried at the ends of arcs between them, or else
// halfway.
std::vector<std::array<int, 2>> State::GetParts() const {
  std::vector<std::array<int, 2>> parts(points.size(), {0, 0});
  if (points.size() <= kFew) return parts;
  for (int c = 0; c < 2; ++c) {
    std::vector<double> breaks;
    VekAddFormulaBreaks(curve[c].Get(), limits[c].GetLowParam(), limits[c].GetHighParam(), breaks);
    std::ranges::sort(breaks);
    const int other = 1 - c;
    std::optional<VekLongArc> single;  // the other curve, if it has no more than one arc
    if (curve[other]->GetNumberOfArcs() == 1) {
      const VekCrvParam low = limits[other].GetLow(), high = limits[other].GetHigh();
      VekArcStretch whole{low.GetArc(), low.GetLocalParam(), high.GetLocalParam(), {}};
      curve[other]->GetBoundingBox(limits[other], whole.box);
      single.emplace(curve[other].Get(), whole);
    }
    const auto isApart = [&](double w) {
      constexpr double kForRounding = 1.01;
      const VekMathPoint place = At(c, w);
      if (single) return single->FindNear(VekMathBox(place, place), kForRounding * confusion, false).empty();
      if (IsOnAnArc(other, place)) return false;
      VekDistanceMinPtCrvCx2 nearest(factory, configuration.Get(), place, curve[other].Get(), limits[other]);
      nearest.Run();
      return nearest.GetDistance() > kForRounding * confusion;
    };
    std::vector<size_t> order(points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, [&](size_t a, size_t b) { return points[a].w[c] < points[b].w[c]; });
    for (size_t k = 1; k < order.size(); ++k) {
      const double from = points[order[k - 1]].w[c], to = points[order[k]].w[c];
      auto at = std::ranges::upper_bound(breaks, from);
      bool areApart = (at == breaks.end() || *at >= to) && isApart((from + to) / 2);
      for (; !areApart && at != breaks.end() && *at < to; ++at)
        if ((areApart = isApart(*at))) break;
      parts[order[k]][c] = parts[order[k - 1]][c] + areApart;
    }
  }
  return parts;
}

// Whether a curve passes a place within the tolerance. It may do so thousands of times, and one is enough.
bool State::IsOnAnArc(int side, const VekMathPoint& place) const {
  bool isFound = false;
  const double square = confusion * confusion;
  curve[side]->VisitArcsNear(
      place, limits[side].GetLow().GetArc(), limits[side].GetHigh().GetArc(), square, [&](int arc) {
        VekCrvLimits span = curve[side]->GetInternalArcLimits(arc);
        if (span.SetToIntersection(limits[side]) != 0) return true;
        VekDistanceMinPtCrvCx2 nearest(factory, configuration.Get(), place, curve[side].Get(), span);
        nearest.Run();
        isFound = nearest.GetDistance() <= confusion;
        return !isFound;
      });
  return isFound;
}

bool State::IsInside(const Confusion& found, const Place& place) const {
  for (int c = 0; c < 2; ++c) {
    const double w = place.w[c], low = std::min(found.start.w[c], found.end.w[c]),
                 high = std::max(found.start.w[c], found.end.w[c]);
    if ((w < low && GetLength(c, low, w) > extremity) || (w > high && GetLength(c, high, w) > extremity)) return false;
  }
  return true;
}

bool State::RunTogether(const Place& from, const Place& to) const {
  if (!(to.w[0] - from.w[0] > GetTolerance().Epsg()) || std::fabs(to.w[1] - from.w[1]) <= GetTolerance().Epsg())
    return false;
  const auto isNear = [&](int c, double w, double* foot = nullptr) {
    const int other = 1 - c;
    const double ratio = (w - from.w[c]) / (to.w[c] - from.w[c]),
                 guess = from.w[other] + ratio * (to.w[other] - from.w[other]),
                 there = GetFoot(c, w, guess, from.w[other], to.w[other]);
    if (foot) *foot = there;
    return At(c, w).DistanceTo(At(other, there)) <= confusion;
  };
  constexpr int kSamples = 9;
  for (int i = 0; i < kSamples; ++i) {
    // The middle comes first: that rejects most curves at once.
    const int k = (i + kSamples / 2) % kSamples;
    const double ratio = 0.5 - 0.5 * std::cos((2 * k + 1) * VekPI / (2 * kSamples));
    // Checks both curves: one of them may make a loop between two places that are one on the other.
    for (int c = 0; c < 2; ++c)
      if (!isNear(c, from.w[c] + ratio * (to.w[c] - from.w[c]))) return false;
  }
  for (int c = 0; c < 2; ++c) {
    if (curve[c]->GetNumberOfArcs() < 2) continue;
    const int other = 1 - c;
    const std::vector<double> places = VekSpreadOverArcs(curve[c], from.w[c], to.w[c], 1);
    double last = from.w[other];
    for (size_t i = 1; i + 1 < places.size(); ++i) {
      double foot;
      if (!isNear(c, places[i], &foot)) return false;
      const bool turnsBack = (foot - last) * (to.w[other] - from.w[other]) < 0;  // on its own line
      if (turnsBack && GetLength(other, last, foot) > extremity) return false;
      last = foot;
    }
  }
  return true;
}

// The place of the other curve nearest to one of this side, from a guess, between two bounds.
double State::GetFoot(int side, double w, double guess, double bound1, double bound2) const {
  return VekFindFoot(*curve[1 - side], At(side, w), guess, std::min(bound1, bound2), std::max(bound1, bound2),
                     1e-3 * confusion);
}

void State::Stabilize() {
  std::erase_if(confusions, [&](const Confusion& found) {
    const auto param = [&](int side, const Place& place) { return GetParam(side, place.w[side]); };
    VekCrvCrvSolution record(factory, configuration.Get(), nullptr, const_cast<VekPCurve*>(curve[0].Get()),
                             const_cast<VekPCurve*>(curve[1].Get()), limits[0], limits[1], param(0, found.start),
                             param(1, found.start), param(0, found.end), param(1, found.end), 1);
    VekBoolean isPoint, isAmbiguous;
    VekCrvParam on1, on2;
    record.EvaluateExtremityConfusion(isPoint, isAmbiguous, on1, on2);
    if (isPoint) points.push_back({{on1.GetParam(), on2.GetParam()}, 0});
    return isPoint != 0;
  });
}
