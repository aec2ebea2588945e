#include "VekGroundInLimits.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>

#include "VekFindPeak.h"
#include "VekLerp.h"
#include "VekMathConstants.h"

using Place = VekGroundInLimits::Place;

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

static constexpr int kInPole = -1;       // the rank of a run that leads nowhere
static constexpr double kBeside = 1e-3;  // in resolutions: what is not on a limit is at least so far from it

VekGroundInLimits::VekGroundInLimits(const Window& window, double resolution, bool isAlike, Ground ground)
    : limits_(isAlike ? window.limits : Mirror(window.limits)),
      resolution_(resolution),
      isAlike_(isAlike),
      window_(window),
      ground_(std::move(ground)) {
  for (const size_t k : {0, 1}) {
    const double width = limits_[1][k] - limits_[0][k];
    isSeam_[k] = std::abs(window_.periods[k] - width) <= resolution;
    if (isSeam_[k]) window_.periods[k] = width;
  }
}

// --- Borders

// `near`: a place from which no border leads half around.
VekGroundInLimits::Node VekGroundInLimits::MakeNode(const Place& at, const Run& run, const Place& near) const {
  Node node = ground_.evaluate(at, run);
  if (!isAlike_) node.on[0] *= -1;
  for (const size_t k : {0, 1})
    if (const double period = window_.periods[k]; period > 0)
      node.on[k] += period * std::round((near[k] - node.on[k]) / period);
  return node;
}

std::vector<VekGroundInLimits::Line> VekGroundInLimits::FindLines(size_t k, double low, double high) const {
  std::vector<Line> lines;
  const double period = window_.periods[k];
  for (const bool isHigh : {false, true}) {
    const double limit = limits_[isHigh][k];
    if (isHigh && isSeam_[k]) break;
    double turn = period > 0 ? std::ceil((low - limit) / period) : 0;
    for (; limit + turn * period <= high; ++turn) {
      if (limit + turn * period >= low) lines.push_back({limit + turn * period, isHigh});
      if (period == 0) break;
    }
  }
  return lines;
}

bool VekGroundInLimits::IsIn(const Place& on) const {
  return on[0] >= limits_[0][0] && on[0] <= limits_[1][0] && on[1] >= limits_[0][1] && on[1] <= limits_[1][1];
}

// Adds places until the border runs evenly between them wherever it may pass a limit. `sag`: how far it may lie beside
// the chord.
void VekGroundInLimits::Divide(const Node& a, const Node& b, const Run& run, double sag,
                               std::vector<Node>& nodes) const {
  constexpr double kLeast = 0.1;     // in resolutions
  constexpr double kUneven = 0.471;  // the middle of an arc is that of its parameters, too
  const auto mayPass = [&](size_t k) {
    const auto [low, high] = std::minmax(a.on[k], b.on[k]);
    return !FindLines(k, low - sag, high + sag).empty();
  };
  if (sag > kLeast * resolution_ && (mayPass(0) || mayPass(1))) {
    const Node middle = MakeNode(VekLerp(a.at, b.at, kUneven), run, VekLerp(a.on, b.on, kUneven));
    const double next = 0.5 * std::min(sag, GetDistance(middle.on, VekLerp(a.on, b.on, kUneven)));
    Divide(a, middle, run, next, nodes), Divide(middle, b, run, next, nodes);
  } else {
    nodes.push_back(b);
  }
}

// Whether the ground beside a part of its border is inside.
VekGroundInLimits::State VekGroundInLimits::Judge(const Node& a, const Node& b) const {
  if (!IsIn(VekLerp(a.on, b.on, 0.5))) return Outside;
  const Place way = Subtract(b.on, a.on), left = {-way[1], way[0]};
  for (const size_t k : {0, 1})
    for (const size_t end : {0, 1})
      if (a.on[k] == limits_[end][k] && b.on[k] == limits_[end][k])
        return (left[k] > 0) == (end == 0) ? Inside : Adjoining;
  return Inside;
}

