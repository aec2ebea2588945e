#include "VekClosedChainFinder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "VekMathConstants.h"
#include "VekPlacesInSpace.h"
#include "VekRegionPolygon.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

static constexpr double kSameCorner = 10;  // in resolutions: a seam is farther away

VekClosedChainFinder::VekClosedChainFinder(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves)
    : used_(curves.size()), pair_(pair), curves_(curves), ways_(curves.size()), isAroundKnown_(curves.size()) {
  std::vector<std::array<double, 4>> places;
  constexpr double kFar = 10;  // in resolutions: surely another place
  VekPlacesInSpace points;
  const auto number = [&](const double* x) {
    const VekMathPoint point = pair.EvalPoint(x);
    size_t first = places.size();
    points.VisitNear(point, kFar * pair.resolution, [&](size_t i) {
      if (i < first && pair.IsSamePlace(places[i].data(), x)) first = i;
    });
    if (first == places.size()) places.push_back({x[0], x[1], x[2], x[3]}), points.Add(point);
    return first;
  };
  for (size_t i = 0; i < curves.size(); ++i)
    if (curves[i]->GetCreatorFlag() == VekIntersectionSurSurGen::CurveMarched)
      used_[i] = true, isAroundKnown_[i] = {true, true};
  isTaken_ = used_;
  for (const VekSurSurCurveRef& curve : curves) {
    double start[4], end[4];
    curve->GetExtremities(start, end);
    const size_t first = number(start);
    ends_.push_back({first, number(end)});
  }
  // Where a region ends on a border of a surface, the surfaces may go on touching along that border.
  std::vector<bool> isInner;
  for (const VekSurSurCurveRef& curve : curves) isInner.push_back(VekIsInnerBorder(*curve.Get()));
  leaving_.resize(places.size());
  for (const bool areInner : {true, false})
    for (size_t i = 0; i < ends_.size(); ++i)
      for (const bool isForward : {true, false})
        if (isInner[i] == areInner && !used_[i]) leaving_[ends_[i][isForward ? 0 : 1]].push_back({i, isForward});
}

void VekClosedChainFinder::Take(const std::vector<VekChainLink>& chain) {
  for (const VekChainLink& link : chain) isTaken_[link.curve] = true;
}

bool VekClosedChainFinder::Next(std::vector<VekChainLink>& chain) {
  if (std::exchange(isAround_, false)) used_ = isTaken_;
  for (; from_ < ends_.size(); ++from_) {
    if (used_[from_]) continue;
    chain = {{from_, true}};
    used_[from_] = true;
    isDeadEnd_.assign(leaving_.size(), false);
    if (GoOn(chain, ends_[from_][1], ends_[from_][0])) {
      std::vector<VekChainLink> rest = std::exchange(chain, {});
      chain = TakeRing(rest);
      for (const VekChainLink& link : rest) used_[link.curve] = false;
      return true;
    }
    used_[from_] = false;
  }
  return false;
}

// Tries the ways from each place in turn. No recursion: a border may consist of any number of curves.
bool VekClosedChainFinder::GoOn(std::vector<VekChainLink>& chain, size_t at, size_t goal) {
  struct Visit {
    size_t place, tried = 0;
    std::vector<VekChainLink> sorted{};  // empty: as they are
  };
  std::vector<Visit> visits;
  const auto isLeading = [&](size_t place) {
    if (isDeadEnd_[place]) return false;
    visits.push_back({.place = place});
    if (isAround_ && leaving_[place].size() > 2)
      visits.back().sorted = leaving_[place], SortByTurn(chain.back(), visits.back().sorted);
    return true;
  };
  if (at == goal) return true;
  if (!isLeading(at)) return false;
  while (!visits.empty()) {
    Visit& visit = visits.back();
    const std::vector<VekChainLink>& links = visit.sorted.empty() ? leaving_[visit.place] : visit.sorted;
    while (visit.tried < links.size() && used_[links[visit.tried].curve]) ++visit.tried;
    if (visit.tried < links.size()) {
      const VekChainLink link = links[visit.tried++];
      used_[link.curve] = true;
      chain.push_back(link);
      const size_t end = ends_[link.curve][link.isForward ? 1 : 0];
      if (end == goal) return true;
      if (isLeading(end)) continue;
    } else {
      isDeadEnd_[visit.place] = true;
      visits.pop_back();
      if (visits.empty()) break;
    }
    used_[chain.back().curve] = false;
    chain.pop_back();
  }
  return false;
}

