/*
 * Finds where sections across a spine, each with one place on a held curve and one on an edge,
 * keep the limits that a callback evaluates. Search cuts both lines of places into runs that do
 * not turn back along the spine, pairs the runs of the two sides whose spine ranges overlap, and
 * lets a Way divide each pair until it is clear which parts are blends. The resulting stretches
 * stay in `stretches_` for the last domain searched. FindAt and FindAll read them, so both call
 * Search first and pass on its failure.
 */
#include "VekSectionsToEdge.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekFindSignChange.h"
#include "VekGroups.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

constexpr double kClose = 1e-3;  // of the least length: places are as good as exact

// The order of `sides` is that of the parameters throughout: 0 the held curve, 1 the edge, 2 the
// spine. Both lines share the spine, so its parameter is what matches a place of one with a place
// of the other.
VekSectionsToEdge::VekSectionsToEdge(const VekBlendSides& sides, std::vector<VekBlendSide> edgeOnFaces,
                                     const VekTolerance& tolerance, EvalLimits evalLimits)
    : tolerance_(tolerance),
      evalLimits_(std::move(evalLimits)),
      held_(sides[0]),
      lines_{{sides[0], sides[2], tolerance}, {sides[1], sides[2], tolerance, std::move(edgeOnFaces)}} {}

// A side counts by its size alone: with a least of 0.1, -0.2 passes and 0.05 does not. Which sign
// it has matters only to GoOn and FindAll, which keep stretches of opposite signs apart.
bool VekSectionsToEdge::Limits::IsSection() const {
  for (int k = 0; k < kSides; ++k)
    if (std::fabs(sides[k]) < leasts[k]) return false;
  return std::ranges::all_of(rooms, [](double room) { return room >= 0; });
}

// The sections that two runs have in common, and the stretches of blends among them.
class VekSectionsToEdge::Way {
 public:
  // `runs` must hold the run of side 0 first, and their spine ranges must overlap. The way covers
  // what they share: 0 to 5 and 3 to 8 give 3 to 5. If neither run follows the spine, run 1 leads.
  Way(const VekSectionsToEdge& owner, Run* const* runs, std::vector<Stretch>& stretches)
      : owner_(owner), runs_(runs), leading_(!runs[1]->isAlongSpine), stretches_(stretches) {
    ends_[0] = owner.FindOnRun(*runs[leading_], std::max(runs[0]->low.pair.onSpine, runs[1]->low.pair.onSpine));
    ends_[1] = owner.FindOnRun(*runs[leading_], std::min(runs[0]->high.pair.onSpine, runs[1]->high.pair.onSpine));
  }

  void Find() {
    const Section start = FindStart(), middle = Eval(0.5), end = Eval(1);
    Visit(start, middle, end);
    // Visit leaves the stretch that reaches the end of the way open; without this call it would be
    // lost.
    End();
    for (const int i : {0, 1}) runs_[i]->last = end;
  }

