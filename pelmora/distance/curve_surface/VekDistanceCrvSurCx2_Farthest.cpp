// The farthest places: the best of a grid, from which the search climbs.

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <numeric>

#include "VekBoundTree.h"
#include "VekCurve.h"
#include "VekDistanceCrvSurCx2.h"
#include "VekFollowEdgeCurves.h"
#include "VekKeepOneOfEach.h"
#include "VekLine.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// Places to climb from: evenly spread ones, and some more in every arc that is shorter than a step between these.
// `own`: places of which each arc has some, in order. Without `inEach`, many short arcs have to do with the even
// places.
static std::vector<double> SpreadStarts(int count, const std::vector<double>& own, bool inEach) {
  const double from = own.front(), step = (own.back() - from) / (count - 1);
  constexpr double kShort = 0.25;
  std::vector<double> starts, more;
  for (int i = 0; i < count; ++i) starts.push_back(i == count - 1 ? own.back() : from + i * step);
  for (size_t i = 1; i < own.size(); ++i)
    if (own[i] - own[i - 1] < kShort * step) more.insert(more.end(), {own[i - 1], own[i]});
  if (!inEach && more.size() > starts.size()) return starts;
  starts.insert(starts.end(), more.begin(), more.end());
  std::sort(starts.begin(), starts.end());
  starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
  return starts;
}

namespace {

// Places of a curve, as a box.
struct PlaceBound {
  explicit PlaceBound(const VekMathPoint& place) : low(place), high(place) {}
  void Join(const PlaceBound& other) {
    for (int c = 0; c < 3; ++c) low[c] = std::min(low[c], other.low[c]), high[c] = std::max(high[c], other.high[c]);
  }
  // How far they reach behind a plane at most, times the length of its normal.
  double GetMostBehind(const VekMathPoint& origin, const VekMathVector& normal) const {
    double most = 0;
    for (int c = 0; c < 3; ++c) most += normal[c] * (origin[c] - (normal[c] > 0 ? low : high)[c]);
    return most;
  }
  VekMathPoint low, high;
};

// Places of a curve and of a surface, all compared with each other.
class PlaceGrid {
 public:
  using Node = std::array<int, 3>;  // the numbers of places along w, u and v

  PlaceGrid(const VekCurve& curve, const VekSurface& surface, const std::vector<double>* places, double resolution)
      : counts_{int(places[0].size()), int(places[1].size()), int(places[2].size())}, resolution_(resolution) {
    for (const double w : places[0]) onCurve_.push_back(curve.EvalPoint(curve.CreateParam(w)));
    for (const double u : places[1])
      for (const double v : places[2]) onSurface_.push_back(surface.EvalPoint(surface.CreateParam(u, v)));
    double reach = 0;
    for (const std::vector<VekMathPoint>* const all : {&onCurve_, &onSurface_})
      for (const VekMathPoint& place : *all) reach = std::max(reach, 4 * place.SquareDistanceTo(onCurve_[0]));
    rounding_ = 1e-14 * reach;
    for (const int end : {0, 1})
      arePoints_[0][end] = IsPoint(end * (counts_[1] - 1), 0, 0, 1),
      arePoints_[1][end] = IsPoint(0, end * (counts_[2] - 1), 1, 0);
  }

  double GetSquare(int i, int j, int k) const { return onCurve_[size_t(i)].SquareDistanceTo(GetOnSurface(j, k)); }
  double GetRounding() const { return rounding_; }  // of such squares

  // Nodes that are farther apart than their neighbours, and corners.
  std::vector<Node> FindTops() const {
    std::vector<PlaceBound> bounds(onCurve_.begin(), onCurve_.end());
    const VekBoundTree<PlaceBound> tree(bounds);
    std::vector<Node> tops;
    for (int j = 0; j < counts_[1]; ++j) {
      VekMathInterruption::Check();
      for (int k = 0; k < counts_[2]; ++k) AddTops(tree, j, k, tops);
    }
    std::sort(tops.begin(), tops.end());
    return tops;
  }

 private:
  const VekMathPoint& GetOnSurface(int j, int k) const { return onSurface_[size_t(j * counts_[2] + k)]; }

  // Whether a border is one point, such as the pole of a ball.
  bool IsPoint(int j, int k, int stepJ, int stepK) const {
    if (counts_[stepJ ? 2 : 1] == 1) return false;
    const VekMathPoint& first = GetOnSurface(j, k);
    for (; j < counts_[1] && k < counts_[2]; j += stepJ, k += stepK)
      if (GetOnSurface(j, k).DistanceTo(first) > resolution_) return false;
    return true;
  }

