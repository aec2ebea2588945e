#include "VekGroundInLimits.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "VekFindPeak.h"
#include "VekMathConstants.h"

using Place = VekGroundInLimits::Place;

static Place Lerp(const Place& a, const Place& b, double s) {
  return {std::lerp(a[0], b[0], s), std::lerp(a[1], b[1], s)};
}
static Place Subtract(const Place& a, const Place& b) { return {a[0] - b[0], a[1] - b[1]}; }
static double GetDistance(const Place& a, const Place& b) { return std::hypot(a[0] - b[0], a[1] - b[1]); }

// Between two directions, counter-clockwise.
static double GetAngle(const Place& from, const Place& to) {
  const double angle = std::atan2(from[0] * to[1] - from[1] * to[0], from[0] * to[0] + from[1] * to[1]);
  return angle < 0 ? angle + Vek2PI : angle;
}

// The plane is seen from the side on which the ground lies on the left of its borders.
static std::array<Place, 2> Mirror(const std::array<Place, 2>& limits) {
  return {Place{-limits[1][0], limits[0][1]}, Place{-limits[0][0], limits[1][1]}};
}

VekGroundInLimits::VekGroundInLimits(const std::array<Place, 2>& limits, double resolution, bool isAlike,
                                     std::function<Place(const Place&)> evaluate)
    : limits_(isAlike ? limits : Mirror(limits)),
      resolution_(resolution),
      isAlike_(isAlike),
      evaluate_(std::move(evaluate)) {}

// --- Borders

VekGroundInLimits::Node VekGroundInLimits::MakeNode(const Place& at) const {
  Node node{at, evaluate_(at)};
  if (!isAlike_) node.on[0] *= -1;
  return node;
}

bool VekGroundInLimits::IsIn(const Place& on) const {
  return on[0] >= limits_[0][0] && on[0] <= limits_[1][0] && on[1] >= limits_[0][1] && on[1] <= limits_[1][1];
}

// Adds places until the border runs evenly between them wherever it may pass a limit. `sag`: how far it may lie beside
// the chord.
void VekGroundInLimits::Divide(const Node& a, const Node& b, double sag, std::vector<Node>& nodes) const {
  constexpr double kLeast = 0.1;     // in resolutions
  constexpr double kUneven = 0.471;  // the middle of an arc is that of its parameters, too
  const auto mayPass = [&](size_t k) {
    const auto [low, high] = std::minmax(a.on[k], b.on[k]);
    return std::ranges::any_of(limits_, [&, low = low, high = high](const Place& limit) {
      return limit[k] >= low - sag && limit[k] <= high + sag;
    });
  };
  if (sag > kLeast * resolution_ && (mayPass(0) || mayPass(1))) {
    const Node middle = MakeNode(Lerp(a.at, b.at, kUneven));
    const double next = 0.5 * std::min(sag, GetDistance(middle.on, Lerp(a.on, b.on, kUneven)));
    Divide(a, middle, next, nodes), Divide(middle, b, next, nodes);
  } else {
    nodes.push_back(b);
  }
}

// Whether the ground beside a part of its border is inside.
VekGroundInLimits::State VekGroundInLimits::Judge(const Node& a, const Node& b) const {
  if (!IsIn(Lerp(a.on, b.on, 0.5))) return Outside;
  const Place way = Subtract(b.on, a.on), left = {-way[1], way[0]};
  for (const size_t k : {0, 1})
    for (const size_t end : {0, 1})
      if (a.on[k] == limits_[end][k] && b.on[k] == limits_[end][k])
        return (left[k] > 0) == (end == 0) ? Inside : Adjoining;
  return Inside;
}

void VekGroundInLimits::CutAtLimits(const Node& a, const Node& b, const Run& run, Ring& ring) const {
  std::vector<std::pair<double, Node>> cuts = {{0, a}, {1, b}};
  for (const size_t k : {0, 1})
    for (const Place& limit : limits_) {
      if ((a.on[k] < limit[k]) == (b.on[k] < limit[k]) || a.on[k] == limit[k] || b.on[k] == limit[k]) continue;
      const double share = (limit[k] - a.on[k]) / (b.on[k] - a.on[k]);
      Node cut{Lerp(a.at, b.at, share), Lerp(a.on, b.on, share)};
      cut.on[k] = limit[k];
      cuts.emplace_back(share, cut);
    }
  std::ranges::sort(cuts, {}, [](const auto& cut) { return cut.first; });
  for (size_t i = 1; i < cuts.size(); ++i)
    if (cuts[i - 1].second.on != cuts[i].second.on)
      ring.push_back({cuts[i - 1].second, cuts[i].second, run, Judge(cuts[i - 1].second, cuts[i].second)});
}

