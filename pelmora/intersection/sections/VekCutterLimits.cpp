#include "VekCutterLimits.h"

#include <cmath>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekFindSignChange.h"
#include "VekMathConstants.h"
#include "VekSurSurPair.h"

VekCutterLimits::VekCutterLimits(const VekSurSurPair& pair, int cutter, const VekHeightPatches& heights)
    : pair_(pair), heights_(heights), map_(*pair.surface[cutter], pair.FindShape(cutter)) {
  for (const int d : {0, 1}) {
    const size_t k = static_cast<size_t>(d);
    window_.low[k] = pair.domain.GetMin(2 * cutter + d), window_.high[k] = pair.domain.GetMax(2 * cutter + d);
    speed_[k] = pair.speed[2 * cutter + d];
    isSeam_[k] = std::abs(map_.GetPeriod(k) - (window_.high[k] - window_.low[k])) * speed_[k] <= pair.resolution;
  }
  for (const VekCrease& crease : pair.creases)
    if (crease.k / 2 == cutter) leaps_.push_back({crease.k % 2, crease.value});
}

// --- On the cutter

VekCutterLimits::Place VekCutterLimits::Unroll(Place params, const Place& near) const {
  for (const size_t k : {0, 1})
    if (const double period = map_.GetPeriod(k); period > 0)
      params[k] += period * std::round((near[k] - params[k]) / period);
  return params;
}

std::vector<VekCutterLimits::Place> VekCutterLimits::GetParams(const std::vector<Place>& part,
                                                               const Place& near) const {
  std::vector<Place> params;
  std::vector<size_t> poles;
  const Place* last = &near;
  params.reserve(part.size());
  for (const Place& place : part) {
    const VekMathPoint at = heights_.EvalPoint(place);
    params.push_back(GetParams(at, *last));
    if (IsInPole(at))
      poles.push_back(params.size() - 1);
    else
      last = &params.back();
  }
  const size_t turn = map_.GetAround();
  for (const size_t i : poles)
    if (params.size() > 1) params[i][turn] = params[i > 0 ? i - 1 : 1][turn];
  return params;
}

std::vector<VekCutterLimits::Place> VekCutterLimits::GetParams(const std::vector<Place>& part) const {
  const Place centre = VekLerp(window_.low, window_.high, 0.5);
  std::vector<Place> params = GetParams(part, centre);
  Place low = params[0], high = params[0];
  for (const Place& place : params)
    for (const size_t k : {0, 1}) low[k] = std::min(low[k], place[k]), high[k] = std::max(high[k], place[k]);
  const Place middle = VekLerp(low, high, 0.5), moved = Unroll(middle, centre);
  for (Place& place : params)
    for (const size_t k : {0, 1}) place[k] += moved[k] - middle[k];
  return params;
}

bool VekCutterLimits::GoesOn(const std::vector<Place>& part, const std::vector<Place>& next) const {
  constexpr double kLeap = 0.25;  // of a turn
  const Place end = GetParams(part).back(), start = GetParams(next).front();
  if (std::ranges::any_of(leaps_, [&](const VekCrease& leap) { return GetSide(leap, start) == 0; })) return false;
  return std::ranges::none_of(std::array<size_t, 2>{0, 1}, [&](size_t k) {
    return map_.GetPeriod(k) > 0 && std::abs(end[k] - start[k]) > kLeap * map_.GetPeriod(k);
  });
}

// On which side of a line a place lies; 0: on it.
int VekCutterLimits::GetSide(const VekCrease& leap, const Place& on) const {
  const size_t k = static_cast<size_t>(leap.k);
  const double way = (on[k] - leap.value) * speed_[k];
  return std::abs(way) <= heights_.GetHair() ? 0 : way < 0 ? -1 : 1;
}

