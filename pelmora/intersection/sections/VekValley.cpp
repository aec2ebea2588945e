#include "VekValley.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekFindSignChange.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"

using Place = VekHeightPatches::Place;

Place VekValley::MoveAcross(const Place& x, const Place& across, double most, double* width) const {
  const auto eval = [&](double s) {
    const Place there = heights_.GoOnBehindSeam(x, across, s);
    return IsInside(there) ? GetHeight(there) : HUGE_VAL;
  };
  constexpr int kSamples = 8, kSteps = 16;
  int best = 0;
  double least = HUGE_VAL;
  for (int k = 0; k <= 2 * kSamples; ++k) {  // the nearest one of those that are as low
    const int i = k % 2 == 0 ? k / 2 : -(k + 1) / 2;
    if (const double height = eval(i * most / kSamples); height < least - 4 * heights_.GetNoise())
      least = height, best = i;
  }
  if (least == HUGE_VAL) return x;
  const double gap = most / kSamples;
  double s = VekFindPeak([&](double t) { return -eval(t); }, (best - 1) * gap, (best + 1) * gap, kSteps);
  double floor = eval(s);
  if (floor == HUGE_VAL) s = best * gap, floor = eval(s);  // a slim surface lies between the places that are compared
  // On a flat floor the middle between both sides is known better than the least height.
  const auto findEnd = [&](double sense, double rise) {
    constexpr double kClose = 1e-7;
    const auto evalRise = [&](double t, double& value) {
      value = eval(s + sense * t) - floor - rise;
      return true;
    };
    const double first = eval(s + sense * 0.64 * gap) - floor - rise < 0 ? 0.64 : 0.01;  // mostly it reaches that far
    VekSignSample in{0, -rise}, out{first * gap, 0};
    while (evalRise(out.at, out.value) && out.at < 2 * most && out.value < 0) in = out, out.at *= 2;
    if (out.value == HUGE_VAL) return HUGE_VAL;
    return out.at < 2 * most ? VekFindSignChange(in, out, evalRise, kClose * out.at) : out.at;
  };
  if (width)
    *width = std::min(findEnd(-1, heights_.GetHair()), 2 * most) + std::min(findEnd(1, heights_.GetHair()), 2 * most);
  constexpr double kLow = 0.1;  // hairs
  const double before = findEnd(-1, kLow * heights_.GetHair()), after = findEnd(1, kLow * heights_.GetHair());
  if (std::min(before, after) >= 2 * most) return x;  // level all around: straight on
  return KeepInside(heights_.GoOn(x, across, std::max(before, after) < 2 * most ? s + 0.5 * (after - before) : s),
                    across);
}

// A floor may run along a border, and leave it by rounding.
Place VekValley::KeepInside(const Place& x, const Place& across) const {
  Place inside = x;
  for (const size_t k : {0, 1}) {
    inside[k] = std::clamp(x[k], low_[k], high_[k]);
    const double away = std::abs(x[k] - inside[k]);
    if (away == 0) continue;
    Place beyond = inside, before = inside;  // behind a crease the parameter may have another speed
    beyond[k] = x[k], before[k] = 2 * inside[k] - x[k];
    const double length = heights_.IsInside(beyond) ? heights_.GetLength(beyond, inside) : 1,
                 own = heights_.IsInside(beyond) ? heights_.GetLength(before, inside) : 1;
    if (away * length > resolution_ * std::abs(across[k]) * own) return x;
  }
  return inside;
}

// The rises in all directions; not a number where the circle lies outside. `isNarrow`: and half of it, too.
void VekValley::MeasureAround(const Place& x, double radius, double* rises, bool isNarrow) const {
  Place along{}, across{};
  const double own = heights_.Eval(x);
  const bool hasSteps = heights_.GetSteps(x, {1, 0}, along, across);
  for (int i = 0; i < kDirections; ++i) {
    const Place step = VekHeightPatches::Turn(along, across, i * Vek2PI / kDirections);
    const auto go = [&](double way) { return heights_.GoOnBehindSeam(x, step, way); };
    Place there = hasSteps ? go(radius) : x;
    if (isNarrow && hasSteps && !IsInside(there)) there = go(0.5 * radius);
    const bool isInside = hasSteps && IsInside(there);
    rises[i] = isInside ? heights_.Eval(there) - own : NAN;
  }
}