// A side of a patch lies on a limit as a whole, or keeps to one side of it and only touches it: then in one place. What
// rounding makes of the others is put right.
void VekGroundInLimits::Align(std::vector<Node>& side) const {
  constexpr double kBeside = 1e-3;  // in resolutions
  for (const size_t k : {0, 1})
    for (const size_t end : {0, 1}) {
      const double limit = limits_[end][k], out = end == 0 ? -1 : 1;
      const auto getExcess = [&](const Place& on) { return out * (on[k] - limit); };
      const auto isNear = [&](const Node& node) { return std::abs(getExcess(node.on)) <= resolution_; };
      const auto [least, most] =
          std::ranges::minmax_element(side, {}, [&](const Node& node) { return getExcess(node.on); });
      const bool isInside = getExcess(most->on) <= resolution_, isOutside = getExcess(least->on) >= -resolution_;
      const bool touches = isOutside && isNear(*least) && !isNear(side.front()) && !isNear(side.back());
      if (touches) {
        const Place from = (least - 1)->at, to = (least + 1)->at;
        *least = MakeNode(
            Lerp(from, to, VekFindPeak([&](double s) { return -getExcess(MakeNode(Lerp(from, to, s)).on); }, 0, 1)));
      }
      for (Node& node : side) {
        const double excess = getExcess(node.on), beside = kBeside * resolution_;
        const bool isEnd = &node == &side.front() || &node == &side.back() || (touches && &node == &*least);
        const double near = isEnd || (isInside && isOutside) ? resolution_ : isInside || isOutside ? -1 : beside;
        if (std::abs(excess) <= near)
          node.on[k] = limit;
        else if (isInside != isOutside && (excess > 0) != isOutside)
          node.on[k] = limit + (isOutside ? out : -out) * beside;
      }
    }
}

void VekGroundInLimits::AddBorder(const std::vector<Run>& runs) {
  Ring ring;
  for (const Run& run : runs) {
    const Place &from = run.from, &to = run.to;
    const size_t along = from[0] == to[0] ? 1 : 0;
    const double sense = to[along] > from[along] ? 1 : -1;
    Place at = from;
    while (at[along] != to[along]) {  // from patch to patch
      std::vector<Node> side = {MakeNode(at)};
      at[along] = sense * std::min(std::floor(sense * at[along]) + 1, sense * to[along]);
      const Node start = side[0], end = MakeNode(at);
      Divide(start, end, GetDistance(start.on, end.on), side);
      Align(side);
      for (size_t i = 1; i < side.size(); ++i) CutAtLimits(side[i - 1], side[i], run, ring);
    }
  }
  // Where two runs meet, the place is one.
  for (size_t i = 0; i < ring.size(); ++i) ring[(i + 1) % ring.size()].start.on = ring[i].end.on;
  rings_.push_back(std::move(ring));
}

// --- The way around the limits

double VekGroundInLimits::GetPosition(const Place& on) const {
  const auto& [low, high] = limits_;
  const double width = high[0] - low[0], height = high[1] - low[1];
  return on[1] == low[1]    ? on[0] - low[0]
         : on[0] == high[0] ? width + on[1] - low[1]
         : on[1] == high[1] ? width + height + high[0] - on[0]
                            : 2 * width + height + high[1] - on[1];
}

std::vector<VekGroundInLimits::Way> VekGroundInLimits::FollowLimits(double from, double to) const {
  const auto& [low, high] = limits_;
  const double sides[] = {high[0] - low[0], high[1] - low[1], high[0] - low[0], high[1] - low[1]};
  const Place corners[] = {low, {high[0], low[1]}, high, {low[0], high[1]}};
  std::vector<Way> ways;
  double start = 0;
  for (size_t i = 0; start < to; start += sides[i % 4], ++i) {
    const double first = std::max(from, start) - start, last = std::min(to - start, sides[i % 4]);
    if (last - first <= resolution_) continue;
    Way way;
    way.fixed = i % 2 == 0 ? 1 : 0;
    way.start = Lerp(corners[i % 4], corners[(i + 1) % 4], first / sides[i % 4]);
    way.end = Lerp(corners[i % 4], corners[(i + 1) % 4], last / sides[i % 4]);
    if (!isAlike_) way.start[0] *= -1, way.end[0] *= -1;
    ways.push_back(way);
  }
  return ways;
}

