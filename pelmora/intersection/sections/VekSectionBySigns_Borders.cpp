// Ground in the plane, and borders and sides of patches that lie in it.

#include <algorithm>
#include <cmath>
#include <map>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekHoldsBetween.h"
#include "VekMathBernsteinKernel.h"
#include "VekSectionBySigns.h"

bool VekSectionBySigns::IsOnGround(const Place& x) const {
  int from[2], to[2];
  for (const size_t d : {0, 1}) {
    const int at = static_cast<int>(std::floor(x[d])), last = static_cast<int>(end_[d]) - 1;
    from[d] = std::clamp(at == x[d] ? at - 1 : at, 0, last), to[d] = std::clamp(at, 0, last);
  }
  for (int i = from[0]; i <= to[0]; ++i)
    for (int j = from[1]; j <= to[1]; ++j)
      if (patches_.IsGround(i, j)) return true;
  return false;
}

// How far ground in the plane is, or a border that lies there; endless beyond the next patches.
double VekSectionBySigns::GetWayToGround(const Place& x, Place* foot, Place* corner) const {
  double way = HUGE_VAL, toCorner = HUGE_VAL;
  const auto add = [&](const Place& place, const Place& end) {
    if (const double length = heights_.GetLength(x, place); length < way) {
      way = length;
      if (foot) *foot = place;
    }
    if (!corner) return;
    if (const double length = heights_.GetLength(x, end); length < toCorner) toCorner = length, *corner = end;
  };
  const int u = heights_.FindPiece(0, x[0]), v = heights_.FindPiece(1, x[1]);
  for (int i = std::max(u - 1, 0); i <= std::min(u + 1, static_cast<int>(end_[0]) - 1); ++i)
    for (int j = std::max(v - 1, 0); j <= std::min(v + 1, static_cast<int>(end_[1]) - 1); ++j)
      if (patches_.IsGround(i, j)) {
        const double low[2] = {static_cast<double>(i), static_cast<double>(j)};
        Place place, end;
        for (const size_t d : {0, 1})
          place[d] = std::clamp(x[d], low[d], low[d] + 1), end[d] = x[d] < low[d] + 0.5 ? low[d] : low[d] + 1;
        add(place, end);
      }
  for (const Stretch& stretch : stretches_) {
    const size_t f = static_cast<size_t>(stretch.fixed);
    if (std::abs(x[f] - stretch.line) > 1 || x[1 - f] < stretch.low - 1 || x[1 - f] > stretch.high + 1) continue;
    const double at = x[1 - f], end = at < 0.5 * (stretch.low + stretch.high) ? stretch.low : stretch.high;
    add(stretch.GetPlace(std::clamp(at, stretch.low, stretch.high)), stretch.GetPlace(end));
  }
  return way;
}

// Where a line ends that comes so near to ground in the plane, or to a level side, that nothing lies between.
bool VekSectionBySigns::FindEnd(const Place& x, Place& end) const {
  Place foot, corner;
  const double way = GetWayToGround(x, &foot, &corner);
  if (way == HUGE_VAL || !IsNothingBetween(x, foot)) return false;
  constexpr double kNear = 4;
  end = heights_.GetLength(x, corner) <= kNear * std::max(way, heights_.GetNarrow()) && IsNothingBetween(x, corner)
            ? corner
            : foot;
  return true;
}