VekCutterLimits::Parts VekCutterLimits::CutAtLeaps(const std::vector<Place>& part, Course course) const {
  if (leaps_.empty() || part.size() < 2) return {part};
  const std::vector<Place> on = GetParams(part);
  std::vector<std::pair<double, Place>> cuts;  // behind so many places
  for (const VekCrease& leap : leaps_) {
    const size_t k = static_cast<size_t>(leap.k);
    size_t last = part.size();  // not on the line
    for (size_t i = 0; i < part.size(); ++i) {
      if (GetSide(leap, on[i]) == 0) continue;
      if (last < i && GetSide(leap, on[i]) != GetSide(leap, on[last])) {
        if (last + 1 < i) {
          cuts.emplace_back(last + 1, part[last + 1]);
        } else {
          const Stop a = MakeStop(part[last], on[last]), b = MakeStop(part[i], on[last]);
          const auto find = [&](double share) { return FindOnLine(a, b, share, course); };
          const double share = VekFindSignChange({0, on[last][k] - leap.value}, {1, on[i][k] - leap.value},
                                                 [&](double at, double& beyond) {
                                                   beyond = MakeStop(find(at), on[last]).on[k] - leap.value;
                                                   return true;
                                                 });
          cuts.emplace_back(static_cast<double>(last) + share, find(share));
        }
      }
      last = i;
    }
  }
  std::ranges::sort(cuts, {}, [](const auto& cut) { return cut.first; });
  Parts parts = {{part[0]}};
  size_t next = 1;
  for (const auto& [at, place] : cuts) {
    for (; static_cast<double>(next) < at; ++next) parts.back().push_back(part[next]);
    if (parts.back().back() == place) continue;
    parts.back().push_back(place), parts.push_back({place});
    if (static_cast<double>(next) == at) ++next;
  }
  parts.back().insert(parts.back().end(), part.begin() + static_cast<long>(next), part.end());
  return parts;
}

VekCutterLimits::Stop VekCutterLimits::MakeStop(const Place& at, const Place& near) const {
  constexpr double kBesidePole = 0.5;  // in resolutions
  const VekMathPoint point = heights_.EvalPoint(at);
  Stop stop{at, GetParams(point, near), point, map_.GetWayToPole(point) <= kBesidePole * pair_.resolution};
  if (stop.isBesidePole) stop.on[map_.GetAround()] = near[map_.GetAround()];
  return stop;
}

VekCutterLimits::Window VekCutterLimits::GetWindow(const Place& on) const {
  const Place middle = VekLerp(window_.low, window_.high, 0.5), moved = Unroll(middle, on);
  Window window = window_;
  for (const size_t k : {0, 1}) window.low[k] += moved[k] - middle[k], window.high[k] += moved[k] - middle[k];
  return window;
}

double VekCutterLimits::GetExcess(const Window& window, const Stop& stop, size_t k) const {
  const double length = std::max(window.low[k] - stop.on[k], stop.on[k] - window.high[k]) * speed_[k];
  if (k != map_.GetAround() || !map_.HasPoles()) return length;
  // Beside a pole a turn is short: a line that was meant to leave that along a seam may begin on its other side.
  const double widest = speed_[k] * map_.GetPeriod(k), turn = Vek2PI * map_.GetWayToPole(stop.point);
  return turn < widest ? length * (turn / widest) : length;
}

bool VekCutterLimits::IsInside(const Window& window, const Stop& stop, Course course) const {
  return std::ranges::all_of(std::array<size_t, 2>{0, 1}, [&](size_t k) {
    return GetExcess(window, stop, k) <= (isSeam_[k] && course != Contact ? GetSeamBlur(k) : pair_.resolution);
  });
}

double VekCutterLimits::GetBlur(Course course) const {
  return course == Contact ? 0.5 * pair_.resolution : heights_.GetHair();
}

// --- Places on a line

bool VekCutterLimits::FindCrossing(const Stop& a, const Stop& b, double share, Place& x) const {
  return heights_.FindOnLine(a.at, b.at, share, 2 * a.point.DistanceTo(b.point), x,
                             heights_.GetLevelBetween(a.at, b.at, share));
}