// Moves what lies some turns farther back to the limits. Along a seam, the side counts on which the ground lies.
void VekGroundInLimits::MoveToWindow(Node& a, Node& b) const {
  const Place way = Subtract(b.on, a.on), left = {-way[1], way[0]}, centre = VekLerp(limits_[0], limits_[1], 0.5);
  for (const size_t k : {0, 1}) {
    const double period = window_.periods[k];
    if (period == 0) continue;
    const double aside = way[k] == 0 ? std::copysign(kBeside * resolution_, left[k]) : 0,
                 shift = period * std::round((0.5 * (a.on[k] + b.on[k]) + aside - centre[k]) / period);
    for (Node* const node : {&a, &b}) {
      node->on[k] -= shift;
      for (const Place& limit : limits_)
        if (std::abs(node->on[k] - limit[k]) < 0.5 * kBeside * resolution_) node->on[k] = limit[k];
    }
  }
}

void VekGroundInLimits::CutAtLimits(const Node& a, const Node& b, const Run& run, Ring& ring) const {
  std::vector<std::pair<double, Node>> cuts = {{0, a}, {1, b}};
  for (const size_t k : {0, 1})
    for (const Line& line : FindLines(k, std::min(a.on[k], b.on[k]), std::max(a.on[k], b.on[k]))) {
      if (a.on[k] == line.value || b.on[k] == line.value) continue;
      double share = (line.value - a.on[k]) / (b.on[k] - a.on[k]);
      Node cut{VekLerp(a.at, b.at, share), VekLerp(a.on, b.on, share)};
      constexpr int kSteps = 3;  // the border comes back along a seam, and then passes the limit in the same place
      for (int i = 0; i < kSteps && run.rank != kInPole; ++i) {
        cut = MakeNode(VekLerp(a.at, b.at, share), run, cut.on);
        share = std::clamp(share + (line.value - cut.on[k]) / (b.on[k] - a.on[k]), 0., 1.);
      }
      cut.on[k] = line.value;
      if (a.on[1 - k] == b.on[1 - k]) cut.on[1 - k] = a.on[1 - k];  // along another limit
      cuts.emplace_back(share, cut);
    }
  std::ranges::sort(cuts, {}, [](const auto& cut) { return cut.first; });
  for (size_t i = 1; i < cuts.size(); ++i) {
    Node from = cuts[i - 1].second, to = cuts[i].second;
    if (from.on == to.on) continue;
    MoveToWindow(from, to);
    ring.push_back({from, to, run, Judge(from, to)});
  }
}

// A border through a pole turns there, with the ground on its left, until it leads away.
void VekGroundInLimits::TurnInPole(const Node& from, const Node& to, Ring& ring) const {
  constexpr double kRounding = 1e-6;  // of a turn
  const double period = window_.periods[0], sense = from.on[1] > 0.5 * (limits_[0][1] + limits_[1][1]) ? -1 : 1;
  double turn = std::fmod(sense * (to.on[0] - from.on[0]), period);
  if (turn < kRounding * period) turn += period;
  Node end = from;
  end.on[0] += sense * turn;
  CutAtLimits(from, end, {from.at, from.at, kInPole}, ring);
}

// A side of a patch lies on a limit as a whole, or keeps to one side of it and only touches it: then in one place. What
// rounding makes of the others is put right.
void VekGroundInLimits::Align(std::vector<Node>& side, const Run& run) const {
  for (const size_t k : {0, 1}) {
    const auto [lowest, highest] = std::ranges::minmax(side, {}, [&](const Node& node) { return node.on[k]; });
    for (const auto& [limit, isHigh] : FindLines(k, lowest.on[k] - resolution_, highest.on[k] + resolution_)) {
      const double out = isHigh ? 1 : -1;
      const auto getExcess = [&](const Node& node) { return out * (node.on[k] - limit) * (k == 0 ? node.width : 1); };
      const auto isNear = [&](const Node& node) { return std::abs(getExcess(node)) <= resolution_; };
      const auto [least, most] =
          std::ranges::minmax_element(side, {}, [&](const Node& node) { return getExcess(node); });
      const bool isInside = getExcess(*most) <= resolution_, isOutside = getExcess(*least) >= -resolution_;
      const bool touches = isOutside && isNear(*least) && !isNear(side.front()) && !isNear(side.back());
      if (touches) {
        const Place from = (least - 1)->at, to = (least + 1)->at, near = least->on;
        const auto getNode = [&](double share) { return MakeNode(VekLerp(from, to, share), run, near); };
        *least = getNode(VekFindPeak([&](double share) { return -getExcess(getNode(share)); }, 0, 1));
      }
      for (Node& node : side) {
        const double excess = getExcess(node), beside = kBeside * resolution_;
        const bool isEnd = &node == &side.front() || &node == &side.back() || (touches && &node == &*least);
        const double near = isEnd || (isInside && isOutside) ? resolution_ : isInside || isOutside ? -1 : beside;
        if (std::abs(excess) <= near)
          node.on[k] = limit;
        else if (isInside != isOutside && (excess > 0) != isOutside)
          node.on[k] = limit + (isOutside ? out : -out) * beside;
      }
    }
  }
}

