#include "VekClosedChainFinder.h"

#include <array>

#include "VekPlacesInSpace.h"
#include "VekRegionPolygon.h"
#include "VekSurSurPair.h"

VekClosedChainFinder::VekClosedChainFinder(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves)
    : used_(curves.size()) {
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
        if (isInner[i] == areInner) leaving_[ends_[i][isForward ? 0 : 1]].push_back({i, isForward});
}

bool VekClosedChainFinder::Next(std::vector<VekChainLink>& chain) {
  for (; from_ < ends_.size(); ++from_) {
    if (used_[from_]) continue;
    chain = {{from_, true}};
    used_[from_] = true;
    isDeadEnd_.assign(leaving_.size(), false);
    if (GoOn(chain, ends_[from_][1], ends_[from_][0])) {
      CutAtCorner(chain);
      return true;
    }
    used_[from_] = false;
  }
  return false;
}

bool VekClosedChainFinder::GoOn(std::vector<VekChainLink>& chain, size_t at, size_t goal) {
  if (at == goal) return true;
  if (isDeadEnd_[at]) return false;
  for (const VekChainLink& link : leaving_[at]) {
    if (used_[link.curve]) continue;
    used_[link.curve] = true;
    chain.push_back(link);
    if (GoOn(chain, ends_[link.curve][link.isForward ? 1 : 0], goal)) return true;
    chain.pop_back();
    used_[link.curve] = false;
  }
  isDeadEnd_[at] = true;
  return false;
}

// Keeps the first links between two passages of one place, and gives the others back: regions may touch at a corner.
void VekClosedChainFinder::CutAtCorner(std::vector<VekChainLink>& chain) {
  const auto getStart = [&](const VekChainLink& link) { return ends_[link.curve][link.isForward ? 0 : 1]; };
  for (size_t end = 1; end < chain.size(); ++end)
    for (size_t start = 0; start < end; ++start) {
      if (getStart(chain[start]) != getStart(chain[end])) continue;
      for (size_t i = 0; i < chain.size(); ++i) used_[chain[i].curve] = i >= start && i < end;
      chain = {chain.begin() + static_cast<long>(start), chain.begin() + static_cast<long>(end)};
      return;
    }
}
