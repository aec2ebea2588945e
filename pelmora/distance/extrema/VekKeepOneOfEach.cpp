#include "VekKeepOneOfEach.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekMathInterruption.h"

std::vector<VekBestPlaces> VekKeepOneOfEach(std::vector<VekBestPlaces> found,
                                            const std::vector<VekCreasedDescent::Variable>& variables,
                                            double resolution, const VekMovePlaces& move) {
  constexpr double kBetween = 0.9;  // of the way from one to the other: what ends there belongs to neither alone
  constexpr double kAtEnd = 0.02;   // of the way: what moves so close to an end is that
  constexpr double kShares[] = {0.37, 0.71, 0.14};  // of the way: uneven, so that it rarely leads to a third place
  constexpr int kPasses = 4, kPassesToEnd = 8;      // these are longer
  constexpr double kNear = 0.03;  // of the whole: members so close to another one are not needed to find more
  const auto getWay = [](const VekBestPlaces& a, const VekBestPlaces& b) {
    return a.on[0].DistanceTo(b.on[0]) + a.on[1].DistanceTo(b.on[1]);
  };
  const auto getBetween = [&](const VekBestPlaces& a, const VekBestPlaces& b, double share) {
    VekBestPlaces between = a;
    for (size_t k = 0; k < a.x.size(); ++k) {
      const double low = variables[k].stretches.front(), high = variables[k].stretches.back(), turn = high - low;
      double way = b.x[k] - a.x[k];
      if (variables[k].isClosed && std::fabs(way) > 0.5 * turn) way -= std::copysign(turn, way);  // over the seam
      double& x = between.x[k] = a.x[k] + share * way;
      if (x < low || x > high) x += x < low ? turn : -turn;
    }
    return between;
  };
  // Whether all places of the first shape between two of them are as near, with places of the second one between
  // theirs.
  const auto isLevel = [&](const VekBestPlaces& a, const VekBestPlaces& b) {
    return std::all_of(std::begin(kShares), std::end(kShares), [&](double share) {
      VekBestPlaces between = getBetween(a, b, share);
      const double least = std::min(a.distance, b.distance) - resolution,
                   most = std::max(a.distance, b.distance) + resolution;
      move(between, VekMoves::kNone);
      if (between.distance <= most) return between.distance >= least;  // a nearer place lies beyond a rise
      move(between, VekMoves::kSecondShape);
      return between.distance >= least && between.distance <= most &&
             std::min(getWay(a, between), getWay(between, b)) > kAtEnd * getWay(a, b);
    });
  };
  // Whether others lead from one to the other. Places that stand alone at equal intervals, as on a thread, and two
  // lines side by side, seem to do so from afar: the way is looked at ever closer to both ends.
  const auto isOneLine = [&](const VekBestPlaces& a, const VekBestPlaces& b, double whole) {
    if (whole <= resolution || isLevel(a, b)) return true;
    for (const bool goesToEnd : {false, true}) {
      VekBestPlaces from = a, to = b;
      double way = whole;
      for (int pass = 0; pass < (goesToEnd ? kPassesToEnd : kPasses) && way > resolution; ++pass) {
        if (pass > 0 && isLevel(from, to)) break;
        VekBestPlaces between = getBetween(from, to, kShares[0]);
        move(between, VekMoves::kAll);
        const double ways[2] = {getWay(from, between), getWay(between, to)};
        if (std::fabs(between.distance - a.distance) > resolution || std::max(ways[0], ways[1]) > kBetween * way)
          return false;
        way = ways[goesToEnd];
        (goesToEnd ? from : to) = std::move(between);
      }
    }
    return true;
  };
  std::stable_sort(found.begin(), found.end(),
                   [](const VekBestPlaces& a, const VekBestPlaces& b) { return a.distance < b.distance; });
  if (!move) {
    std::vector<VekBestPlaces> kept;
    for (VekBestPlaces& places : found)
      if (std::none_of(kept.begin(), kept.end(),
                       [&](const VekBestPlaces& other) { return getWay(other, places) <= resolution; }))
        kept.push_back(std::move(places));
    return kept;
  }
  double whole = 0;
  for (const VekBestPlaces& places : found) whole = std::max(whole, getWay(found[0], places));
  struct Member {
    VekBestPlaces places;
    size_t first;  // of the same line or area, by way of others
  };
  std::vector<Member> members;
  const auto getFirst = [&](size_t i) {
    while (members[i].first != i) i = members[i].first = members[members[i].first].first;
    return i;
  };
  for (VekBestPlaces& places : found) {
    VekMathInterruption::Check();
    std::vector<std::pair<double, size_t>> near;  // the nearest member of each line
    for (size_t j = 0; j < members.size(); ++j) {
      if (std::fabs(members[j].places.distance - places.distance) > resolution) continue;
      const double way = getWay(members[j].places, places);
      const size_t line = getFirst(j);
      const auto known =
          std::find_if(near.begin(), near.end(), [&](const auto& other) { return getFirst(other.second) == line; });
      if (known == near.end())
        near.emplace_back(way, j);
      else if (way < known->first)
        *known = {way, j};
    }
    std::sort(near.begin(), near.end());
    size_t own = members.size();
    bool isNeeded = true;
    for (const auto& [way, j] : near) {
      if (!isOneLine(members[j].places, places, way)) continue;
      const size_t line = getFirst(j);
      if (own == members.size())
        own = line, isNeeded = way > std::max(resolution, kNear * whole);
      else
        members[std::max(own, line)].first = std::min(own, line), own = std::min(own, line);
      if (!isNeeded) break;
    }
    if (isNeeded) members.push_back({std::move(places), own});
  }
  std::vector<VekBestPlaces> kept;
  for (size_t i = 0; i < members.size(); ++i)
    if (members[i].first == i) kept.push_back(std::move(members[i].places));
  return kept;
}