 private:
  // Of a limit on a part of the way.
  struct Range {
    double low, high;
  };
  // From three places: far more than what changes between them may not be hidden there.
  template <class GetValue>
  static Range Look(const Section* const (&all)[3], GetValue&& get) {
    // Values 10, 11, 12 give a rest of 6 and the range 4 to 18, so a limit at 0 is clear. Values
    // 1, 2, 3 give -5 to 9, which is not, though all three are positive.
    constexpr double kFar = 3;
    const double f[] = {get(*all[0]), get(*all[1]), get(*all[2])};
    const auto [low, high] = std::minmax({f[0], f[1], f[2]});
    const double rest = kFar * (high - low + std::fabs(f[0] - 2 * f[1] + f[2]));
    return {low - rest, high + rest};
  }
  // From five: second differences show how far the limit may bend.
  template <class GetValue>
  static Range Look(const Section* const (&all)[5], GetValue&& get) {
    const double f[] = {get(*all[0]), get(*all[1]), get(*all[2]), get(*all[3]), get(*all[4])};
    const auto [low, high] = std::minmax({f[0], f[1], f[2], f[3], f[4]});
    // Evenly growing values add nothing here. The second difference over double the distance is
    // four times as large on a parabola, hence the 0.25: for 4, 1, 0, 1, 4 all three terms are 2,
    // and the range is -2 to 6.
    const double rest = std::max({std::fabs(f[0] - 2 * f[1] + f[2]), std::fabs(f[2] - 2 * f[3] + f[4]),
                                  0.25 * std::fabs(f[0] - 2 * f[2] + f[4])});
    return {low - rest, high + rest};
  }
  enum class Content { kNothing, kBlend, kUnclear };
  // One limit that fails in its whole range settles the part as kNothing, whatever the others say.
  // `signs` is complete only when the result is another one, so callers may not use it after
  // kNothing.
  template <size_t kPlaces>
  static Content Judge(const Section* const (&all)[kPlaces], int* signs) {
    Content content = Content::kBlend;
    for (int k = 0; k < Limits::kRooms; ++k) {
      const Range room = Look(all, [k](const Section& section) { return section.limits.rooms[k]; });
      if (room.high < 0) return Content::kNothing;
      // Negated so that a bound that is not a number makes the part unclear instead of a blend.
      if (!(room.low >= 0)) content = Content::kUnclear;
    }
    for (int k = 0; k < Limits::kSides; ++k) {
      const Range side = Look(all, [k](const Section& section) { return section.limits.sides[k]; });
      double least = all[0]->limits.leasts[k];
      for (const Section* const section : all) least = std::min(least, section->limits.leasts[k]);
      // With a least of 0.1, a range of -0.05 to 0.08 holds no section, 0.2 to 0.5 is clear, and
      // -0.3 to 0.4 is unclear, since the side may pass through 0 there.
      if (std::max(-side.low, side.high) < least) return Content::kNothing;
      if (!(std::max(side.low, -side.high) >= least)) content = Content::kUnclear;
      signs[k] = 0;
      for (const Section* const section : all)
        if (const double value = section->limits.sides[k]; value != 0) signs[k] = value < 0 ? -1 : 1;
    }
    return content;
  }

  // `at` runs from 0 to 1 along the shared part. The leading run gives the place of the spine, and
  // the other run is then searched for that same place, so both places of the curves belong to one
  // plane.
  Section Eval(double at) const {
    Section section = {at, {}, {}};
    const Run &own = *runs_[leading_], &other = *runs_[1 - leading_];
    const VekPlacesAcross::Pair<double> pair = owner_.Locate(own, std::lerp(ends_[0], ends_[1], at));
    section.x[own.side] = pair.onCurve, section.x[2] = pair.onSpine;
    section.x[other.side] = owner_.Locate(other, owner_.FindOnRun(other, pair.onSpine)).onCurve;
    section.limits = owner_.evalLimits_(section.x);
    return section;
  }

  // Between the first two, on the parabola through all.
  Section Guess(const Section& a, const Section& middle, const Section& b) const {
    // The weights are those of a parabola at a quarter of its way. For the square of `at`, the
    // values 0, 0.25 and 1 give 0.1875 - 0.125 = 0.0625, as they should. Swapping `a` and `b`
    // gives the quarter on the other side.
    Section section = {std::midpoint(a.at, middle.at), {}, {}};
    for (int k = 0; k < 3; ++k) section.x[k] = 0.375 * a.x[k] + 0.75 * middle.x[k] - 0.125 * b.x[k];
    section.limits = owner_.evalLimits_(section.x);
    return section;
  }