void VekSectionBySigns::FollowGround() {
  const int n[2] = {static_cast<int>(end_[0]), static_cast<int>(end_[1])};
  const auto isIn = [&](int i, int j) { return i >= 0 && j >= 0 && i < n[0] && j < n[1] && patches_.IsGround(i, j); };
  using Corner = std::array<int, 2>;
  std::multimap<Corner, Corner> edges;  // with the ground on their left
  for (const auto& [i, j] : patches_.GetNear()) {
    if (!isIn(i, j)) continue;
    if (!isIn(i, j - 1)) edges.insert({{i, j}, {i + 1, j}});
    if (!isIn(i + 1, j)) edges.insert({{i + 1, j}, {i + 1, j + 1}});
    if (!isIn(i, j + 1)) edges.insert({{i + 1, j + 1}, {i, j + 1}});
    if (!isIn(i - 1, j)) edges.insert({{i, j + 1}, {i, j}});
  }
  while (!edges.empty()) {
    std::vector<Place> places;
    const auto add = [&](const Corner& c) { places.push_back({static_cast<double>(c[0]), static_cast<double>(c[1])}); };
    Corner from = edges.begin()->first, at = edges.begin()->second;
    const Corner start = from;
    edges.erase(edges.begin());
    for (add(from), add(at); at != start; add(at)) {
      // Where two grounds touch at a corner, each border turns to its own one.
      const auto [first, last] = edges.equal_range(at);
      const auto next = std::max_element(first, last, [&](const auto& a, const auto& b) {
        const auto turn = [&](const Corner& to) {
          return (at[0] - from[0]) * (to[1] - at[1]) - (at[1] - from[1]) * (to[0] - at[0]);
        };
        return turn(a.second) < turn(b.second);
      });
      if (next == last) break;
      from = at, at = next->second;
      edges.erase(next);
    }
    if (!AddSlit(places)) lines_.push_back({RegionBorder, true, places});
  }
}

// Ground without width, as between control points that lie in one place, is a line. `places`: around it.
bool VekSectionBySigns::AddSlit(const std::vector<Place>& places) {
  for (const size_t d : {0, 1}) {
    Place ends[2] = {places[0], places[0]};
    for (const size_t k : {0, 1})
      for (const Place& x : places) ends[0][k] = std::min(ends[0][k], x[k]), ends[1][k] = std::max(ends[1][k], x[k]);
    const double sides[2] = {ends[0][d], ends[1][d]};
    const auto isWide = [&](const Place& from, const Place& to) {  // it may end in poles
      Place x = VekLerp(from, to, 0.5), other = x;
      x[d] = sides[0], other[d] = sides[1];
      return heights_.GetLengthOfSide(x, other) > heights_.GetThin();
    };
    if (std::ranges::adjacent_find(places, isWide) != places.end()) continue;
    const auto eval = [&](double at) {
      Place x = VekLerp(ends[0], ends[1], 0.5);
      x[d] = at;
      return Eval(x);
    };
    const double own[2] = {eval(sides[0]), eval(sides[1])};
    double beyond[2] = {};
    constexpr double kStep = 0.4;  // pieces
    for (const int k : {0, 1})
      for (double at = sides[k]; std::abs(beyond[k]) <= resolution_ && at >= 0 && at <= end_[d];
           at += (2 * k - 1) * kStep)
        beyond[k] = eval(at);
    ends[0][d] = ends[1][d] =
        own[0] * own[1] < 0 ? VekBisect<30>(sides[0], sides[1], [&](double at) { return own[0] * eval(at) > 0; }).inside
                            : sides[std::abs(own[1]) < std::abs(own[0])];
    if (std::max(std::abs(beyond[0]), std::abs(beyond[1])) <= resolution_ ||  // around an axis
        heights_.GetLengthOfSide(ends[0], ends[1]) <= resolution_)
      return false;
    const auto isThere = [&](const Line& line) {
      const auto getWay = [&](const Place& from, const Place& to) {
        return heights_.GetLength(line.places.front(), from) + heights_.GetLength(line.places.back(), to);
      };
      return std::min(getWay(ends[0], ends[1]), getWay(ends[1], ends[0])) <= resolution_;
    };
    if (std::ranges::none_of(lines_, isThere))
      lines_.push_back({beyond[0] * beyond[1] < 0 ? Crossing : Border, false, {ends[0], ends[1]}});
    return true;
  }
  return false;
}

