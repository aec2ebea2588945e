#include "VekSectionsToEdge.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekFindSignChange.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

constexpr double kClose = 1e-3;  // of the least length: places are as good as exact

VekSectionsToEdge::VekSectionsToEdge(const VekBlendSides& sides, const VekTolerance& tolerance, EvalLimits evalLimits)
    : tolerance_(tolerance),
      evalLimits_(std::move(evalLimits)),
      held_(sides[0]),
      lines_{{sides[0], sides[2], tolerance}, {sides[1], sides[2], tolerance}} {}

// The sections that two runs have in common, and the stretches of blends among them.
class VekSectionsToEdge::Way {
 public:
  Way(const VekSectionsToEdge& owner, const Run* const* runs, std::vector<Stretch>& stretches)
      : owner_(owner), runs_(runs), leading_(!runs[1]->isAlongSpine), stretches_(stretches) {
    ends_[0] = owner.FindOnRun(*runs[leading_], std::max(runs[0]->low.onSpine, runs[1]->low.onSpine));
    ends_[1] = owner.FindOnRun(*runs[leading_], std::min(runs[0]->high.onSpine, runs[1]->high.onSpine));
  }

  void Find() {
    Visit(Eval(0), Eval(0.5), Eval(1));
    End();
  }

 private:
  // Of a limit between five places: their second differences show how far it may bend.
  struct Range {
    double low, high;
    template <class GetValue>
    Range(const Section* const* sections, GetValue&& get) {
      double f[5];
      for (int i = 0; i < 5; ++i) f[i] = get(*sections[i]);
      const double rest = std::max({std::fabs(f[0] - 2 * f[1] + f[2]), std::fabs(f[2] - 2 * f[3] + f[4]),
                                    0.25 * std::fabs(f[0] - 2 * f[2] + f[4])});
      low = *std::min_element(f, f + 5) - rest, high = *std::max_element(f, f + 5) + rest;
    }
  };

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
    Section section = {std::midpoint(a.at, middle.at), {}, {}};
    for (int k = 0; k < 3; ++k) section.x[k] = 0.375 * a.x[k] + 0.75 * middle.x[k] - 0.125 * b.x[k];
    section.limits = owner_.evalLimits_(section.x);
    return section;
  }

  // Halves the way until all limits are clear in each part.
  void Visit(const Section& a, const Section& middle, const Section& b) {
    constexpr double kLeap = 1e-9;  // of the way: a curve may leap between two patches of an offset
    const Section quarters[] = {Guess(a, middle, b), Guess(b, middle, a)};
    const Section* const all[] = {&a, &quarters[0], &middle, &quarters[1], &b};
    bool isClear = true;
    for (int k = 0; k < Limits::kRooms; ++k) {
      const Range room(all, [k](const Section& section) { return section.limits.rooms[k]; });
      if (room.high < 0) return End();
      isClear = isClear && room.low >= 0;
    }
    int signs[Limits::kSides] = {};
    for (int k = 0; k < Limits::kSides; ++k) {
      const Range side(all, [k](const Section& section) { return section.limits.sides[k]; });
      isClear = isClear && (side.low >= 0 || side.high <= 0);
      for (const Section* const section : all)
        if (const double value = section->limits.sides[k]; value != 0) signs[k] = value < 0 ? -1 : 1;
    }
    const double length = std::max(std::fabs(b.x[0] - a.x[0]), std::fabs(b.x[1] - a.x[1]));
    const bool isPoint = length <= owner_.tolerance_.Resolution() || b.at - a.at <= kLeap;
    if (!isClear && !isPoint) {
      Visit(a, Eval(quarters[0].at), middle);
      Visit(middle, Eval(quarters[1].at), b);
    } else if (isClear || std::ranges::all_of(middle.limits.rooms, [](double room) { return room >= 0; })) {
      GoOn(a, middle, b, signs);
    } else {
      End();
    }
  }

  void GoOn(const Section& a, const Section& middle, const Section& b, const int* signs) {
    for (int k = 0; k < Limits::kSides && isOpen_; ++k)
      if (stretch_.signs[k] * signs[k] < 0) End();
    if (!isOpen_) stretch_ = {a, middle, b, {}}, isOpen_ = true, widest_ = 0;
    if (b.at - a.at > widest_) stretch_.middle = middle, widest_ = b.at - a.at;
    stretch_.to = b;
    for (int k = 0; k < Limits::kSides; ++k)
      if (signs[k] != 0) stretch_.signs[k] = signs[k];
  }
  void End() {
    if (isOpen_) stretches_.push_back(stretch_);
    isOpen_ = false;
  }

  const VekSectionsToEdge& owner_;
  const Run* const* const runs_;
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
  isFound_ = false, stretches_.clear();
  std::vector<Run> runs;
  if (!lines_[0].FindAlong(searched_[0], searched_[2])) return false;
  AddRuns(0, runs);
  const auto mayCount = [&, grounds = FindGrounds(runs)](const VekPlaceCell& edge, const VekPlaceCell& spine) {
    return MayRise(grounds, edge, spine);
  };
  if (!lines_[1].FindAlong(searched_[1], searched_[2], mayCount)) return false;
  AddRuns(1, runs);
  std::sort(runs.begin(), runs.end(), [](const Run& a, const Run& b) { return a.low.onSpine < b.low.onSpine; });
  const double least = 10 * tolerance_.Epsg();  // neighbours overlap by less
  std::vector<const Run*> reached[2];           // of each side: those that go on to the next run
  for (const Run& run : runs) {
    VekMathInterruption::Check();
    std::vector<const Run*>& others = reached[1 - run.side];
    std::erase_if(others, [&](const Run* other) { return other->high.onSpine - run.low.onSpine <= least; });
    if (run.high.onSpine - run.low.onSpine <= least) continue;
    for (const Run* const other : others) {
      const Run* const pair[] = {run.side == 0 ? &run : other, run.side == 0 ? other : &run};
      Way(*this, pair, stretches_).Find();
    }
    reached[run.side].push_back(&run);
  }
  return isFound_ = true;
}