  // Mostly the way goes on where another one ended: on the run that does not begin here.
  Section FindStart() const {
    // `k` is the run that begins later on the spine, so the other one may have been on a way
    // before. A `last.at` of 1 marks the end of such a way; its limits are reused only if it lies
    // where run `k` begins.
    const int k = runs_[1]->low.pair.onSpine > runs_[0]->low.pair.onSpine;
    Section last = runs_[1 - k]->last;
    const auto isAt = [&](int i, double value) { return std::fabs(last.x[i] - value) <= owner_.tolerance_.Epsg(); };
    if (last.at != 1 || !isAt(k, runs_[k]->low.pair.onCurve) || !isAt(2, runs_[k]->low.pair.onSpine)) return Eval(0);
    last.at = 0;
    return last;
  }

  // Halves the way until all limits are clear in each part.
  void Visit(const Section& a, const Section& middle, const Section& b) {
    // Each halving cuts the length in two, so this ends the recursion after 30 levels even at a
    // leap, where the curve parameters never come close.
    constexpr double kLeap = 1e-9;  // of the way: a curve may leap between two patches of an offset
    int signs[Limits::kSides];
    Content content = Judge({&a, &middle, &b}, signs);
    if (content == Content::kUnclear) {
      // Guessed places cost an evaluation of the limits but no search on the runs. They only help
      // to judge: what goes into a stretch comes from Eval or from a kept section.
      const Section quarters[] = {Guess(a, middle, b), Guess(b, middle, a)};
      content = Judge({&a, &quarters[0], &middle, &quarters[1], &b}, signs);
    }
    if (content == Content::kUnclear) {
      const double length = std::max(std::fabs(b.x[0] - a.x[0]), std::fabs(b.x[1] - a.x[1]));
      if (length > owner_.tolerance_.Resolution() && b.at - a.at > kLeap) {
        // The lower half has to come first: GoOn lengthens the open stretch by the part that
        // follows it, and a gap closes it.
        Visit(a, Eval(std::midpoint(a.at, middle.at)), middle);
        Visit(middle, Eval(std::midpoint(middle.at, b.at)), b);
        return;
      }
      // Too short to divide further, so the middle alone decides for the whole part.
      content = middle.limits.IsSection() ? Content::kBlend : Content::kNothing;
    }
    content == Content::kBlend ? GoOn(a, middle, b, signs) : End();
  }

  void GoOn(const Section& a, const Section& middle, const Section& b, const int* signs) {
    for (int k = 0; k < Limits::kSides && isOpen_; ++k)
      if (stretch_.signs[k] * signs[k] < 0) End();
    if (!isOpen_) stretch_ = {a, middle, b, {}}, isOpen_ = true, widest_ = 0;
    // The middle of the widest part lies well away from limits that needed fine division, which
    // makes it a good place for the blend. Parts of 0.25 and then 0.5 leave that of the second.
    if (b.at - a.at > widest_) stretch_.middle = middle, widest_ = b.at - a.at;
    stretch_.to = b;
    // A sign of 0 says nothing, so the one known from earlier parts stays.
    for (int k = 0; k < Limits::kSides; ++k)
      if (signs[k] != 0) stretch_.signs[k] = signs[k];
  }
  void End() {
    if (isOpen_) stretches_.push_back(stretch_);
    isOpen_ = false;
  }

  const VekSectionsToEdge& owner_;
  Run* const* const runs_;
  const int leading_;  // a run that does not keep the spine's pace, if there is one
  double ends_[2];     // on that
  std::vector<Stretch>& stretches_;
  Stretch stretch_;  // the last one, while more may be added
  double widest_;    // of its parts: that of its middle
  bool isOpen_ = false;
};