bool VekValley::Begin(Place& x, const Place& near) {
  Place along, across;
  for (const size_t k : {0, 1}) {
    auto next = std::ranges::upper_bound(creases_[k], x[k]);
    // From a crease, the floor leads to the side on which the surface keeps much nearer.
    if (next != creases_[k].begin() && next[-1] == x[k] && heights_.GetSteps(x, {1. - k, 1. * k}, along, across)) {
      const auto eval = [&](double s) {
        const Place there = heights_.GoOn(x, along, s);
        return heights_.IsInside(there) ? std::abs(heights_.Eval(there)) : HUGE_VAL;
      };
      double s = heights_.GetNarrow();
      while (std::max(eval(-s), eval(s)) < resolution_) s *= 2;
      if (eval(-s) < 0.5 * eval(s)) --next;
    }
    low_[k] = next == creases_[k].begin() ? 0 : next[-1];
    high_[k] = next == creases_[k].end() ? static_cast<double>(heights_.GetPieces(static_cast<int>(k)).size()) : *next;
  }
  double rises[kDirections];
  constexpr double kClear = 10, kLow = 0.2;  // hairs; of the greatest rise
  constexpr int kRounds = 5;
  constexpr double kStill = 0.01;  // in resolutions
  double last = 0;                 // how far it was moved
  double radius = heights_.GetNarrow();
  int sinks = 0;  // rounds in a row in which it led on down behind the plane
  for (int round = 0; round < kRounds; ++round) {
    const Place before = x;
    // The first circle on which the surface has clearly left the plane: the nearer the floor, the wider.
    constexpr double kWider = 1.5;
    double most = 0;
    if (round > 0) radius = std::max(radius / kWider, heights_.GetNarrow());
    for (int k = 0;; ++k, radius *= kWider) {
      constexpr int kMost = 60;
      MeasureAround(x, radius, rises);
      most = 0;
      for (const double rise : rises)
        if (std::abs(rise) > std::abs(most)) most = rise;
      if (std::abs(most) > kClear * heights_.GetHair()) break;
      if (k == kMost) return false;
    }
    side_ = most > 0 ? 1 : -1, reach_ = radius;
    // Across the way on which it rises most to both hands.
    if (!heights_.GetSteps(x, {1, 0}, along, across)) return false;
    int best = -1;
    double steepest = -HUGE_VAL;
    for (int i = 0; i < kDirections / 2; ++i) {
      constexpr double kUsual = 1.5;  // mostly it is along u or v
      const double sum = side_ * (rises[i] + rises[i + kDirections / 2]) * (i % (kDirections / 4) == 0 ? kUsual : 1);
      if (sum > steepest) steepest = sum, best = i;
    }
    if (best < 0) {  // in a corner
      if (round > 0 || near != Place{}) return round > 0;
      // The floor may lead from there along one of both sides.
      for (const size_t k : {0, 1}) x[k] = x[k] - low_[k] < high_[k] - x[k] ? low_[k] : high_[k];
      const auto leadsOn = [&](size_t k) {
        Place way{};
        way[k] = x[k] == low_[k] ? 1 : -1;
        return heights_.GetSteps(x, way, along, across) &&
               std::abs(GetHeight(heights_.GoOn(x, along, kShortest * resolution_))) <= near_;
      };
      if (!leadsOn(0) && !leadsOn(1)) return false;
      break;
    }
    const Place steepStep = VekHeightPatches::Turn(along, across, best * Vek2PI / kDirections);
    const auto getMost = [&](const Place& step) {
      return round > 0 ? std::max(radius, last)
                       : std::max(radius, std::min(near[0] / std::abs(step[0]), near[1] / std::abs(step[1])));
    };
    x = MoveAcross(x, steepStep, getMost(steepStep), &width_);
    // A single place is lowest along the floor, too. Behind the end of that, the surface may pass the plane.
    if (round + 1 < kRounds && heights_.GetSteps(x, steepStep, along, across)) {
      const Place lowest = MoveAcross(x, across, getMost(across));
      const bool isBehind = round == 0 && GetHeight(lowest) < -near_ &&
                            (std::abs(lowest[0] - before[0]) > near[0] || std::abs(lowest[1] - before[1]) > near[1]);
      if (!isBehind) x = lowest;
    }
    x = heights_.GoOnBehindSeam(x, {}, 0);
    last = heights_.GetLength(before, x);
    if (last <= kStill * resolution_) break;
    sinks = GetHeight(before) < -near_ && GetHeight(x) < GetHeight(before) ? sinks + 1 : 0;
    if (sinks == 2) return false;
  }
  if (std::abs(GetHeight(x)) > near_) return false;
  MeasureAround(x, reach_, rises, true);
  double most = 0, least = 0;
  for (const double rise : rises)
    if (!std::isnan(rise)) most = std::max(most, side_ * rise), least = std::min(least, side_ * rise);
  constexpr double kDown = 0.5;
  if (!(most > 0) || least < -kDown * most) return false;  // it goes on down
  // An edge beside it rises to one hand only, which says nothing about the floor.
  double both = 0;
  for (int i = 0; i < kDirections; ++i) {
    const double rise = side_ * rises[i], other = side_ * rises[(i + kDirections / 2) % kDirections];
    if (!std::isnan(rise)) both = std::max(both, std::isnan(other) ? rise : std::min(rise, other));
  }
  ways_.clear();
  heights_.GetSteps(x, {1, 0}, along, across);
  std::vector<Place> alongBorder;  // or just towards it
  for (int i = 0; i < kDirections; ++i) {
    const double rise = side_ * rises[i], before = side_ * rises[(i + kDirections - 1) % kDirections],
                 after = side_ * rises[(i + 1) % kDirections];
    if (!(rise <= kLow * both) || before < rise || after <= rise) continue;
    const Place way = VekHeightPatches::Turn(along, across, i * Vek2PI / kDirections);
    (std::isnan(before + after) || !IsInside(heights_.GoOn(x, way, reach_)) ? alongBorder : ways_).push_back(way);
  }
  ways_.insert(ways_.end(), alongBorder.begin(), alongBorder.end());
  return true;
}

