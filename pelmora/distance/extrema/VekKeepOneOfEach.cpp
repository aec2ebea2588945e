#include "VekKeepOneOfEach.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekHoldsBetween.h"
#include "VekMathInterruption.h"
#include "VekPlacesInSpace.h"

namespace {

double MeasureWay(const VekBestPlaces& a, const VekBestPlaces& b) {
  return a.on[0].DistanceTo(b.on[0]) + a.on[1].DistanceTo(b.on[1]);
}

// Decides whether two pairs of places are connected by others that are as good.
class LineTest {
 public:
  // `count`: the number of all pairs. The more there are, the more of them may stand alone between two, and the closer
  // the way between these is looked at.
  LineTest(const std::vector<VekCreasedDescent::Variable>& variables, double resolution, const VekMovePlaces& move,
           size_t count)
      : variables_(variables), resolution_(resolution), move_(move) {
    constexpr int kLeastPasses = 4, kLeastPassesToEnd = 8;  // these are longer
    const double ways = std::log(2. * double(count));
    passes_[0] = std::max(kLeastPasses, int(std::ceil(-ways / std::log(kShare))));
    passes_[1] = std::max(kLeastPassesToEnd, int(std::ceil(-ways / std::log(1 - kShare))));
  }

  // `whole`: the way between both. Places that stand alone at equal intervals, as on a thread, and two lines side by
  // side, seem to be one line from afar: so the way is checked closer and closer to both ends.
  bool IsOneLine(const VekBestPlaces& a, const VekBestPlaces& b, double whole) const {
    constexpr double kBetween = 0.9;  // of the way from one to the other: what ends there belongs to neither alone
    if (whole <= resolution_ || IsLevel(a, b)) return true;
    for (const bool goesToEnd : {false, true}) {
      VekBestPlaces from = a, to = b;
      double way = whole;
      for (int pass = 0; pass < passes_[goesToEnd] && way > resolution_; ++pass) {
        if (pass > 0 && IsLevel(from, to)) break;
        VekBestPlaces between = GetBetween(from, to, kShare);
        move_(between, VekMoves::kAll);
        const double ways[2] = {MeasureWay(from, between), MeasureWay(between, to)};
        if (std::fabs(between.distance - a.distance) > resolution_ || std::max(ways[0], ways[1]) > kBetween * way)
          return false;
        way = ways[goesToEnd];
        (goesToEnd ? from : to) = std::move(between);
      }
    }
    return true;
  }

  // A quicker test for near pairs: whether those between them are as good as they are.
  bool IsLevelWithoutMoves(const VekBestPlaces& a, const VekBestPlaces& b) const {
    return VekHoldsBetween([&](double share) {
      VekBestPlaces between = GetBetween(a, b, share);
      move_(between, VekMoves::kNone);
      return between.distance >= std::min(a.distance, b.distance) - resolution_ &&
             between.distance <= std::max(a.distance, b.distance) + resolution_;
    });
  }

 private:
  static constexpr double kShare = 0.371934;  // of the way: uneven, so that it rarely leads to a third place

  VekBestPlaces GetBetween(const VekBestPlaces& a, const VekBestPlaces& b, double share) const {
    VekBestPlaces between = a;
    for (size_t k = 0; k < a.x.size(); ++k) {
      const double low = variables_[k].stretches.front(), high = variables_[k].stretches.back(), turn = high - low;
      double way = b.x[k] - a.x[k];
      if (variables_[k].isClosed && std::fabs(way) > 0.5 * turn) way -= std::copysign(turn, way);  // over the seam
      double& x = between.x[k] = a.x[k] + share * way;
      if (x < low || x > high) x += x < low ? turn : -turn;
    }
    return between;
  }