VekCutterLimits::Place VekCutterLimits::FindOnLine(const Stop& a, const Stop& b, double share, Course course) const {
  if (course != Crossing) return heights_.GetBetween(a.at, b.at, share);
  Place x;
  FindCrossing(a, b, share, x);
  for (const size_t k : {0, 1})  // it keeps to its patch, where another one may begin at a crease
    x[k] = std::clamp(x[k], std::floor(std::min(a.at[k], b.at[k])), std::ceil(std::max(a.at[k], b.at[k])));
  return x;
}

// Where a chord passes a seam, it may lead through a turn of the limits in which neither of its ends lies: between both
// seams of a ring, or between a seam and the end of a pipe. Returns the middle of that part as a share of the chord,
// nothing where it is too short to be told.
std::optional<double> VekCutterLimits::FindBesideSeam(const Stop& a, const Stop& b) const {
  const Window ends[] = {GetWindow(a.on), GetWindow(b.on)};
  const double hair = heights_.GetHair();
  if (std::ranges::none_of(std::array<size_t, 2>{0, 1}, [&](size_t k) {
        return isSeam_[k] && (ends[0].low[k] != ends[1].low[k] || GetExcess(ends[0], a, k) >= -hair ||
                              GetExcess(ends[1], b, k) >= -hair);
      }))
    return std::nullopt;
  const auto isIn = [&](const Window& window, const Stop& stop) { return GetExcess(window, stop) < -hair; };
  for (size_t turns = 0; turns < 4; ++turns) {
    Window window;
    double from = 0, to = 1;
    for (const size_t k : {0, 1}) {
      const Window& end = ends[turns >> k & 1];
      const double way = b.on[k] - a.on[k];
      window.low[k] = end.low[k], window.high[k] = end.high[k];
      if (way == 0) continue;
      const auto [first, last] = std::minmax({(end.low[k] - a.on[k]) / way, (end.high[k] - a.on[k]) / way});
      from = std::max(from, first), to = std::min(to, last);
    }
    if ((to - from) * a.point.DistanceTo(b.point) <= pair_.resolution) continue;
    Stop middle = a;
    middle.on = VekLerp(a.on, b.on, 0.5 * (from + to));
    if (isIn(window, middle) && !isIn(window, a) && !isIn(window, b)) return 0.5 * (from + to);
  }
  return std::nullopt;
}