// Whether the floor lies so far beyond the plane that both shores are lines of their own.
bool VekValley::DipsUnder(const Place& x, const Place& way) const {
  // Beside a ball or a pipe, what was approximated sways by less than the latter.
  const double least = heights_.GetCutter().GetKind() == VekCuttingSurface::Flat ? 0.1 : 0.5;  // hairs
  if (GetHeight(x) >= -least * heights_.GetHair()) return false;
  constexpr double kAround = 2;  // less than where shores are told, or a contact would end that stands for them
  Place along, across;
  if (!heights_.GetSteps(x, way, along, across)) return false;
  const VekHeightPatches::Strip strip = heights_.MeasureStrip(x, {&across, 1}, kAround);
  return strip.width > heights_.GetNarrow() && (!isHidden_ || strip.height > resolution_);
}

// Where a floor leaves the smooth part at an angle, it is lowest along the side. False where it only touches that.
// `ahead`: the place on the side straight ahead of x.
bool VekValley::MeetSide(const Place& x, const Place& way, Place ahead, Place& end) const {
  constexpr double kAside = 0.1, kLeast = 0.05;  // of the way; sine of the angle
  size_t k = 0;
  double away = HUGE_VAL;
  for (const size_t d : {0, 1})
    if (const double left = std::min(ahead[d] - low_[d], high_[d] - ahead[d]); left < away) away = left, k = d;
  ahead[k] = ahead[k] - low_[k] < high_[k] - ahead[k] ? low_[k] : high_[k];
  Place along, across;  // at the side itself they may be those behind it
  if (!heights_.GetSteps(x, {k == 1 ? 1. : 0., k == 0 ? 1. : 0.}, along, across)) return false;
  const double sine = std::abs(way[k] / across[k]);
  if (sine < kLeast) return false;
  if (heights_.GetLength(x, ahead) <= resolution_) {
    end = ahead;
    return true;
  }
  const Place foot =
      MoveAcross(ahead, along, std::max(kAside * heights_.GetLength(x, ahead), heights_.GetNarrow()) / sine);
  // On the way the floor may turn along the side.
  const double mean = std::abs((foot[k] - x[k]) / across[k]) / heights_.GetLength(x, foot);
  if (2 * mean - sine < kLeast || GetHeight(foot) > GetHeight(x) + heights_.GetHair()) return false;
  end = foot;
  return true;
}

// Whether a floor that has come to a side of the smooth part only touches that, and leads back from there.
bool VekValley::TurnsBack(const Place& x, const Place& way) const {
  Place along, across;
  if (!heights_.GetSteps(x, way, along, across)) return false;
  const Place next = KeepInside(heights_.GoOn(x, along, reach_), across);
  if (!IsInside(next)) return false;
  const Place floor = MoveAcross(next, across, 0.25 * reach_);
  return IsInside(floor) && GetHeight(floor) < GetHeight(next) - 4 * heights_.GetNoise();
}