// Whether the limits lie in the ground as a whole, as no border passes them.
bool VekGroundInLimits::AreOnGround() const {
  const auto isClear = [&](const Place& on) {
    return std::ranges::none_of(rings_, [&](const Ring& ring) {
      return std::ranges::any_of(ring, [&](const Chord& chord) {
        const Place way = Subtract(chord.end.on, chord.start.on), to = Subtract(on, chord.start.on);
        const double share =
            std::clamp((way[0] * to[0] + way[1] * to[1]) / (way[0] * way[0] + way[1] * way[1]), 0., 1.);
        return GetDistance(on, Lerp(chord.start.on, chord.end.on, share)) <= 2 * resolution_;
      });
    });
  };
  for (const size_t k : {0, 1})
    for (const Place& limit : limits_)
      for (const double share : {0.1371, 0.4713, 0.8317}) {
        Place on = limit;
        on[1 - k] = std::lerp(limits_[0][1 - k], limits_[1][1 - k], share);
        if (!isClear(on)) continue;
        bool isIn = false;
        for (const Ring& ring : rings_)
          for (const auto& [a, b, run, state] : ring)
            if ((a.on[1] > on[1]) != (b.on[1] > on[1]) &&
                std::lerp(a.on[0], b.on[0], (on[1] - a.on[1]) / (b.on[1] - a.on[1])) > on[0])
              isIn = !isIn;
        return isIn;
      }
  return false;
}

// --- Loops

// A place where ground touches the limits from outside.
void VekGroundInLimits::AddTouch(const Chord& before, const Chord& after) {
  const Place &on = after.start.on, middle = Lerp(limits_[0], limits_[1], 0.5);
  if (before.state != Outside || after.state != Outside || !IsIn(on)) return;
  const Place out = Subtract(after.end.on, on);
  const auto isSame = [&](const Place& touch) {  // from the other side of a seam
    return GetDistance(MakeNode(touch).on, on) <= 2 * resolution_;
  };
  if (GetAngle(out, Subtract(middle, on)) > GetAngle(out, Subtract(before.start.on, on)) &&
      std::ranges::none_of(touches_, isSame))
    touches_.push_back(after.start.at);
}

void VekGroundInLimits::Follow(const Chord& chord, bool isNew, std::vector<Way>& ways) {
  if (isNew || ways.back().run.rank != chord.run.rank) {
    ways.emplace_back().run = chord.run;
    ways.back().run.from = chord.start.at;
  }
  ways.back().run.to = chord.end.at;
}

bool VekGroundInLimits::Cut() {
  std::vector<Chain> chains;
  bool isAllInside = true;
  for (Ring& ring : rings_) {
    const auto first = std::ranges::find_if(ring, [](const Chord& chord) { return chord.state != Inside; });
    if (first == ring.end()) {
      Loop& loop = loops_.emplace_back();
      for (const Chord& chord : ring) Follow(chord, loop.ways.empty(), loop.ways);
      continue;
    }
    isAllInside = false;
    std::rotate(ring.begin(), first, ring.end());
    for (size_t i = 0; i < ring.size(); ++i) {
      const Chord &chord = ring[i], &last = ring[i > 0 ? i - 1 : ring.size() - 1];
      const bool isNew = i == 0 || last.state != chord.state;
      AddTouch(last, chord);
      if (chord.state == Adjoining) Follow(chord, isNew, adjoining_);
      if (chord.state != Inside) continue;
      if (isNew) chains.push_back({{}, GetPosition(chord.start.on), 0});
      Follow(chord, isNew, chains.back().ways);
      chains.back().end = GetPosition(chord.end.on), chains.back().length += GetDistance(chord.start.on, chord.end.on);
    }
  }
  std::erase_if(chains, [&](const Chain& chain) {  // ground that only touches a corner
    constexpr double kTiny = 2;                    // in resolutions
    const double way = chain.start - chain.end;
    const bool isTouch =
        chain.length <= kTiny * resolution_ && (way < 0 ? way + GetLength() : way) <= kTiny * resolution_;
    if (isTouch) touches_.push_back(chain.ways[0].run.from);
    return isTouch;
  });
  if (!isAllInside && chains.empty() && AreOnGround()) loops_.push_back({FollowLimits(0, GetLength()), false});
  return Link(chains);
}

// Where a chain ends, the ground follows the limits until the next one begins. One that begins in the same place
// belongs to other ground.
bool VekGroundInLimits::Link(std::vector<Chain>& chains) {
  constexpr double kSame = 1e-3;  // in resolutions
  for (Chain& first : chains) {
    if (first.isUsed) continue;
    Loop loop{{}, false};
    for (Chain* chain = &first; chain != &first || !first.isUsed;) {
      if (chain->isUsed) return false;
      chain->isUsed = true;
      const double end = chain->end;
      const auto getWay = [&](const Chain& next) {
        const double way = next.start - end;
        return way <= kSame * resolution_ ? way + GetLength() : way;
      };
      std::ranges::copy(chain->ways, std::back_inserter(loop.ways));
      chain = &*std::ranges::min_element(chains, {}, getWay);
      std::ranges::copy(FollowLimits(end, end + getWay(*chain)), std::back_inserter(loop.ways));
    }
    loops_.push_back(std::move(loop));
  }
  return true;
}