// Adds places until the line passes a border of the limits at most once between two of them, and turns by a small angle
// around the axis. `sag`: how far it may lie beside the chord.
void VekCutterLimits::Divide(Stop a, Stop b, const Place& sag, Course course, Stops& stops) const {
  constexpr double kLeast = 0.1, kTurn = 0.1;  // in resolutions; of a whole one
  b.on = Unroll(b.on, a.on);
  const size_t turn = map_.GetAround();
  if (a.isBesidePole) a.on[turn] = b.on[turn];
  if (b.isBesidePole) b.on[turn] = a.on[turn];
  const Window window = GetWindow(VekLerp(a.on, b.on, 0.5));
  bool isIn = true, isOut = false, isKnown = true;
  double from = 0, to = 1;  // where the chord is inside, as shares of it
  double in = 0, out = 0;   // how far it leads across the limits that it passes there
  for (const size_t k : {0, 1}) {
    const auto [least, most] = std::minmax(a.on[k], b.on[k]);
    const double beside = sag[k] / speed_[k], way = b.on[k] - a.on[k], period = map_.GetPeriod(k),
                 next = period > 0 ? period : INFINITY;
    const bool isClear = least >= window.low[k] + beside && most <= window.high[k] - beside;
    isIn = isIn && isClear, isKnown = isKnown && (isClear || sag[k] <= kLeast * pair_.resolution);
    const double away = beside + pair_.resolution / speed_[k];  // within that it still touches
    isOut = isOut || (least > window.high[k] + away && most < window.low[k] + next - away) ||
            (most < window.low[k] - away && least > window.high[k] - next + away);
    if (way == 0) continue;
    const auto [first, last] = std::minmax({(window.low[k] - a.on[k]) / way, (window.high[k] - a.on[k]) / way});
    if (first > from) from = first, in = std::abs(way) * speed_[k];
    if (last < to) to = last, out = std::abs(way) * speed_[k];
  }
  const bool mayTurn = map_.GetPeriod(turn) > 0 && std::abs(b.on[turn] - a.on[turn]) > kTurn * map_.GetPeriod(turn);
  if ((isIn || isOut) && !mayTurn) return stops.push_back(b);
  const double length = a.point.DistanceTo(b.point);
  const bool turns = mayTurn && length > kLeast * pair_.resolution;
  if ((isIn || isOut) && !turns) return stops.push_back(b);
  double share = 0.5;
  if (isKnown && !turns) {  // the chord is as good, and may lead through a corner
    const std::optional<double> between = FindBesideSeam(a, b);
    if (!between && (IsInside(GetWindow(a.on), a, course) || IsInside(GetWindow(b.on), b, course)))
      return stops.push_back(b);
    // Where it leads past a corner, it is as far from both limits there.
    share = between.value_or(std::clamp(in + out > 0 ? (in * from + out * to) / (in + out) : 0.5, 0., 1.));
    if (!between && (to - from) * length <= pair_.resolution) {
      Stop corner = MakeStop(heights_.GetBetween(a.at, b.at, share), a.on);
      corner.isTouch = true;
      if (IsInside(GetWindow(corner.on), corner, course)) stops.push_back(corner);
      return stops.push_back(b);
    }
  }
  Place middle = heights_.GetBetween(a.at, b.at, share);
  if (course == Crossing && !FindCrossing(a, b, share, middle)) return stops.push_back(b);
  if (turns && (middle == a.at || middle == b.at)) return stops.push_back(b);  // it leaps: no place lies between them
  const Stop m = MakeStop(middle, a.on);
  Place next;  // a quarter where it bends evenly
  for (const size_t k : {0, 1})
    next[k] = 0.5 * std::min(std::abs(m.on[k] - std::lerp(a.on[k], b.on[k], share)) * speed_[k], sag[k]);
  Divide(a, m, next, course, stops), Divide(m, b, next, course, stops);
}

static constexpr double kSag = 0.1, kLeastSag = 30;  // of a chord; in resolutions
// Between two places a line may lead half around a pipe: at these shares of the way it shows how far it bends.
static constexpr double kShares[] = {0.4, 0.2, 0.7};  // the first one tells of a line that sways, too

// Mostly a plane reaches far beyond the lines on it.
bool VekCutterLimits::AreFarInside(const std::vector<Place>& places, Course course) const {
  if (map_.GetPeriod(0) > 0 || map_.GetPeriod(1) > 0) return false;
  constexpr size_t kMany = 16;  // no single step makes much of so many
  std::vector<Place> more = places;
  for (size_t i = 1; i < places.size() && places.size() < kMany; ++i) {
    const Stop last = MakeStop(places[i - 1], {}), next = MakeStop(places[i], last.on);
    for (const double share : kShares) more.push_back(FindOnLine(last, next, share, course));
  }
  Place low{HUGE_VAL, HUGE_VAL}, high{-HUGE_VAL, -HUGE_VAL};
  for (const Place& on : GetParams(more, {}))
    for (const size_t k : {0, 1}) low[k] = std::min(low[k], on[k]), high[k] = std::max(high[k], on[k]);
  const double chord = std::hypot((high[0] - low[0]) * speed_[0], (high[1] - low[1]) * speed_[1]),
               sag = kLeastSag * pair_.resolution + kSag * chord;
  return std::ranges::all_of(std::array<size_t, 2>{0, 1}, [&](size_t k) {
    return low[k] - sag / speed_[k] >= window_.low[k] && high[k] + sag / speed_[k] <= window_.high[k];
  });
}