VekValley::End VekValley::GoOn(Place x, Place way, const Place& end, std::vector<Place>& places) const {
  constexpr int kMostSteps = 10000;
  constexpr double kSlant = 0.08, kShort = 1, kLeast = 0.02;  // of the step; in resolutions; of the first step
  constexpr double kInside = 1e-6;  // in pieces: on a crease itself, steps are those behind it
  for (const size_t k : {0, 1})
    if (way[k] < 0 && x[k] == high_[k] && !heights_.IsOnBorder(x)) x[k] -= kInside;
  double length = 0, step = reach_;
  const double shortest = std::max(kShort * resolution_, kLeast * step);
  for (int n = 0; n < kMostSteps; ++n) {
    VekMathInterruption::Check();
    Place along, across, next;
    if (!heights_.GetSteps(x, way, along, across)) return Border;
    constexpr double kInPatch = 0.4;  // in each one it may rise and fall
    step = std::min(step, std::max(kInPatch / std::max(std::abs(along[0]), std::abs(along[1])), reach_));
    const auto move = [&](double s) { return KeepInside(heights_.GoOn(x, along, s), across); };
    const auto go = [&](double s) {  // along the floor
      const Place there = move(s);
      return IsInside(there) ? MoveAcross(there, across, 0.25 * s) : there;
    };
    next = go(step);
    bool leaves = !IsInside(next);
    if (leaves || !IsInside(heights_.GoOn(next, along, resolution_))) {
      const double last = VekBisect<40>(0, step, [&](double s) { return IsInside(move(s)); }).inside;
      if (MeetSide(x, along, move(last), next)) {
        leaves = true;
      } else if (leaves) {
        next = go(last);  // there it sees one side of the floor only, or that this has passed a seam before
        if (!IsInside(next)) next = go(VekBisect<20>(0, last, [&](double s) { return IsInside(go(s)); }).inside);
        if (const Place ahead = move(last); GetHeight(ahead) < GetHeight(next)) next = ahead;
      }
    }
    const double way2 = heights_.GetLength(x, next);
    const Place straight = move(way2);
    const double aside = IsInside(straight) ? heights_.GetLength(straight, next) : 0;
    if (aside > kSlant * way2) {
      if (step <= shortest) return Lost;
      step *= 0.5;
      continue;
    }
    const auto holds = [&](const Place& place) {
      return std::abs(GetHeight(place)) <= near_ && !isOnGround_(place) && !DipsUnder(place, along);
    };
    // The floor may turn on the way, also to both hands, or lead through the plane.
    const double most = std::min(std::max(GetHeight(x), GetHeight(next)) + heights_.GetHair(), near_);
    const auto isFloor = [&](double s) {
      const Place between = heights_.GetBetween(x, next, s);
      return GetHeight(between) <= most && !DipsUnder(between, along);
    };
    const bool goesOn = holds(next);
    if (step > reach_ && !(goesOn && VekHoldsBetween(isFloor))) {
      step = std::max(0.5 * step, reach_);
      continue;
    }
    if (!goesOn) {
      const double last = VekBisect<16>(0, way2, [&](double s) { return holds(go(s)); }).inside;
      const Place beyond = go(std::min(last + resolution_, way2));
      places.push_back(go(last));
      return GetHeight(beyond) > near_ ? Parted : isOnGround_(beyond) ? Border : Fork;
    }
    places.push_back(next), length += way2;
    way = heights_.GetWay(x, next, next);
    const bool runsAlong = IsInside(heights_.GoOn(next, along, resolution_));
    if (leaves && !runsAlong && !TurnsBack(next, way)) return Border;
    const Place half = heights_.GetBetween(next, end, 0.5);  // far off where a seam lies between
    if (n > 3 && length > 3 * step && heights_.GetLength(next, end) < 1.01 * step &&
        heights_.GetLength(half, end) < step) {
      places.push_back(end);
      return Closed;
    }
    x = next;
    if (aside < 0.2 * kSlant * way2) step *= 1.5;
  }
  return Parted;
}

// The place of the floor between two others.
Place VekValley::FindBetween(const Place& from, const Place& to, double share) const {
  constexpr double kSag = 0.25;
  const Place x = heights_.GetBetween(from, to, share);
  Place along, across;
  if (!heights_.GetSteps(x, heights_.GetWay(from, to, x), along, across)) return x;
  return MoveAcross(x, across, kSag * std::min(share, 1 - share) * heights_.GetLength(from, to));
}