  // First those that are farther from the place on the curve than their neighbours on the surface. Of a long curve only
  // a few places have to be asked about each.
  void AddTops(const VekBoundTree<PlaceBound>& tree, int j, int k, std::vector<Node>& tops) const {
    // A corner may be best, though the distance falls only a little before it rises to the next sample.
    const bool isCorner = (j == 0 || j == counts_[1] - 1) && (k == 0 || k == counts_[2] - 1);
    const VekMathPoint& own = GetOnSurface(j, k);
    std::array<int, 2> neighbours[4];
    int count = 0;
    for (const auto& [b, c] : {std::array{j - 1, k}, {j + 1, k}, {j, k - 1}, {j, k + 1}})
      if (!isCorner && b >= 0 && b < counts_[1] && c >= 0 && c < counts_[2]) neighbours[count++] = {b, c};
    const auto mayBeTop = [&](const PlaceBound& bound) {
      return std::all_of(neighbours, neighbours + count, [&](const std::array<int, 2>& at) {
        const VekMathPoint& other = GetOnSurface(at[0], at[1]);
        return bound.GetMostBehind(other + 0.5 * (own - other), own - other) >= -rounding_;
      });
    };
    tree.VisitWhere(mayBeTop, [&](size_t at) {
      const int i = int(at);
      const double square = GetSquare(i, j, k);
      const bool isEnd = i == 0 || i == counts_[0] - 1;  // the same holds there
      if (!isEnd && (GetSquare(i - 1, j, k) > square || GetSquare(i + 1, j, k) > square)) return;
      if (!isCorner && !LeadsFarthest(i, j, k)) return;
      if (std::none_of(neighbours, neighbours + count,
                       [&](const std::array<int, 2>& on) { return GetSquare(i, on[0], on[1]) > square; }))
        tops.push_back({i, j, k});
    });
  }

  // A border that is one point is left where the way off it leads farthest. True elsewhere.
  bool LeadsFarthest(int i, int j, int k) const {
    const bool isOnPoint[] = {(j == 0 && arePoints_[0][0]) || (j == counts_[1] - 1 && arePoints_[0][1]),
                              (k == 0 && arePoints_[1][0]) || (k == counts_[2] - 1 && arePoints_[1][1])};
    if (!isOnPoint[0] && !isOnPoint[1]) return true;
    const int b = isOnPoint[0] ? (j == 0 ? 1 : j - 1) : j, c = isOnPoint[0] ? k : k == 0 ? 1 : k - 1;
    const int nextB = isOnPoint[0] ? 0 : 1, nextC = 1 - nextB;
    const double square = GetSquare(i, b, c);
    return GetSquare(i, b - nextB, c - nextC) < square && GetSquare(i, b + nextB, c + nextC) <= square;
  }

  const int counts_[3];
  const double resolution_;
  double rounding_;
  std::vector<VekMathPoint> onCurve_, onSurface_;
  bool arePoints_[2][2];  // the low and the high border of u and v
};

}  // namespace

// Each step becomes some even ones.
static std::vector<double> Refine(const std::vector<double>& places, int parts) {
  std::vector<double> fine{places.front()};
  for (size_t i = 1; i < places.size(); ++i)
    for (int k = 1; k <= parts; ++k)
      fine.push_back(k == parts ? places[i] : std::lerp(places[i - 1], places[i], k / double(parts)));
  return fine;
}

static double GetPlaceOnCurve(const VekCrvSurPair& pair) { return pair.wuv[0]; }

// Whether one of these pairs lies in a box of (w, u, v) and is at least as far apart. They are in order along the
// curve.
static bool HasAsGood(const std::vector<VekCrvSurPair>& known, const double low[3], const double high[3],
                      double square) {
  for (auto at = std::ranges::lower_bound(known, low[0], {}, GetPlaceOnCurve); at != known.end(); ++at) {
    if (at->wuv[0] > high[0]) return false;
    if (at->squareDistance >= square && at->wuv[1] >= low[1] && at->wuv[1] <= high[1] && at->wuv[2] >= low[2] &&
        at->wuv[2] <= high[2])
      return true;
  }
  return false;
}