  // Returns whether all places of the first shape between two of them are equally near, with places of the second one
  // between theirs.
  bool IsLevel(const VekBestPlaces& a, const VekBestPlaces& b) const {
    constexpr double kAtEnd = 0.02;  // of the way: what moves so close to an end is that
    constexpr double kShares[] = {0, 0.137508, kShare, 0.708261, 1};
    const VekMathPoint &from = a.on[1], &to = b.on[1];
    const double way = from.DistanceTo(to);
    VekMathPoint on[5] = {from, {}, {}, {}, to};
    size_t longest = 0;
    bool isMoved = false;
    for (size_t i = 1; i < 5; ++i) {
      if (i < 4) {
        bool moves;
        if (!FindLevel(a, b, kShares[i], on[i], moves)) return false;
        if (moves && way > resolution_ && std::min(from.DistanceTo(on[i]), on[i].DistanceTo(to)) <= kAtEnd * way)
          return false;
        isMoved = isMoved || moves;
      }
      if (on[i - 1].DistanceTo(on[i]) > on[longest].DistanceTo(on[longest + 1])) longest = i - 1;
    }
    return !isMoved || !HasLeap(a, b, kShares + longest, on + longest);
  }

  // Gives the place of the second shape for one between those of the first shape. False when it is not equally near.
  bool FindLevel(const VekBestPlaces& a, const VekBestPlaces& b, double share, VekMathPoint& there,
                 bool& isMoved) const {
    VekBestPlaces between = GetBetween(a, b, share);
    const double least = std::min(a.distance, b.distance) - resolution_,
                 most = std::max(a.distance, b.distance) + resolution_;
    move_(between, VekMoves::kNone);
    isMoved = between.distance > most;
    if (isMoved) move_(between, VekMoves::kSecondShape);
    there = between.on[1];
    return between.distance >= least && between.distance <= most;  // a nearer place lies beyond a rise
  }

  // Returns whether the places of the second shape leap between two shares, as from one rim of a pipe to the other.
  bool HasLeap(const VekBestPlaces& a, const VekBestPlaces& b, const double shares[2], const VekMathPoint on[2]) const {
    constexpr int kHalvings = 5;
    constexpr double kLeft = 0.125;  // of the first step: without a leap much less is left
    double low = shares[0], high = shares[1];
    VekMathPoint ends[2] = {on[0], on[1]};
    const double least = std::max(resolution_, kLeft * on[0].DistanceTo(on[1]));
    for (int i = 0; i < kHalvings && ends[0].DistanceTo(ends[1]) > least; ++i) {
      const double middle = std::midpoint(low, high);
      VekMathPoint there;
      bool isMoved;
      if (!FindLevel(a, b, middle, there, isMoved)) return true;
      const bool isFirst = ends[0].DistanceTo(there) > there.DistanceTo(ends[1]);
      (isFirst ? high : low) = middle, ends[isFirst] = there;
    }
    return ends[0].DistanceTo(ends[1]) > least;
  }

  const std::vector<VekCreasedDescent::Variable>& variables_;
  const double resolution_;
  const VekMovePlaces& move_;
  int passes_[2];  // towards either end
};

constexpr double kNear = 0.03;  // of the whole: members so close to another one are not needed to find more

// A spring in a pipe has a hundred pairs for each turn, all of one line. Of those that follow each other closely, the
// best one is enough. `found`: the best first, and stays so.
void ThinOut(const LineTest& test, double near, double resolution, std::vector<VekBestPlaces>& found) {
  std::vector<size_t> order(found.size());
  std::iota(order.begin(), order.end(), size_t(0));
  std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) { return found[a].x[0] < found[b].x[0]; });
  std::vector<char> isKept(found.size());
  size_t first = order[0], best = order[0], worst = order[0];
  for (size_t i = 1; i < order.size(); ++i) {
    VekMathInterruption::Check();
    const size_t bestBefore = best;
    best = std::min(best, order[i]), worst = std::max(worst, order[i]);
    if (MeasureWay(found[first], found[order[i]]) <= near &&
        found[worst].distance - found[best].distance <= resolution &&
        test.IsLevelWithoutMoves(found[order[i - 1]], found[order[i]]))
      continue;
    isKept[bestBefore] = true;
    first = best = worst = order[i];
  }
  isKept[best] = true;
  size_t count = 0;
  for (size_t i = 0; i < found.size(); ++i)
    if (isKept[i]) {
      if (count != i) found[count] = std::move(found[i]);
      ++count;
    }
  found.resize(count);
}

// Pairs of places in groups: those of a line or area are joined one after the other.
class Groups {
 public:
  Groups(const LineTest& test, double resolution, double whole) : test_(test), resolution_(resolution), whole_(whole) {}