std::vector<VekSectionsToEdge::Ground> VekSectionsToEdge::FindGrounds(const std::vector<Run>& runs) const {
  constexpr double kUnseen = 1.5;  // both ends and the middle show most of what a run does
  std::vector<Ground> grounds;
  for (const Run& run : runs) {
    const double middle = lines_[0].LocatePair(std::midpoint(run.from, run.to)).onCurve;
    Ground ground = {run.low.onSpine, run.high.onSpine, 0, held_.EvalPoint(&middle), held_.EvalNormalToBlend(&middle),
                     0, 0};
    for (const double end : {run.low.onCurve, run.high.onCurve}) {
      ground.height = std::max(ground.height, kUnseen * std::fabs((held_.EvalPoint(&end) - ground.place) * ground.normal));
      ground.turn = std::max(ground.turn, kUnseen * (held_.EvalNormalToBlend(&end) - ground.normal).Norm());
    }
    grounds.push_back(ground);
  }
  std::sort(grounds.begin(), grounds.end(), [](const Ground& a, const Ground& b) { return a.spineLow < b.spineLow; });
  double highest = -std::numeric_limits<double>::max();
  for (Ground& ground : grounds) ground.highestBefore = highest = std::max(highest, ground.spineHigh);
  return grounds;
}

// Whether the edge may lie above the face anywhere in these planes across the spine.
bool VekSectionsToEdge::MayRise(const std::vector<Ground>& grounds, const VekPlaceCell& edge,
                                const VekPlaceCell& spine) {
  constexpr int kMost = 8;  // with more of them the cells are too large to tell
  const auto first = std::partition_point(grounds.begin(), grounds.end(), [&](const Ground& ground) {
    return ground.highestBefore < spine.low[0];
  });
  int count = 0;
  for (auto ground = first; ground != grounds.end() && ground->spineLow <= spine.high[0]; ++ground) {
    if (ground->spineHigh < spine.low[0]) continue;
    if (++count > kMost) return true;
    double height = 0, slope = 0, rest = 0, square = 0;
    for (int k = 0; k < 3; ++k) {
      const double way = edge.point[k].value - ground->place[k], n = ground->normal[k];
      height += way * n, slope += edge.point[k].gains[0] * n, rest += edge.point[k].rest * std::fabs(n);
      square += way * way;
    }
    const double others = ground->height + ground->turn * (std::sqrt(square) + edge.reach);
    if (height + std::fabs(slope) + rest + others >= 0) return true;
  }
  return false;
}