// Finds the places in which a border or a crease of the surface touches the plane, between stretches that lie there.
// `cutsLines`: also those to which lines lead, from one side of a crease or from both.
void VekSectionBySigns::FindTouchesOnBorder(int fixed, int line, bool cutsLines) {
  const size_t f = static_cast<size_t>(fixed), a = 1 - f;
  Place x;
  x[f] = line;
  const auto getHeight = [&](double at) {  // beyond its ends the border leads back
    x[a] = at > end_[a] ? 2 * end_[a] - at : std::abs(at);
    return Eval(x);
  };
  const auto add = [&](double at) {
    constexpr double kBeside = 1e-6;  // of a piece: so near to its end, it is that
    x[a] = std::abs(at - std::round(at)) < kBeside ? std::round(at) : at;
    if (IsOnStretch(x) || IsOnGround(x)) return;
    if (OnlyTouches(x)) return lines_.push_back({Touch, false, {x}});
    if (!cutsLines || std::abs(Eval(x)) > heights_.GetHair()) return;
    const Place corner{std::round(x[0]), std::round(x[1])};  // there they end already, if at all
    if (heights_.KeepsWithin(heights_.GetHair(), x, corner)) x = corner;
    saddles_.push_back(x), nodes_.push_back(x);
  };
  constexpr int kSteps = 16;  // in each piece
  for (int i = 0; i < static_cast<int>(end_[a]); ++i) {
    const int beside = line == 0 ? 0 : line - 1, u = fixed == 0 ? beside : i, v = fixed == 0 ? i : beside,
              n = heights_.GetDegree(1 - fixed);
    if (!patches_.IsNear(u, v) || patches_.IsLevel(fixed, line, i)) continue;
    double row[VekBernstein::kMostCoefficients];
    heights_.EvalLine(fixed, line, i, row);
    const auto [least, most] = std::minmax_element(row, row + n + 1);
    if (*least > near_ || *most < -near_) continue;
    const double slack = 2 * noise_ + near_ * heights_.GetWeightGrowth(u, v, 1 - fixed);  // whatever the weights add
    const auto grows = [&](double side) {
      return std::adjacent_find(row, row + n + 1, [&](double a, double b) { return side * (b - a) <= slack; }) ==
             row + n + 1;
    };
    constexpr double kGap = 1. / kSteps;
    const int stride = grows(1) || grows(-1) ? kSteps : 1;  // it may turn where the piece begins, or the border ends
    double last = 0, here = 0, next = 0;
    for (int k = 0; k < kSteps + (i + 1 == end_[a]); k += stride) {
      const double at = i + k * kGap;
      const bool isNext = k > 0 && stride == 1;
      last = isNext ? here : getHeight(at - kGap), here = isNext ? next : getHeight(at), next = getHeight(at + kGap);
      const double side = last + next > 0 ? 1 : -1;
      if (side * last < std::max(side * here, 0.) || side * next <= std::max(side * here, 0.)) continue;
      const double from = std::max(at - kGap, 0.), to = std::min(at + kGap, end_[a]),
                   lowest = VekFindPeak([&](double s) { return -side * getHeight(s); }, from, to, 40),
                   least = side * getHeight(lowest);
      if (least < -heights_.GetDip()) continue;  // it passes twice
      // On a flat floor the middle between both sides is known better than the least height.
      const auto isLow = [&](double s) { return side * getHeight(s) <= least + 0.1 * heights_.GetHair(); };
      const auto findEnd = [&](double end) { return VekBisect<30>(lowest, end, isLow).inside; };
      add(isLow(from) || isLow(to) ? lowest : 0.5 * (findEnd(from) + findEnd(to)));
    }
  }
}

// A border may keep within the resolution without lying on the cutter. A line that comes to its end goes on along it.
void VekSectionBySigns::GoOnAlongBorders() {
  const double most = std::max(heights_.GetHair(), heights_.GetTyped());
  for (Line& border : lines_) {
    if (border.kind != Border) continue;
    for (int end = 0; end < 2; ++end) {
      std::ranges::reverse(border.places);
      const Place x = border.places.back();
      const auto endsHere = [&](const Line& line) {
        return &line != &border && line.places.size() > 1 && (line.places.front() == x || line.places.back() == x);
      };
      const auto next = std::ranges::find_if(lines_, endsHere);
      if (std::abs(Eval(x)) <= most || std::ranges::count_if(lines_, endsHere) != 1 || next->kind != Crossing) continue;
      if (next->places.back() == x) std::ranges::reverse(next->places);
      border.places.insert(border.places.end(), next->places.begin() + 1, next->places.end());
      border.kind = Crossing, next->places.clear();
    }
  }
  std::erase_if(lines_, [](const Line& line) { return line.places.empty(); });
}