void VekGroundInLimits::AddBorder(const std::vector<Run>& runs) {
  Ring ring;
  Place near = VekLerp(limits_[0], limits_[1], 0.5);
  std::optional<Node> pole, first;  // in which the last run has ended; in which the first one begins
  for (const Run& run : runs) {
    const Place &from = run.from, &to = run.to;
    const size_t along = from[0] == to[0] ? 1 : 0;
    const double sense = to[along] > from[along] ? 1 : -1;
    Place at = from;
    while (at[along] != to[along]) {  // from patch to patch
      std::vector<Node> side = {MakeNode(at, run, near)};
      at[along] = sense * std::min(std::floor(sense * at[along]) + 1, sense * to[along]);
      constexpr double kStep = 0.25;  // in patches: none leads half around, and two sides between poles have an area
      const Place start = side[0].at;
      for (double way = kStep; way <= 1; way += kStep) {
        const Node last = side.back(), next = MakeNode(VekLerp(start, at, way), run, last.on);
        Divide(last, next, run, GetDistance(last.on, next.on), side);
      }
      Align(side, run);
      if (side[0].isInPole && pole) TurnInPole(*pole, side[0], ring);
      if (side[0].isInPole && !pole) first = side[0];
      for (size_t i = 1; i < side.size(); ++i) CutAtLimits(side[i - 1], side[i], run, ring);
      near = side.back().on, pole.reset();
      if (side.back().isInPole) pole = side.back();
    }
  }
  if (pole && first) TurnInPole(*pole, *first, ring);
  // Where two runs meet, the place is one.
  for (size_t i = 0; i < ring.size(); ++i)
    if (Chord& next = ring[(i + 1) % ring.size()]; !IsBehindSeam(ring[i], next)) next.start.on = ring[i].end.on;
  rings_.push_back(std::move(ring));
}

bool VekGroundInLimits::IsBehindSeam(const Chord& last, const Chord& next) const {
  return std::ranges::any_of(std::array<size_t, 2>{0, 1}, [&](size_t k) {
    return window_.periods[k] > 0 && 2 * std::abs(next.start.on[k] - last.end.on[k]) > window_.periods[k];
  });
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
  const bool arePoles[] = {window_.arePoles[0], false, window_.arePoles[1], false};
  double start = 0;
  for (size_t i = 0; start < to; start += sides[i % 4], ++i) {
    const double first = std::max(from, start) - start, last = std::min(to - start, sides[i % 4]);
    if (last - first <= resolution_ || arePoles[i % 4]) continue;
    Way way;
    way.fixed = i % 2 == 0 ? 1 : 0;
    way.start = VekLerp(corners[i % 4], corners[(i + 1) % 4], first / sides[i % 4]);
    way.end = VekLerp(corners[i % 4], corners[(i + 1) % 4], last / sides[i % 4]);
    if (!isAlike_) way.start[0] *= -1, way.end[0] *= -1;
    ways.push_back(way);
  }
  return ways;
}

// --- Loops

// A place where ground touches the limits from outside.
void VekGroundInLimits::AddTouch(const Chord& before, const Chord& after) {
  const Place &on = after.start.on, middle = VekLerp(limits_[0], limits_[1], 0.5);
  if (before.state != Outside || after.state != Outside || !IsIn(on)) return;
  const Place out = Subtract(after.end.on, on);
  const auto isSame = [&](const Node& touch) {  // from the other side of a seam
    return GetDistance(touch.on, on) <= 2 * resolution_;
  };
  if (GetAngle(out, Subtract(middle, on)) > GetAngle(out, Subtract(before.start.on, on)) &&
      std::ranges::none_of(touches_, isSame))
    touches_.push_back(after.start);
}