VekCutterLimits::Stops VekCutterLimits::Divide(const std::vector<Place>& places, Course course) const {
  Stops stops = {MakeStop(places[0], VekLerp(window_.low, window_.high, 0.5))};
  for (size_t i = 1; i < places.size(); ++i) {
    const Stop last = stops.back(), next = MakeStop(places[i], last.on);
    const double chord = std::hypot((next.on[0] - last.on[0]) * speed_[0], (next.on[1] - last.on[1]) * speed_[1]),
                 least = kLeastSag * pair_.resolution + kSag * chord;
    Place sag{least, least};
    constexpr double kFar = 2, kSlight = 0.02;  // chords: so far no line bends between two places; so little tells all
    const Window window = GetWindow(VekLerp(last.on, next.on, 0.5));
    const bool isFar = std::max(GetExcess(window, last), GetExcess(window, next)) < -kFar * chord;
    for (const double share : kShares) {
      if (isFar) break;
      const Stop between = MakeStop(FindOnLine(last, next, share, course), last.on);
      double bend = 0;
      for (const size_t k : {0, 1}) {
        const double away = std::abs(between.on[k] - std::lerp(last.on[k], next.on[k], share)) * speed_[k];
        if (!between.isBesidePole) sag[k] = std::max(sag[k], away), bend = std::max(bend, away);
      }
      if (!between.isBesidePole && bend <= kSlight * chord) break;
    }
    Divide(last, next, sag, course, stops);
  }
  return stops;
}

// --- Parts

// Leads a part into a pole. Where the line misses that by less than can be told, it ends just before: its other part
// does so, too.
void VekCutterLimits::GoToPole(const Stop& pole, Course course, Stops& part) const {
  constexpr int kSteps = 5;
  const double most = GetMiss(heights_.GetLeast());
  const Stop& last = part.back();
  Stop end = pole;
  for (int i = 0; i < kSteps; ++i) {
    Place along, across;
    const Place way = heights_.GetWay(last.at, pole.at, end.at);
    const VekMathPoint at = heights_.EvalPoint(end.at);
    const double away = map_.GetWayToPole(at);  // just behind a corner the line leads elsewhere, perhaps along the axis
    if (away <= most || !heights_.GetSteps(end.at, way, along, across)) break;
    const VekMathVector step = heights_.EvalPoint(heights_.GoOn(end.at, along, away)) - at;
    end.at = heights_.GoOn(end.at, along, map_.GetStepToAxis(at, step * (1 / step.Norm())));
    if (course == Crossing) heights_.MoveToPlane(end.at, heights_.GetWay(last.at, pole.at, end.at), pair_.resolution);
  }
  if (map_.GetWayToPole(heights_.EvalPoint(end.at)) > most)
    end.at = FindOnLine(
        last, pole,
        VekBisect<40>(0, 1,
                      [&](double s) { return !MakeStop(FindOnLine(last, pole, s, course), last.on).isBesidePole; })
            .inside,
        course);
  end = MakeStop(end.at, last.on);
  part.push_back(end);
}

std::vector<VekCutterLimits::Stops> VekCutterLimits::CutAtPoles(const Stops& stops, Course course) const {
  std::vector<Stops> parts;
  Stops part;
  const Stop* before = nullptr;  // the pole from which a part comes
  const auto finish = [&](const Stop* behind) {
    if (!part.empty()) {
      for (size_t i = 1; i < part.size(); ++i) part[i].on = Unroll(part[i].on, part[i - 1].on);
      if (behind) GoToPole(*behind, course, part);
      std::reverse(part.begin(), part.end());
      if (before) GoToPole(*before, course, part);
      parts.emplace_back(part.rbegin(), part.rend());
    }
    part.clear(), before = behind;
  };
  for (const Stop& stop : stops)
    if (stop.isBesidePole)
      finish(&stop);
    else
      part.push_back(stop);
  finish(nullptr);
  if (parts.empty()) parts = {{stops[0]}};  // all of it lies in one
  return parts;
}