// Cuts the line of places where these turn back along the spine.
void VekSectionsToEdge::AddRuns(int side, std::vector<Run>& runs) const {
  constexpr int kLooks = 4;  // in each piece, which is nearly straight
  const VekPlacesAcross& line = lines_[side];
  for (size_t piece = 0; piece < line.CountPieces(); ++piece) {
    const auto add = [&](double from, double to) {
      Run run = {side, line.FollowsSpine(piece), from, to, line.LocatePair(from), line.LocatePair(to)};
      if (run.low.onSpine > run.high.onSpine) std::swap(run.from, run.to), std::swap(run.low, run.high);
      runs.push_back(run);
    };
    double from = line.GetStart(piece);
    const double end = line.GetEnd(piece);
    if (line.MayTurn(piece)) {
      VekSignSample last = {from, line.EvalSpeed(from)};
      for (int k = 1; k <= kLooks; ++k) {
        const double place = std::lerp(line.GetStart(piece), end, double(k) / kLooks);
        const VekSignSample next = {place, line.EvalSpeed(place)};
        if (last.value * next.value < 0) {
          const auto eval = [&](double at, double& value) { return value = line.EvalSpeed(at), true; };
          const double turn = VekFindSignChange(last, next, eval, kClose * tolerance_.Epsg());
          add(from, turn), from = turn;
        }
        if (next.value != 0) last = next;
      }
    }
    add(from, end);
  }
}

double VekSectionsToEdge::FindOnRun(const Run& run, double onSpine) const {
  if (onSpine <= run.low.onSpine) return run.from;
  if (onSpine >= run.high.onSpine) return run.to;
  if (run.isAlongSpine) return run.from + onSpine - run.low.onSpine;
  const double length = run.to - run.from, close = kClose * tolerance_.Epsg();
  const auto eval = [&](double part, double& value) {
    value = lines_[run.side].LocatePair(run.from + part * length).onSpine - onSpine;
    if (std::fabs(value) <= close) value = 0;
    return true;
  };
  const VekSignSample low = {0, run.low.onSpine - onSpine}, high = {1, run.high.onSpine - onSpine};
  return run.from + length * VekFindSignChange(low, high, eval, close / std::fabs(length));
}

VekPlacesAcross::Pair<double> VekSectionsToEdge::Locate(const Run& run, double at) const {
  return at == run.from ? run.low : at == run.to ? run.high : lines_[run.side].LocatePair(at);
}

bool VekSectionsToEdge::FindAt(int side, double end, const VekMathIntervalND& domain, VekMathSetOfPointsND& places) {
  if (!Search(domain)) return false;
  for (const Stretch& stretch : stretches_)
    for (const Section* const section : {&stretch.from, &stretch.to}) {
      if (std::fabs(section->x[side] - end) > tolerance_.Epsg()) continue;
      double x[3];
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
    if (stretches_[i].from.at == 0) ends.push_back({i, stretches_[i].from.x});
    if (stretches_[i].to.at == 1) ends.push_back({i, stretches_[i].to.x});
  }
  std::sort(ends.begin(), ends.end(), [](const End& a, const End& b) { return a.x[2] < b.x[2]; });
  std::vector<size_t> longer(stretches_.size());  // of the same blend; the longest one leads to itself
  std::vector<int> neighbours(stretches_.size());
  std::iota(longer.begin(), longer.end(), 0);
  const auto findLongest = [&](size_t i) {
    while (longer[i] != i) i = longer[i] = longer[longer[i]];
    return i;
  };
  const auto join = [&](size_t i, size_t j) {
    for (int k = 0; k < Limits::kSides; ++k)
      if (stretches_[i].signs[k] * stretches_[j].signs[k] < 0) return;
    ++neighbours[i];
    size_t a = findLongest(i), b = findLongest(j);
    if (stretches_[a].GetLength() < stretches_[b].GetLength()) std::swap(a, b);
    longer[b] = a;
  };
  const double near = 10 * tolerance_.Epsg();
  const auto isNear = [&](const End& a, const End& b, int k) { return std::fabs(a.x[k] - b.x[k]) <= near; };
  for (size_t i = 0; i < ends.size(); ++i) {
    size_t first = i, count = 0, other = i;
    while (first > 0 && isNear(ends[first - 1], ends[i], 2)) --first;
    for (size_t j = first; j < ends.size() && isNear(ends[j], ends[i], 2); ++j)
      if (j != i && isNear(ends[j], ends[i], 0) && isNear(ends[j], ends[i], 1)) ++count, other = j;
    if (count == 1) join(ends[i].stretch, ends[other].stretch);
  }
  for (size_t i = 0; i < stretches_.size(); ++i)
    if (longer[i] == i || neighbours[i] < 2) places.AddPoint(stretches_[i].middle.x);
  return true;
}