void VekGroundInLimits::Follow(const Chord& chord, bool isNew, std::vector<Way>& ways) {
  if (chord.run.rank == kInPole) return;
  if (isNew || ways.empty() || ways.back().run.rank != chord.run.rank) {
    ways.emplace_back().run = chord.run;
    ways.back().run.from = chord.start.at;
  }
  ways.back().run.to = chord.end.at;
}

// Adds a border that lies inside as a whole. Returns whether it runs along a limit.
bool VekGroundInLimits::AddLoop(const Ring& ring) {
  double area = 0, length = 0;
  bool isAlongLimit = false;
  for (const auto& [a, b, run, state] : ring) {
    area += 0.5 * (a.on[0] * b.on[1] - b.on[0] * a.on[1]), length += GetDistance(a.on, b.on);
    for (const size_t k : {0, 1})
      isAlongLimit |= a.on[k] == b.on[k] && (a.on[k] == limits_[0][k] || a.on[k] == limits_[1][k]);
  }
  if (std::abs(area) <= kBeside * resolution_ * length) return isAlongLimit;  // a seam in the ground
  Loop& loop = loops_.emplace_back();
  loop.isHole = area < 0;
  for (const Chord& chord : ring) Follow(chord, false, loop.ways);
  return isAlongLimit;
}

bool VekGroundInLimits::Cut() {
  std::vector<Chain> chains;
  bool isAllInside = window_.periods == Place{}, isAlongLimit = false;  // around an axis, ground needs no border
  for (Ring& ring : rings_) {
    const auto isFirst = [&](const Chord& chord) {
      return chord.state != Inside || IsBehindSeam(&chord == &ring[0] ? ring.back() : *(&chord - 1), chord);
    };
    const auto first = std::ranges::find_if(ring, isFirst);
    if (first == ring.end()) {
      isAlongLimit |= AddLoop(ring);
      continue;
    }
    isAllInside = false;
    std::rotate(ring.begin(), first, ring.end());
    for (size_t i = 0; i < ring.size(); ++i) {
      const Chord &chord = ring[i], &last = ring[i > 0 ? i - 1 : ring.size() - 1];
      const bool isBehindSeam = IsBehindSeam(last, chord), isNew = i == 0 || last.state != chord.state || isBehindSeam;
      if (!isBehindSeam) AddTouch(last, chord);
      if (chord.state == Outside && chord.run.rank == kInPole) touches_.push_back(chord.start);  // whatever its angle
      if (chord.state == Adjoining) Follow(chord, isNew, adjoining_);
      if (chord.state != Inside) continue;
      if (isNew) chains.push_back({{}, GetPosition(chord.start.on), 0});
      Follow(chord, isNew, chains.back().ways);
      chains.back().end = GetPosition(chord.end.on), chains.back().length += GetDistance(chord.start.on, chord.end.on);
    }
  }
  std::erase_if(chains, [&](const Chain& chain) {  // ground that only touches the limits, or nearly fills them
    constexpr double kTiny = 2;                    // in resolutions
    const double way = std::remainder(chain.start - chain.end, GetLength());
    const bool isTiny = std::max(chain.length, std::abs(way)) <= kTiny * resolution_;
    if (isTiny && !chain.ways.empty()) touches_.push_back({chain.ways[0].run.from, {}});
    return isTiny;
  });
  if (!isAllInside && !isAlongLimit && chains.empty()) {  // the limits lie in the ground as a whole, or beside it
    Place beside{limits_[0][0] + 2 * resolution_, std::lerp(limits_[0][1], limits_[1][1], 0.1371)};
    if (!isAlike_) beside[0] *= -1;
    if (ground_.holds(beside)) loops_.push_back({FollowLimits(0, GetLength())});
  }
  return Link(chains);
}

// Where a chain ends, the ground follows the limits until the next one begins. One that begins in the same place
// belongs to other ground.
bool VekGroundInLimits::Link(std::vector<Chain>& chains) {
  constexpr double kSame = 1e-3;  // in resolutions
  for (Chain& first : chains) {
    if (first.isUsed) continue;
    Loop loop;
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