bool VekSectionsToEdge::Search(const VekMathIntervalND& domain) {
  const auto isSame = [&](int k) {
    return searched_[k].GetMin() == domain.GetMin(k) && searched_[k].GetMax() == domain.GetMax(k);
  };
  if (isSame(0) && isSame(1) && isSame(2)) return isFound_;
  for (const int k : {0, 1, 2}) searched_[k] = domain.GetInterval(k);
  // Set before the searches below, so that a failure is kept too: asking again for the same domain
  // returns false at once.
  isFound_ = false, stretches_.clear();
  std::vector<Run> runs;
  if (!lines_[0].FindAlong(searched_[0], searched_[2])) return false;
  AddRuns(0, runs);
  // Needs the runs of side 0, so that line must be found and cut first. Cells of the edge that
  // stay below the held face are then left out of the search of the second line.
  const auto mayCount = [&, grounds = FindGrounds(runs)](const VekPlaceCell& edge, const VekPlaceCell& spine) {
    return MayRise(grounds, edge, spine);
  };
  if (!lines_[1].FindAlong(searched_[1], searched_[2], mayCount)) return false;
  AddRuns(1, runs);
  std::sort(runs.begin(), runs.end(),
            [](const Run& a, const Run& b) { return a.low.pair.onSpine < b.low.pair.onSpine; });
  const double least = 10 * tolerance_.Epsg();  // neighbours overlap by less
  std::vector<Run*> reached[2];                 // of each side: those that go on to the next run
  for (Run& run : runs) {
    VekMathInterruption::Check();
    std::vector<Run*>& others = reached[1 - run.side];
    // Runs come in the order of their beginnings on the spine, so one that ends before this run
    // begins cannot meet a later one either and is dropped for good.
    std::erase_if(others, [&](const Run* other) { return other->high.pair.onSpine - run.low.pair.onSpine <= least; });
    if (run.high.pair.onSpine - run.low.pair.onSpine <= least) continue;
    for (Run* const other : others) {
      Run* const pair[] = {run.side == 0 ? &run : other, run.side == 0 ? other : &run};
      Way(*this, pair, stretches_).Find();
    }
    reached[run.side].push_back(&run);
  }
  return isFound_ = true;
}

// Describes the held face along each run by a plane at its middle, with allowances for how far the
// ends lie away, leave that plane and turn their normals.
std::vector<VekSectionsToEdge::Ground> VekSectionsToEdge::FindGrounds(const std::vector<Run>& runs) const {
  constexpr double kUnseen = 1.5;  // both ends and the middle show most of what a run does
  std::vector<Ground> grounds;
  for (const Run& run : runs) {
    const double middle = lines_[0].LocatePair(std::midpoint(run.low.at, run.high.at)).onCurve;
    Ground ground = {run.low.pair.onSpine, run.high.pair.onSpine, 0, held_.EvalPoint(&middle),
                     held_.EvalNormalToBlend(&middle)};
    for (const double end : {run.low.pair.onCurve, run.high.pair.onCurve}) {
      const VekMathVector way = held_.EvalPoint(&end) - ground.place;
      ground.reach = std::max(ground.reach, kUnseen * way.Norm());
      ground.height = std::max(ground.height, kUnseen * std::fabs(way * ground.normal));
      ground.turn = std::max(ground.turn, kUnseen * (held_.EvalNormalToBlend(&end) - ground.normal).Norm());
    }
    grounds.push_back(ground);
  }
  std::sort(grounds.begin(), grounds.end(), [](const Ground& a, const Ground& b) { return a.spineLow < b.spineLow; });
  double highest = -std::numeric_limits<double>::max();
  // The highest end so far never falls, even where the ends do: 5, 3, 7 become 5, 5, 7. MayRise
  // relies on this for its binary search.
  for (Ground& ground : grounds) ground.highestBefore = highest = std::max(highest, ground.spineHigh);
  return grounds;
}