bool VekClosedChainFinder::NextAround(std::vector<VekChainLink>& chain) {
  isAround_ = true;
  const auto getStart = [&](const VekChainLink& link) { return ends_[link.curve][link.isForward ? 0 : 1]; };
  for (;;) {
    for (; rest_.empty() && around_ < 2 * ends_.size(); ++around_) {
      const VekChainLink first{around_ / 2, around_ % 2 == 0};
      if (isAroundKnown_[first.curve][first.isForward]) continue;
      rest_ = {first};
      used_.assign(used_.size(), false), isDeadEnd_.assign(leaving_.size(), false);
      used_[first.curve] = true;
      if (!GoOn(rest_, ends_[first.curve][first.isForward ? 1 : 0], getStart(first))) rest_.clear();
    }
    if (rest_.empty()) return false;
    chain = TakeRing(rest_);
    bool hasChoice = false, hasTaken = false;
    for (const VekChainLink& link : chain) {
      isAroundKnown_[link.curve][link.isForward] = true;
      hasChoice |= leaving_[getStart(link)].size() > 2;
      hasTaken |= isTaken_[link.curve];
    }
    if (hasChoice && !hasTaken) return true;
  }
}

// Curves that go on at the same parameters come first: at a seam, others continue on its other side.
void VekClosedChainFinder::SortByTurn(const VekChainLink& last, std::vector<VekChainLink>& next) {
  const auto getEnd = [&](const VekChainLink& link, bool isStart) -> const End& {
    std::optional<std::array<End, 2>>& ends = ways_[link.curve];
    if (!ends) {
      double x[2][4];
      curves_[link.curve]->GetExtremities(x[0], x[1]);
      const VekRegionPolygon line = VekMakePolygon(curves_, {{link.curve, true}}, 0);
      ends.emplace();
      for (const size_t i : {0, 1}) {
        std::copy_n(x[i], 4, (*ends)[i].place.begin());
        const size_t beside = i == 0 ? 1 : line.u.size() - 2;
        (*ends)[i].way =
            std::atan2((line.v[beside] - x[i][1]) * pair_.speed[1], (line.u[beside] - x[i][0]) * pair_.speed[0]);
      }
    }
    return (*ends)[link.isForward == isStart ? 0 : 1];
  };
  const End& end = getEnd(last, false);
  const auto rate = [&](const VekChainLink& link) {
    const End& start = getEnd(link, true);
    bool isElsewhere = false;
    for (size_t k = 0; k < 4; ++k)
      isElsewhere |= std::fabs(start.place[k] - end.place[k]) * pair_.speed[k] > kSameCorner * pair_.resolution;
    const double turn = end.way - start.way;
    constexpr double kBack = 1e-6;  // curves on the two sides of a seam lead back on one way
    return std::pair(isElsewhere, turn > kBack ? turn : turn + Vek2PI);
  };
  std::ranges::stable_sort(next, {}, rate);
}

// Takes the first links between two passages of one place out of a closed chain: regions may touch at a corner, and so
// may a region and its hole. Takes all where there is no such place. What is left is closed, too.
std::vector<VekChainLink> VekClosedChainFinder::TakeRing(std::vector<VekChainLink>& chain) const {
  std::unordered_map<size_t, size_t> passages;  // the link that starts at a place
  for (size_t end = 0; end < chain.size(); ++end) {
    const VekChainLink& link = chain[end];
    const auto [passage, isFirst] = passages.try_emplace(ends_[link.curve][link.isForward ? 0 : 1], end);
    if (isFirst) continue;
    const auto from = chain.begin() + static_cast<long>(passage->second), to = chain.begin() + static_cast<long>(end);
    const std::vector<VekChainLink> ring(from, to);
    chain.erase(from, to);
    return ring;
  }
  return std::exchange(chain, {});
}