// Whether a line leaves the other limits so little behind a seam that no part of its own lies between the two. Of two
// seams, the one that it runs along doesn't cut it there.
bool VekCutterLimits::EndsBesideSeam(const Window& window, const Stop& inside, const Stop& outside, size_t k) const {
  constexpr double kMost = 2;  // hairs: of what reaches farther, the middle is a stop behind the seam
  const double own[] = {GetExcess(window, inside, k), GetExcess(window, outside, k)},
               other[] = {GetExcess(window, inside, 1 - k), GetExcess(window, outside, 1 - k)};
  if (!isSeam_[k] || other[1] <= (isSeam_[1 - k] ? heights_.GetHair() : pair_.resolution)) return false;
  if (isSeam_[1 - k] && std::abs(own[1] - own[0]) >= std::abs(other[1] - other[0])) return false;
  const double share = other[0] < 0 ? -other[0] / (other[1] - other[0]) : 0;
  return std::lerp(own[0], own[1], share) <= kMost * heights_.GetHair();
}

// What stops from `first` to `last` leave of a line, which passes the limits before or behind them, if at all. Where it
// only touches a limit or a corner, that is one place; where it runs along a limit, that is a part of it.
std::vector<VekCutterLimits::Place> VekCutterLimits::CutAtLimits(const Stops& stops, size_t first, size_t last,
                                                                 const Window& window, Course course,
                                                                 size_t& end) const {
  const bool isCut[] = {first > 0, last + 1 < stops.size()};
  bool runsAlong[2];  // a limit, from which it never parts: that doesn't cut it
  for (const size_t k : {0, 1})
    runsAlong[k] = (!isSeam_[k] || course == Contact) &&
                   std::all_of(&stops[first] - isCut[0], &stops[last] + 1 + isCut[1],
                               [&](const Stop& s) { return std::abs(GetExcess(window, s, k)) <= pair_.resolution; });
  bool isOpen[2][2];  // at each end, whether the limit doesn't cut there
  for (const size_t k : {0, 1}) {
    isOpen[0][k] = isOpen[1][k] = runsAlong[k];
    if (course == Contact) continue;
    if (isCut[0]) isOpen[0][k] |= EndsBesideSeam(window, stops[first], stops[first - 1], k);
    if (isCut[1]) isOpen[1][k] |= EndsBesideSeam(window, stops[last], stops[last + 1], k);
  }
  const auto getExcessAt = [&](const bool isFree[2], const Stop& stop) {
    return std::max(isFree[0] ? -HUGE_VAL : GetExcess(window, stop, 0),
                    isFree[1] ? -HUGE_VAL : GetExcess(window, stop, 1));
  };
  const auto getExcess = [&](const Stop& stop) { return getExcessAt(runsAlong, stop); };
  const double rounding = 1e-6 * pair_.resolution;
  const auto cut = [&](double most) {  // what is no farther outside
    size_t i = first, j = last;
    while (isCut[0] && i < j && getExcessAt(isOpen[0], stops[i]) > most + rounding) ++i;
    while (isCut[1] && i < j && getExcessAt(isOpen[1], stops[j]) > most + rounding) --j;
    const auto findEnd = [&](const Stop& inside, const Stop& outside, const bool isFree[2]) {
      const auto find = [&](double s) { return FindOnLine(inside, outside, s, course); };
      double end = 1;
      for (const size_t k : {0, 1}) {  // one by one: beside one limit, nothing tells how far the other one is
        const double from = GetExcess(window, inside, k) - most, to = GetExcess(window, outside, k) - most;
        if (isFree[k] || to <= rounding) continue;
        const auto eval = [&](double s, double& beyond) {
          beyond = GetExcess(window, MakeStop(find(s), inside.on), k) - most;
          if (std::abs(beyond) <= rounding) beyond = 0;
          return true;
        };
        double beyond;
        end = std::min(end, from < -heights_.GetHair()  // else it may run along the limit first
                                ? VekFindSignChange({0, from}, {1, to}, eval)
                                : VekBisect<30>(0, 1, [&](double s) { return eval(s, beyond) && beyond <= 0; }).inside);
      }
      return find(end);
    };
    end = j + 1;
    std::vector<Place> part;
    if (isCut[0]) part.push_back(findEnd(stops[i], stops[i - 1], isOpen[0]));
    for (size_t k = i; k <= j; ++k) part.push_back(stops[k].at);
    if (isCut[1]) part.push_back(findEnd(stops[j], stops[j + 1], isOpen[1]));
    return part;
  };
  const Stop& inmost = *std::ranges::min_element(&stops[first], &stops[last] + 1, {}, getExcess);
  const double least = getExcess(inmost), hair = GetBlur(course);
  if (const size_t k = GetExcess(window, inmost, 0) >= GetExcess(window, inmost, 1) ? 0 : 1;
      isSeam_[k] && !runsAlong[k])
    return cut(std::max(least, 0.) + rounding);
  if (least < -hair) return cut(0);
  const std::vector<Place> part = cut(least + hair);
  if (!isCut[0] && !isCut[1]) return part;
  // Within this, a line that bends away from the limit is a quarter as long, or half where it does so more slowly.
  // Where a contact runs is known less exactly.
  const double nearer = course == Contact ? 0.5 : 1. / 16, longest = course == Contact ? 0.85 : 0.75;
  const std::vector<Place> near = cut(least + nearer * hair);
  if (heights_.GetLength(near.front(), near.back()) > longest * heights_.GetLength(part.front(), part.back()))
    return part;
  const Place middle = VekLerp(near.front(), near.back(), 0.5);
  return {std::ranges::min(std::array{near.front(), near.back(), middle}, {},
                           [&](const Place& x) { return getExcess(MakeStop(x, stops[first].on)); })};
}