  void Add(VekBestPlaces places) {
    size_t own = members_.size();
    for (const auto& [way, j] : FindNearest(places)) {
      if (!test_.IsOneLine(members_[j].places, places, way)) continue;
      const size_t group = GetFirst(j);
      if (own == members_.size()) {
        if (way <= std::max(resolution_, kNear * whole_)) return;
        own = group;
      } else {
        members_[std::max(own, group)].first = std::min(own, group), own = std::min(own, group);
      }
    }
    members_.push_back({std::move(places), own});
  }

  std::vector<VekBestPlaces> TakeFirstOnes() {
    std::vector<VekBestPlaces> kept;
    for (size_t i = 0; i < members_.size(); ++i)
      if (members_[i].first == i) kept.push_back(std::move(members_[i].places));
    return kept;
  }

 private:
  struct Member {
    VekBestPlaces places;
    size_t first;  // of the same group, by way of others
  };

  size_t GetFirst(size_t i) {
    while (members_[i].first != i) i = members_[i].first = members_[members_[i].first].first;
    return i;
  }

  // Groups that are nearer than the own one, also among thousands of tops. Behind more of them a place counts as one
  // that stands alone: it is told once more, never lost.
  static constexpr size_t kMostTests = 32;

  // The nearest member of each of the nearest groups that are equally good, the nearest of all first, with the way
  // there.
  std::vector<std::pair<double, size_t>> FindNearest(const VekBestPlaces& places) {
    std::vector<std::pair<double, size_t>> near;
    constexpr size_t kNone = SIZE_MAX;
    std::vector<size_t> ranks(members_.size(), kNone);  // of groups, in `near`
    for (size_t j = 0; j < members_.size(); ++j) {
      if (std::fabs(members_[j].places.distance - places.distance) > resolution_) continue;
      const double way = MeasureWay(members_[j].places, places);
      size_t& rank = ranks[GetFirst(j)];
      if (rank == kNone)
        rank = near.size(), near.emplace_back(way, j);
      else if (way < near[rank].first)
        near[rank] = {way, j};
    }
    const size_t count = std::min(near.size(), kMostTests);
    std::partial_sort(near.begin(), near.begin() + static_cast<std::ptrdiff_t>(count), near.end());
    near.resize(count);
    return near;
  }

  const LineTest& test_;
  const double resolution_, whole_;
  std::vector<Member> members_;
};

// Searches on many pieces find each pair from several of them.
std::vector<VekBestPlaces> KeepDistinctOnes(std::vector<VekBestPlaces> found, double resolution) {
  std::vector<VekBestPlaces> kept;
  VekPlacesInSpace known;  // their middles: these move less than the places do
  for (VekBestPlaces& places : found) {
    const VekMathPoint middle = places.on[0] + 0.5 * (places.on[1] - places.on[0]);
    bool isKnown = false;
    known.VisitNear(middle, resolution,
                    [&](size_t i) { isKnown = isKnown || MeasureWay(kept[i], places) <= resolution; });
    if (isKnown) continue;
    known.Add(middle);
    kept.push_back(std::move(places));
  }
  return kept;
}

}  // namespace

std::vector<VekBestPlaces> VekKeepOneOfEach(std::vector<VekBestPlaces> found,
                                            const std::vector<VekCreasedDescent::Variable>& variables,
                                            double resolution, const VekMovePlaces& move) {
  if (found.size() < 2) return found;
  std::stable_sort(found.begin(), found.end(),
                   [](const VekBestPlaces& a, const VekBestPlaces& b) { return a.distance < b.distance; });
  found = KeepDistinctOnes(std::move(found), resolution);
  if (!move || found.size() < 2) return found;
  double whole = 0;
  for (const VekBestPlaces& places : found) whole = std::max(whole, MeasureWay(found[0], places));
  const LineTest test(variables, resolution, move, found.size());
  constexpr size_t kMany = 1000;
  if (found.size() > kMany) ThinOut(test, kNear * whole, resolution, found);
  Groups groups(test, resolution, whole);
  for (VekBestPlaces& places : found) {
    VekMathInterruption::Check();
    groups.Add(std::move(places));
  }
  return groups.TakeFirstOnes();
}