// Climbs from the places of a grid that are farther apart than their neighbours, and from corners, but not from those
// beside a known place that is at least as good. Nothing when the grid would have more places on either shape than
// allowed. `places`: how many it has.
std::optional<std::vector<VekCrvSurPair>> VekDistanceCrvSurCx2::ClimbFromGrid(int fineness, size_t mostPlaces,
                                                                              std::vector<VekCrvSurPair> known,
                                                                              size_t& places) {
  int patches[2][2], arcs[2];
  double ends[4], local[4], range[2];
  crvLimits_.GetLocalExtremities(local[0], local[1], arcs[0], arcs[1]);
  surLimits_.GetLocalExtremities(ends[0], ends[1], ends[2], ends[3], patches[0][0], patches[1][0], patches[0][1],
                                 patches[1][1]);
  // Where only the farthest place is wanted, a search follows: a few starts are enough.
  constexpr int kEach = 5, kLeast = 24, kMost = 60, kOfPatch = 2, kOwn = 4;
  const auto getCount = [&](int pieces, int most) {
    return int(std::min<long>(long(fineness) * std::clamp(kEach * pieces, kLeast, most), INT_MAX / 2)) + 1;
  };
  crvLimits_.GetExtremities(range[0], range[1]);
  surLimits_.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  std::vector<double> starts[3];
  const std::vector<double> ofArcs = VekSpreadOverArcs(curve_, range[0], range[1], 1);  // some of each half turn, too
  const int pieces = std::max(arcs[1] - arcs[0] + 1, static_cast<int>(ofArcs.size()) / kOwn);
  starts[0] = SpreadStarts(getCount(pieces, WantsAll() ? INT_MAX : kMost), Refine(ofArcs, fineness), WantsAll());
  for (int k = 0; k < 2; ++k) {
    const int count = patches[k][1] - patches[k][0] + 1;
    starts[k + 1] = SpreadStarts(getCount(count, WantsAll() ? std::max(kMost, kOfPatch * count) : kMost),
                                 Refine(VekSpreadOverArcs(surface_, k, ends[k], ends[k + 2], 1), fineness), WantsAll());
  }
  // Along a straight line only an end can be farther than all places beside it.
  const VekIsoParameter straight = surface_->GetStraightIso();
  const bool areStraight[] = {VekFollowEdgeCurves(curve_)->IsATypeOf(VekLine::kType) != 0, (straight & VekIsoV) != 0,
                              (straight & VekIsoU) != 0};
  for (int k = 0; k < 3; ++k)
    if (areStraight[k] && starts[k].size() > 4) starts[k].erase(starts[k].begin() + 2, starts[k].end() - 2);
  places = std::max(starts[0].size(), starts[1].size() * starts[2].size());
  if (places > mostPlaces) return {};
  const PlaceGrid grid(*curve_, *surface_, starts, GetModelTolerance().Resolution());
  std::ranges::sort(known, {}, GetPlaceOnCurve);
  const auto isKnown = [&](const PlaceGrid::Node& top) {
    double low[3], high[3];
    for (size_t k = 0; k < 3; ++k) {
      const std::vector<double>& own = starts[k];
      const size_t at = size_t(top[k]);
      low[k] = std::midpoint(own[at], own[at > 0 ? at - 1 : 0]);
      high[k] = std::midpoint(own[at], own[std::min(at + 1, own.size() - 1)]);
    }
    return HasAsGood(known, low, high, grid.GetSquare(top[0], top[1], top[2]) - grid.GetRounding());
  };
  std::vector<VekCrvSurPair> found;
  for (const PlaceGrid::Node& top : grid.FindTops()) {
    if (isKnown(top)) continue;
    const auto [i, j, k] = top;
    found.push_back({{starts[0][size_t(i)], starts[1][size_t(j)], starts[2][size_t(k)]}, grid.GetSquare(i, j, k)});
    Descend(found.back());
  }
  return found;
}

// Small tops hide between the places of a grid. So it is made finer until that shows no more of them.
std::vector<VekCrvSurPair> VekDistanceCrvSurCx2::FindFarthest() {
  size_t places, known = 0;
  std::vector<VekCrvSurPair> found = *ClimbFromGrid(1, SIZE_MAX, {}, places), all = found;
  // Beyond them the diagnostic tells that there may be more tops. The first grid may be made finer once in any case.
  constexpr size_t kMostPlaces = 100000, kOfFirst = 5;
  const size_t mostPlaces = std::max(kMostPlaces, kOfFirst * places);
  bool isComplete = true;
  for (int fineness = 2; WantsAll(); fineness *= 2) {
    found = KeepOneOfEach(found, true);
    if (fineness > 2 && found.size() <= known) break;
    known = found.size();
    const std::optional<std::vector<VekCrvSurPair>> more = ClimbFromGrid(fineness, mostPlaces, all, places);
    if (!more) {
      isComplete = false;
      break;
    }
    found.insert(found.end(), more->begin(), more->end()), all.insert(all.end(), more->begin(), more->end());
  }
  // One of hundreds of tops may lie between them.
  if (const auto best = std::ranges::max_element(found, {}, &VekCrvSurPair::squareDistance); best != found.end()) {
    VekCrvSurPair farthest = *best;
    VekCrvSurNearest search(*curve_, crvLimits_, *surface_->GetBasicSurface(), surLimits_, variables_[0].stretches,
                            [this](VekCrvSurPair& pair, const double(*ranges)[2]) { Descend(pair, ranges); });
    search.FindFarthest(farthest);
    if (farthest.squareDistance > best->squareDistance) found.push_back(farthest);
  }
  if (!isComplete) diagnostic_ = VekMathMaxIteration;
  return found;
}