// Whether the edge may lie above the face anywhere in these planes across the spine.
bool VekSectionsToEdge::MayRise(const std::vector<Ground>& grounds, const VekPlaceCell& edge,
                                const VekPlaceCell& spine) {
  constexpr int kMost = 8;  // with more of them the cells are too large to tell
  const auto first = std::partition_point(grounds.begin(), grounds.end(),
                                          [&](const Ground& ground) { return ground.highestBefore < spine.low[0]; });
  int count = 0;
  for (auto ground = first; ground != grounds.end() && ground->spineLow <= spine.high[0]; ++ground) {
    if (ground->spineHigh < spine.low[0]) continue;
    // True is the careful answer, as it only keeps the cells in the search. False also results
    // where no ground shares the spine's range, since no section can be there.
    if (++count > kMost) return true;
    double height = 0, slope = 0, rest = 0, square = 0;
    for (int k = 0; k < 3; ++k) {
      const double way = edge.point[k].value - ground->place[k], n = ground->normal[k];
      height += way * n, slope += edge.point[k].gains[0] * n, rest += edge.point[k].rest * std::fabs(n);
      square += way * way;
    }
    // What the face may rise or sink against the plane: its own bend, and its turn times the
    // distance to the farthest place of the edge. At a height of -5, slope 1, rest 0.5 and others
    // 1 the sum is -2.5, and the cells are ruled out.
    const double others = ground->height + ground->turn * (std::sqrt(square) + edge.reach + ground->reach);
    if (height + std::fabs(slope) + rest + others >= 0) return true;
  }
  return false;
}

// Cuts the line of places where these turn back along the spine.
void VekSectionsToEdge::AddRuns(int side, std::vector<Run>& runs) const {
  constexpr int kLooks = 4;  // in each piece, which is nearly straight
  const VekPlacesAcross& line = lines_[side];
  for (size_t piece = 0; piece < line.CountPieces(); ++piece) {
    const VekPlacesAcross::End first = line.GetEnd(piece, false), last = line.GetEnd(piece, true);
    VekPlacesAcross::End from = first;
    const auto addUpTo = [&](const VekPlacesAcross::End& to) {
      // `low` and `high` are ordered by the spine, not by the line. On a run that goes back,
      // `low.at` is therefore above `high.at`, and FindOnRun works with a negative length.
      const bool isForward = from.pair.onSpine <= to.pair.onSpine;
      runs.push_back({side, line.FollowsSpine(piece), isForward ? from : to, isForward ? to : from, {}});
      from = to;
    };
    if (line.MayTurn(piece)) {
      VekSignSample before = {first.at, line.EvalSpeed(first.at)};
      for (int k = 1; k <= kLooks; ++k) {
        const double place = std::lerp(first.at, last.at, double(k) / kLooks);
        const VekSignSample next = {place, line.EvalSpeed(place)};
        if (before.value * next.value < 0) {
          const auto eval = [&](double at, double& value) { return value = line.EvalSpeed(at), true; };
          const double turn = VekFindSignChange(before, next, eval, kClose * tolerance_.Epsg());
          addUpTo({turn, line.LocatePair(turn)});
        }
        // A speed of 0 is passed over, so 1, 0, -1 still shows a change of sign, between the first
        // and the third look.
        if (next.value != 0) before = next;
      }
    }
    addUpTo(last);
  }
}

// Places of the spine beyond the run give its nearer end. Past these checks the place lies
// strictly inside, so the two samples for the root search have opposite signs.
double VekSectionsToEdge::FindOnRun(const Run& run, double onSpine) const {
  if (onSpine <= run.low.pair.onSpine) return run.low.at;
  if (onSpine >= run.high.pair.onSpine) return run.high.at;
  // Line and spine keep the same pace here: with `low.at` 10 at 3 on the spine, 3.5 is found at
  // 10.5 without a search.
  if (run.isAlongSpine) return run.low.at + onSpine - run.low.pair.onSpine;
  const double length = run.high.at - run.low.at, close = kClose * tolerance_.Epsg();
  const auto eval = [&](double part, double& value) {
    value = lines_[run.side].LocatePair(run.low.at + part * length).onSpine - onSpine;
    if (std::fabs(value) <= close) value = 0;
    return true;
  };
  const VekSignSample low = {0, run.low.pair.onSpine - onSpine}, high = {1, run.high.pair.onSpine - onSpine};
  // The search runs over parts from 0 to 1, so the tolerance is divided by the length, whose sign
  // must not count.
  return run.low.at + length * VekFindSignChange(low, high, eval, close / std::fabs(length));
}