// Removes the end of a floor that is lower or higher than given.
void VekValley::Shorten(std::vector<Place>& places, double low, double high) const {
  const auto holds = [&](const Place& place) { return low <= GetHeight(place) && GetHeight(place) <= high; };
  while (places.size() > 2 && !holds(places[places.size() - 2])) places.pop_back();
  if (holds(places.back())) return;
  const Place inside = places[places.size() - 2], outside = places.back();
  const auto find = [&](double share) { return FindBetween(inside, outside, share); };
  places.back() = find(VekBisect<20>(0, 1, [&](double share) { return holds(find(share)); }).inside);
}

// The lowest place of a floor, from one that is known roughly, with all that leads down to it.
VekValley::Contact VekValley::GetPit(const std::vector<Place>& places, const std::vector<double>& rises,
                                     size_t lowest) const {
  const size_t end = places.size() - 1, start = lowest;
  while (lowest > 0 && rises[lowest - 1] < rises[lowest]) --lowest;
  while (lowest < end && rises[lowest + 1] < rises[lowest]) ++lowest;
  const auto findTop = [&](size_t last, size_t step) {
    size_t top = lowest;
    for (size_t i = lowest; i != last && rises[i] >= rises[top] - heights_.GetHair(); i += step)
      if (rises[i + step] >= rises[top]) top = i + step;
    return static_cast<long>(top);
  };
  const Place &before = places[lowest > 0 ? lowest - 1 : 0], &after = places[std::min(lowest + 1, end)];
  const auto getDepth = [&](double share) { return -GetHeight(FindBetween(before, after, share)); };
  return {false,
          false,
          {lowest == start ? places[start] : FindBetween(before, after, VekFindPeak(getDepth, 0, 1, 24))},
          {places.begin() + findTop(0, size_t(-1)), places.begin() + findTop(end, 1) + 1}};
}

// A floor that runs along a crease lies on that, not beside it by rounding.
void VekValley::KeepToCrease(std::vector<Place>& places) const {
  for (const size_t k : {0, 1})
    for (const double side : {low_[k], high_[k]}) {
      std::vector<Place> moved = places;
      for (Place& x : moved) x[k] = side;
      if (std::ranges::binary_search(creases_[k], side) &&
          std::ranges::equal(places, moved, [&](const Place& x, const Place& there) {
            return heights_.GetLength(x, there) <= heights_.GetHair();
          }))
        places = std::move(moved);
    }
}

// Where the surface slows down towards a border, as at repeated control points, steps end just before.
void VekValley::ReachBorder(std::vector<Place>& places) const {
  constexpr double kNear = 5;  // in resolutions
  if (places.size() < 2) return;
  const Place &before = places[places.size() - 2], last = places.back();
  Place along, across, end;
  if (heights_.GetSteps(before, heights_.GetWay(before, last, before), along, across) &&
      MeetSide(before, along, last, end) && heights_.GetLength(last, end) <= kNear * resolution_)
    places.back() = end;
}

// Whether a floor leaves the surface that cuts more slowly than from a single place. On a border that only tells how
// the border leaves it.
bool VekValley::IsSlow(const Place& lowest, const std::vector<Place>& places) const {
  const Place& end = places.back();
  for (const size_t k : {0, 1}) {
    Place side = end;
    side[k] = std::round(end[k]);
    if (heights_.IsOnBorder(side) && heights_.GetLength(side, end) <= resolution_) return false;
  }
  constexpr double kShare = 0.125, kSlow = 0.004;  // of the way; of the rise, which is 0.016 there if it bends evenly
  const double near = (1 - kShare) * heights_.GetLength(lowest, end);
  const auto isBefore = [&](const Place& x) { return heights_.GetLength(x, end) >= near; };
  const auto last = std::find_if(places.rbegin(), places.rend(), isBefore);
  if (last == places.rbegin() || last == places.rend()) return false;
  const double share = VekBisect<10>(0, 1, [&](double s) { return isBefore(FindBetween(*last, last[-1], s)); }).inside;
  const double own = GetHeight(lowest);
  return GetHeight(FindBetween(*last, last[-1], share)) - own < kSlow * (GetHeight(end) - own);
}