// What only touches a limit may lie nearest to it between two stops. Adds that place; false where there is none.
bool VekCutterLimits::AddTouch(const Window& window, size_t first, size_t last, Course course, Stops& stops) const {
  const auto getExcess = [&](const Stop& stop) { return GetExcess(window, stop); };
  const auto inmost =
      static_cast<size_t>(std::ranges::min_element(&stops[first], &stops[last] + 1, {}, getExcess) - stops.data());
  if (getExcess(stops[inmost]) < -GetBlur(course)) return false;
  for (size_t i = std::max(inmost, size_t{1}); i <= std::min(inmost + 1, stops.size() - 1); ++i) {
    const Stop &a = stops[i - 1], &b = stops[i];
    const auto find = [&](double s) { return MakeStop(FindOnLine(a, b, s, course), a.on); };
    const Stop found = find(VekFindPeak([&](double s) { return -getExcess(find(s)); }, 0, 1));
    if (getExcess(found) >= getExcess(stops[inmost])) continue;
    stops.insert(stops.begin() + static_cast<long>(i), found);
    return true;
  }
  return false;
}

void VekCutterLimits::Clip(Stops& stops, Course course, Parts& parts) const {
  const auto isBesideSeam = [&, turn = map_.GetAround()](const Stop& stop) {
    return isSeam_[turn] && GetExcess(GetWindow(stop.on), stop, turn) >= -GetSeamBlur(turn);
  };
  size_t next = 0, end = 0;  // the first stops outside the last part, and behind its last one
  for (size_t i = 0; i < stops.size();) {
    // From a seam, the next place tells to which side it leads: not where it first runs along that. From a pole, the
    // first one that has clearly left the seam does.
    size_t clear = std::min(i + 1, stops.size() - 1);
    if (stops[i].isBesidePole)
      while (clear + 1 < stops.size() && isBesideSeam(stops[clear])) ++clear;
    const Stop& ahead = stops[clear];
    const Window own = GetWindow(stops[i].on);
    Window window = GetWindow(VekLerp(stops[i].on, ahead.on, 0.5));
    const auto isSoonBehind = [&](size_t k) {
      const double beyond = GetExcess(window, stops[i], k), rest = -GetExcess(window, ahead, k);
      return window.low[k] == own.low[k] ||
             beyond * stops[i].point.DistanceTo(ahead.point) <= pair_.resolution * (beyond + rest);
    };
    if (!IsInside(window, stops[i], course) || !isSoonBehind(0) || !isSoonBehind(1)) window = own;
    const size_t first = i;
    while (i < stops.size() && IsInside(window, stops[i], course)) ++i;
    if (i == first) {
      ++i;
      continue;
    }
    if (first > 0 || i < stops.size()) i += AddTouch(window, first, i - 1, course, stops);
    const bool isBehindSeam = next > 0 && first == next;
    next = i;
    if (stops[first].isTouch) {
      parts.push_back({stops[first].at});
      continue;
    }
    parts.push_back(CutAtLimits(stops, isBehindSeam ? end : first, i - 1, window, course, end));
    if (std::vector<Place>& part = parts.back(); isBehindSeam && part.size() > 1 && parts.end()[-2].size() > 1)
      part.front() = parts.end()[-2].back();
    // Behind a seam that it passes at next to no angle, a line may end before it has clearly left that.
    const auto isBehind = [&](const Stop& stop) { return GetWindow(stop.on).low != window.low; };
    if (!isBehindSeam && end > first && end < i && isBehind(stops[i - 1]) &&
        !(i < stops.size() && IsInside(GetWindow(stops[i].on), stops[i], course)) &&
        heights_.GetLength(parts.back().back(), stops[i - 1].at) > pair_.resolution)
      next = i = end;
  }
}