VekPlacesAcross::Pair<double> VekSectionsToEdge::Locate(const Run& run, double at) const {
  // Exact comparison works because FindOnRun returns these very ends and std::lerp reproduces them
  // at 0 and 1.
  return at == run.low.at ? run.low.pair : at == run.high.at ? run.high.pair : lines_[run.side].LocatePair(at);
}

bool VekSectionsToEdge::FindAt(int side, double end, const VekMathIntervalND& domain, VekMathSetOfPointsND& places) {
  if (!Search(domain)) return false;
  for (const Stretch& stretch : stretches_)
    for (const Section* const section : {&stretch.from, &stretch.to}) {
      if (std::fabs(section->x[side] - end) > tolerance_.Epsg()) continue;
      double x[3];
      // The place may differ from `end` within the tolerance; the point gets exactly the value
      // asked for.
      std::copy_n(section->x, 3, x), x[side] = end;
      places.AddPoint(x);
    }
  return true;
}

// A blend goes on where the end of one stretch is that of another; where more of them meet blends cross. Each gets a
// place on its longest stretch, and on those at its ends.
bool VekSectionsToEdge::FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) {
  if (!Search(domain)) return false;
  struct End {
    size_t stretch;
    const double* x;
  };
  std::vector<End> ends;
  for (size_t i = 0; i < stretches_.size(); ++i) {
    // Only stretches that reach an end of their way can go on in another one. Those that stop
    // inside were ended by a limit or a change of sign.
    if (stretches_[i].from.at == 0) ends.push_back({i, stretches_[i].from.x});
    if (stretches_[i].to.at == 1) ends.push_back({i, stretches_[i].to.x});
  }
  std::sort(ends.begin(), ends.end(), [](const End& a, const End& b) { return a.x[2] < b.x[2]; });
  VekGroups blends(stretches_.size());  // by their longest stretches
  std::vector<int> neighbours(stretches_.size());
  const auto join = [&](size_t i, size_t j) {
    for (int k = 0; k < Limits::kSides; ++k)
      if (stretches_[i].signs[k] * stretches_[j].signs[k] < 0) return;
    // Only `i` is counted, as the loop below looks from the other end as well.
    ++neighbours[i];
    const bool isLonger = stretches_[blends.Find(i)].GetLength() >= stretches_[blends.Find(j)].GetLength();
    isLonger ? blends.Join(j, i) : blends.Join(i, j);
  };
  const double near = 10 * tolerance_.Epsg();
  const auto isNear = [&](const End& a, const End& b, int k) { return std::fabs(a.x[k] - b.x[k]) <= near; };
  for (size_t i = 0; i < ends.size(); ++i) {
    size_t first = i, count = 0, other = i;
    while (first > 0 && isNear(ends[first - 1], ends[i], 2)) --first;
    for (size_t j = first; j < ends.size() && isNear(ends[j], ends[i], 2); ++j)
      if (j != i && isNear(ends[j], ends[i], 0) && isNear(ends[j], ends[i], 1)) ++count, other = j;
    // With three ends at one place each sees two others, and none is joined: there is no telling
    // which belong together.
    if (count == 1) join(ends[i].stretch, ends[other].stretch);
  }
  // A chain of lengths 1, 4, 2, 1 gets places on the first, the second as the longest, and the
  // last; the third has two neighbours and gets none. A stretch on its own gets one.
  for (size_t i = 0; i < stretches_.size(); ++i)
    if (blends.Find(i) == i || neighbours[i] < 2) places.AddPoint(stretches_[i].middle.x);
  return true;
}