VekValley::Contact VekValley::Follow(const Place& x) const {
  Contact valley;
  valley.places = valley.floor = {x};
  const std::vector<Place>& ways = ways_;
  if (ways.empty()) return valley;
  std::vector<Place> sides[2];
  End ends[2] = {Border, Border};
  ends[0] = GoOn(x, ways[0], x, sides[0]);
  valley.isClosed = ends[0] == Closed;
  if (!valley.isClosed) {  // the way back is the one that leads away from the first one most
    const Place* back = nullptr;
    double least = 0;
    for (const Place& way : ways) {
      const double apart =
          heights_.GetLength(x, {x[0] + 1e-3 * (way[0] + ways[0][0]), x[1] + 1e-3 * (way[1] + ways[0][1])});
      if (&way != &ways[0] && (!back || apart < least)) back = &way, least = apart;
    }
    const Place opposite{-ways[0][0], -ways[0][1]};  // a border may hide the way
    // From a border that it meets, only the border itself leads on. Where a circle touches a border it may end or go
    // on: not beyond the other end.
    const auto go = [&](double s) { return heights_.GoOn(x, opposite, s); };
    const double inside = VekBisect<40>(0, reach_, [&](double s) { return IsInside(go(s)); }).inside;
    if (Place end; !IsInside(go(reach_)) && MeetSide(x, opposite, go(inside), end)) {
      if (heights_.GetLength(x, end) > heights_.GetLeast()) sides[1] = {end};
    } else {
      ends[1] = GoOn(x, back ? *back : opposite, sides[0].empty() ? x : sides[0].back(), sides[1]);
    }
    valley.isClosed = ends[1] == Closed;
  }
  for (std::vector<Place>& side : sides) ReachBorder(side);
  std::vector<Place> places(sides[1].rbegin(), sides[1].rend());
  places.push_back(x);
  places.insert(places.end(), sides[0].begin(), sides[0].end());
  std::vector<double> ranks(places.size()), rises(places.size());
  for (size_t i = 0; i < places.size(); ++i) {
    if (i > 0) ranks[i] = ranks[i - 1] + heights_.GetLength(places[i - 1], places[i]);
    rises[i] = GetHeight(places[i]);
  }
  // A line keeps as near to the plane, or leads on until it ends otherwise.
  const auto [least, highest] = std::ranges::minmax(rises);
  const double most = highest - least, all = ranks.back();
  constexpr double kLow = 0.1, kMostOfIt = 0.6;  // of the rise; of the length
  constexpr double kSame = 0.01;                 // in resolutions
  std::vector<double> sorted = rises;
  std::nth_element(sorted.begin(), sorted.begin() + static_cast<long>(sorted.size() / 2), sorted.end());
  const double usual = sorted[sorted.size() / 2];
  const auto leaves = [](End end) { return end == Parted || end == Lost; };
  const bool isFlat = heights_.GetCutter().GetKind() == VekCuttingSurface::Flat;
  const bool parts = !valley.isClosed && (leaves(ends[0]) || leaves(ends[1]));
  double low = 0, even = 0;  // the length of what keeps to one height; the ends may rise or dip from it
  for (size_t i = 1; i < places.size() && parts; ++i) {
    constexpr int kParts = 8;  // of a step, which may be long
    const double length = (ranks[i] - ranks[i - 1]) / kParts;
    for (double k = 0.5; k < kParts; ++k) {
      const double rise = GetHeight(heights_.GetBetween(places[i - 1], places[i], k / kParts));
      if (rise <= least + kLow * most) low += length;
      if (std::abs(rise - usual) <= kLow * most) even += length;
    }
  }
  if (all < kShortest * resolution_) return GetPit(places, rises, sides[1].size());
  if (parts && most > kSame * resolution_ && std::max(low, even) < kMostOfIt * all) {
    Contact pit = GetPit(places, rises, sides[1].size());
    bool isLine = pit.floor.size() < places.size();
    for (const End end : ends) {
      isLine = isLine || (!isFlat && leaves(end) && IsSlow(pit.places[0], places));
      std::reverse(places.begin(), places.end());
    }
    if (!isLine) return pit;
  }
  KeepToCrease(places);
  valley.floor = places;
  // It ends where it begins to rise, not where it has left the plane. Where it becomes two lines, it begins to dip.
  for (const End end : ends) {
    if (end == Fork) Shorten(places, isHidden_ ? -heights_.GetTyped() : -heights_.GetDip(), HUGE_VAL);
    if (end == Parted && !valley.isClosed && isFlat)
      Shorten(places, -HUGE_VAL, std::max(usual + heights_.GetLeast(), 0.));
    std::reverse(places.begin(), places.end());
  }
  valley.isLine = true, valley.places = std::move(places);
  valley.isWhole = valley.isClosed || (ends[0] == Border && ends[1] == Border);
  return valley;
}