VekCutterLimits::Parts VekCutterLimits::Clip(const std::vector<Place>& places, Course course) const {
  Parts parts;
  if (places.empty()) return parts;
  const Stops whole = Divide(places, course);
  for (Stops& stops : CutAtPoles(whole, course)) Clip(stops, course, parts);
  // A pole is inside also where the line reaches it only with angles beyond the limits.
  for (const Stop& stop : whole) {
    const auto isHere = [&](const Place& end) { return heights_.GetLength(end, stop.at) <= pair_.resolution; };
    if (stop.isBesidePole && GetExcess(window_, stop, 1 - map_.GetAround()) <= pair_.resolution &&
        std::ranges::none_of(parts, [&](const auto& part) { return isHere(part.front()) || isHere(part.back()); }))
      parts.push_back({stop.at});
  }
  return parts;
}

VekCutterLimits::Parts VekCutterLimits::DivideAtTouches(const std::vector<Place>& part) const {
  Stops stops = {MakeStop(part[0], VekLerp(window_.low, window_.high, 0.5))};
  for (size_t i = 1; i < part.size(); ++i) stops.push_back(MakeStop(part[i], stops.back().on));
  Parts parts = {{part[0]}};
  for (size_t i = 1; i + 1 < stops.size(); ++i) {
    const Stop &a = stops[i - 1], &b = stops[i], &c = stops[i + 1];
    const double near = b.point.DistanceTo(a.point) + b.point.DistanceTo(c.point);
    Place cut = b.at;
    bool isCut = false;
    for (const size_t k : {0, 1}) {
      const auto getExcess = [&](const Stop& stop) { return GetExcess(window_, stop, k); };
      if (getExcess(b) < std::max(getExcess(a), -near) || getExcess(b) <= getExcess(c)) continue;
      const auto find = [&](double s) {
        return MakeStop(s < 0 ? FindOnLine(b, a, -s, Crossing) : FindOnLine(b, c, s, Crossing), b.on);
      };
      const Stop top = find(VekFindPeak([&](double s) { return getExcess(find(s)); }, -1, 1));
      const auto isEnd = [&](const Stop& end) { return top.point.DistanceTo(end.point) <= heights_.GetNarrow(); };
      if (getExcess(top) >= -heights_.GetTyped() && !isEnd(stops.front()) && !isEnd(stops.back()))
        cut = top.at, isCut = true;
    }
    parts.back().push_back(cut);
    if (isCut) parts.push_back({cut});
  }
  parts.back().push_back(part.back());
  return parts;
}