void VekSectionBySigns::AddStretch(const Stretch& stretch) {
  const size_t f = static_cast<size_t>(stretch.fixed), a = 1 - f;
  Place from = stretch.GetPlace(stretch.low), to = stretch.GetPlace(stretch.high);
  const Place middle = VekLerp(from, to, 0.5);
  const bool isBorder = stretch.line == 0 || stretch.line == end_[f];
  if (!isBorder && IsInSpot({from, middle, to})) return;
  if (heights_.GetLengthOfSide(from, to) <= resolution_) {  // a pole, or across an edge that is rounded by a hair
    if ((stretch.low == 0 && stretch.high == end_[a]) || OnlyTouches(from)) lines_.push_back({Touch, false, {from}});
    return;
  }
  const auto isSeam = [&](double low, double high) {  // told from the other side
    return isBorder && VekHoldsBetween([&](double share) {
             Place at = from, twin;
             at[a] = std::lerp(low, high, share), twin = at;
             twin[f] = stretch.line == 0 ? end_[f] : 0;
             return (IsOnStretch(twin) || IsOnGround(twin)) && heights_.GetLength(at, twin) <= resolution_;
           });
  };
  std::vector<Line> parts;
  for (double low = stretch.low, high; low < stretch.high; low = high) {  // from patch to patch
    high = std::min(std::floor(low) + 1, stretch.high);
    from[a] = low, to[a] = high;
    if (isSeam(low, high) || heights_.GetLengthOfSide(from, to) <= heights_.GetHair()) continue;  // it may end in a tip
    if (!parts.empty() && parts.back().places[1] == from)
      parts.back().places[1] = to;
    else
      parts.push_back({Border, false, {from, to}});
  }
  stretches_.push_back(stretch);
  lines_.insert(lines_.end(), parts.begin(), parts.end());
}

bool VekSectionBySigns::IsOnStretch(const Place& x) const {
  return std::any_of(stretches_.begin(), stretches_.end(), [&](const Stretch& s) {
    constexpr double kBeside = 1e-6;  // of a piece
    const size_t f = static_cast<size_t>(s.fixed);
    return std::abs(x[f] - s.line) < kBeside && x[1 - f] >= s.low - kBeside && x[1 - f] <= s.high + kBeside;
  });
}

// Whether the surface comes within the resolution at a place on its border, and leaves it to the same side all around.
// In a corner, it also comes no nearer beside it.
bool VekSectionBySigns::OnlyTouches(const Place& x) const {
  const double own = Eval(x);
  if (std::abs(own) > near_) return false;
  const auto isEnd = [&](size_t d) { return x[d] == 0 || x[d] == end_[d]; };
  const bool isCorner = isEnd(0) && isEnd(1);
  constexpr double kClear = 4;  // in resolutions: farther off it may turn again
  double least = std::min(own + heights_.GetDip(), 0.), most = std::max(own - heights_.GetDip(), 0.);
  for (int i = -1; i <= 1; ++i)
    for (int j = -1; j <= 1; ++j) {
      double height = 0;  // along the border it leaves more slowly than across it
      for (double way = 1e-6; way < 0.5 && std::abs(height) < kClear * resolution_; way *= 2) {
        if (i == 0 && j == 0) break;
        const Place y = heights_.GoOnBehindSeam(x, {static_cast<double>(i), static_cast<double>(j)}, way);
        if (!heights_.IsInside(y)) break;
        const double next = Eval(y);
        if (std::abs(height) > resolution_ && (next - height) * height < 0) break;  // it turns back to the plane
        height = next;
        if (isCorner && std::abs(height) < std::abs(own) - heights_.GetDip()) return false;
        if (std::abs(height) > resolution_) least = std::min(least, height), most = std::max(most, height);
      }
    }
  return (least < 0) != (most > 0);
}
