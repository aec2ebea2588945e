// Ground in the plane, and borders and sides of patches that lie in it.

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "VekBisect.h"
#include "VekHoldsBetween.h"
#include "VekMathBernsteinKernel.h"
#include "VekSectionBySigns.h"

static constexpr int kMostCoefficients = VekBernstein::kMaxDegree + 1;

bool VekSectionBySigns::IsOnGround(const Place& x) const {
  int from[2], to[2];
  for (const size_t d : {0, 1}) {
    const int at = static_cast<int>(std::floor(x[d])), last = static_cast<int>(end_[d]) - 1;
    from[d] = std::clamp(at == x[d] ? at - 1 : at, 0, last), to[d] = std::clamp(at, 0, last);
  }
  for (int i = from[0]; i <= to[0]; ++i)
    for (int j = from[1]; j <= to[1]; ++j)
      if (IsGroundPatch(i, j)) return true;
  return false;
}

void VekSectionBySigns::FollowGround() {
  const int n[2] = {static_cast<int>(end_[0]), static_cast<int>(end_[1])};
  const auto isIn = [&](int i, int j) { return i >= 0 && j >= 0 && i < n[0] && j < n[1] && IsGroundPatch(i, j); };
  using Corner = std::array<int, 2>;
  std::multimap<Corner, Corner> edges;  // with the ground on their left
  for (int i = 0; i < n[0]; ++i)
    for (int j = 0; j < n[1]; ++j) {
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
    lines_.push_back({RegionBorder, true, places});
  }
}

void VekSectionBySigns::FindBorders() {
  for (const int fixed : {0, 1}) {
    const auto& pieces = heights_.GetPieces(fixed);
    for (const double line : {0., end_[static_cast<size_t>(fixed)]}) FindOnBorder(fixed, line);
    for (size_t i = 1; i < pieces.size(); ++i) FindLevelLines(fixed, static_cast<int>(i));
  }
  for (const double u : {0., end_[0]})
    for (const double v : {0., end_[1]}) {
      const Place x{u, v};
      constexpr double kClose = 0.1;  // in resolutions
      if (!IsOnStretch(x) && std::abs(Eval(x)) <= kClose * resolution_ && OnlyTouches(x))
        lines_.push_back({Touch, false, {x}});
    }
}

void VekSectionBySigns::FindOnBorder(int fixed, double line) {
  const size_t f = static_cast<size_t>(fixed), a = 1 - f;
  for (const auto& [low, high] : FindNearPlane(fixed, line)) {
    Place nearest;
    const std::optional<Stretch> stretch = FindStretch(fixed, line, low, high, nearest);
    if (stretch)
      AddStretch(*stretch);
    else if (nearest[a] != 0 && nearest[a] != end_[a] && OnlyTouches(nearest))
      lines_.push_back({Touch, false, {nearest}});
  }
}

// Where a line of the surface keeps within twice the resolution, but for ground in the plane, whose border it is.
std::vector<VekSectionBySigns::Place> VekSectionBySigns::FindNearPlane(int fixed, double line) const {
  const int along = 1 - fixed, n = heights_.GetDegree(along);
  std::vector<Place> near;
  const std::function<void(const double*, double, double)> halve = [&](const double* b, double low, double high) {
    const auto [least, most] = std::minmax_element(b, b + n + 1);
    if (*least > resolution_ || *most < -resolution_) return;
    constexpr double kShort = 1e-9;
    if (std::max(-*least, *most) <= 2 * resolution_ || high - low < kShort) {
      if (!near.empty() && near.back()[1] == low)
        near.back()[1] = high;
      else
        near.push_back({low, high});
      return;
    }
    double growth[2] = {INFINITY, -INFINITY};
    for (int i = 0; i < n; ++i)
      growth[0] = std::min(growth[0], b[i + 1] - b[i]), growth[1] = std::max(growth[1], b[i + 1] - b[i]);
    if (n * growth[0] >= resolution_ || n * growth[1] <= -resolution_) return;  // it only passes
    double left[kMostCoefficients], right[kMostCoefficients];
    VekBernstein::Split(b, n, 0.5, left, right);
    halve(left, low, 0.5 * (low + high)), halve(right, 0.5 * (low + high), high);
  };
  const int beside = line == 0 ? 0 : static_cast<int>(line) - 1;
  for (int i = 0; i < static_cast<int>(end_[static_cast<size_t>(along)]); ++i) {
    const int u = fixed == 0 ? beside : i, v = fixed == 0 ? i : beside;
    if (IsGroundPatch(u, v)) continue;
    double b[kMostCoefficients];
    heights_.EvalLine(fixed, line, i, b);
    halve(b, i, i + 1);
  }
  return near;
}

// The part of such a stretch that lies in the plane. None where the line only meets the plane: then it leaves it
// evenly, to one side or through it.
std::optional<VekSectionBySigns::Stretch> VekSectionBySigns::FindStretch(int fixed, double line, double low,
                                                                         double high, Place& nearest) const {
  constexpr int kSteps = 64;
  constexpr double kLow = 0.1, kMostOfIt = 0.4, kClose = 0.5;  // in resolutions
  const size_t f = static_cast<size_t>(fixed), a = 1 - f;
  const auto getHeight = [&](double at) {
    Place x;
    x[f] = line, x[a] = at;
    return std::abs(Eval(x));
  };
  // Where the line leaves the plane clearly, its last part may be missing.
  const double ends[2] = {std::floor(low), std::ceil(high)};
  for (double step = high - low; low > ends[0] && getHeight(low) <= resolution_; step *= 2)
    low = std::max(low - step, ends[0]);
  for (double step = high - low; high < ends[1] && getHeight(high) <= resolution_; step *= 2)
    high = std::min(high + step, ends[1]);
  const auto getStep = [&](int i) { return std::lerp(low, high, static_cast<double>(i) / kSteps); };
  std::vector<double> heights, near;
  int first = kSteps, last = 0;
  for (int i = 0; i <= kSteps; ++i) {
    heights.push_back(getHeight(getStep(i)));
    if (heights.back() <= resolution_) first = std::min(first, i), last = i, near.push_back(heights.back());
  }
  nearest[f] = line, nearest[a] = getStep(static_cast<int>(std::ranges::min_element(heights) - heights.begin()));
  if (near.empty()) return std::nullopt;
  std::sort(near.begin(), near.end());
  const double usual = near[near.size() / 2], slack = kLow * (resolution_ - near.front()),
               mostOfIt = kMostOfIt * (last - first + 1);
  const auto isUsual = [&](double height) { return std::abs(height - usual) <= slack; };
  if (static_cast<double>(std::ranges::count_if(near, isUsual)) <= mostOfIt && near.back() > kClose * resolution_)
    return std::nullopt;
  // What is level as far as can be told ends where it no longer is.
  constexpr double kTyped = 8;  // times as far off as usual
  const double level = std::max({4 * noise_, 1e-5 * resolution_, std::min(kTyped * usual, heights_.GetHair())});
  const auto isLevel = [&](double height) { return height <= level; };
  const bool isMostlyLevel = static_cast<double>(std::ranges::count_if(heights, isLevel)) > mostOfIt;
  const auto findEnd = [&](int inside, int step) {
    double most = resolution_;
    if (isMostlyLevel)
      for (most = level; !isLevel(heights[static_cast<size_t>(inside)]);) inside -= step;
    return VekBisect<40>(getStep(inside), getStep(inside + step), [&](double s) { return getHeight(s) <= most; })
        .inside;
  };
  return Stretch{fixed, line, first > 0 ? findEnd(first, -1) : low, last < kSteps ? findEnd(last, 1) : high};
}

void VekSectionBySigns::AddStretch(const Stretch& stretch) {
  const size_t f = static_cast<size_t>(stretch.fixed), a = 1 - f;
  Place from, to;
  from[f] = to[f] = stretch.line, from[a] = stretch.low, to[a] = stretch.high;
  const Place middle{0.5 * (from[0] + to[0]), 0.5 * (from[1] + to[1])};
  const double length = heights_.GetLength(from, middle) + heights_.GetLength(middle, to);
  if (length <= resolution_) return;  // a pole
  // Beside level ground all is near the plane for a long way.
  const auto isNarrow = [&](double share) {
    constexpr double kNarrow = 0.5;  // of the length
    const Place at{std::lerp(from[0], to[0], share), std::lerp(from[1], to[1], share)};
    Place along, across;
    if (!heights_.GetSteps(at, {to[0] - from[0], to[1] - from[1]}, along, across)) return false;
    return std::ranges::all_of(std::array{-kNarrow * length, kNarrow * length}, [&](double s) {
      const Place there{at[0] + s * across[0], at[1] + s * across[1]};
      return !heights_.IsInside(there) || std::abs(Eval(there)) > resolution_;
    });
  };
  if (!isNarrow(0.31) && !isNarrow(0.69)) return;
  const bool isSeam =
      stretch.line == end_[f] && VekHoldsBetween([&](double share) {  // told from the other side
        Place at{std::lerp(from[0], to[0], share), std::lerp(from[1], to[1], share)}, twin = at;
        twin[f] = 0;
        return IsOnStretch(twin) && heights_.EvalPoint(at).DistanceTo(heights_.EvalPoint(twin)) <= resolution_;
      });
  stretches_.push_back(stretch);
  if (!isSeam) lines_.push_back({Border, false, {from, to}});
}

// Ground of whole heights often touches the plane all along a side of a patch: such a line is known exactly.
void VekSectionBySigns::FindLevelLines(int fixed, int line) {
  const int along = 1 - fixed, n = heights_.GetDegree(along);
  const size_t f = static_cast<size_t>(fixed), a = 1 - f;
  Stretch stretch{fixed, static_cast<double>(line), 0, 0};
  const auto end = [&] {
    Place from, to;
    from[f] = to[f] = line, from[a] = stretch.low, to[a] = stretch.high;
    if (stretch.high > stretch.low) stretches_.push_back(stretch), lines_.push_back({Border, false, {from, to}});
  };
  for (int i = 0; i < static_cast<int>(end_[a]); ++i) {
    Place middle, way;
    middle[f] = line, middle[a] = i + 0.5, way[f] = 0, way[a] = 1;
    double b[kMostCoefficients];
    const auto touches = [&] {
      if (!heights_.MayReachPlane(fixed == 0 ? line : i, fixed == 0 ? i : line)) return false;
      heights_.EvalLine(fixed, line, i, b);
      if (!std::all_of(b, b + n + 1, [&](double height) { return std::abs(height) <= heights_.GetHair(); }) ||
          IsOnGround(middle))
        return false;
      const auto [right, left] = heights_.GetSides(middle, way);
      return right * left > 0;
    };
    if (!touches()) continue;
    if (stretch.high != i) end(), stretch.low = i;
    stretch.high = i + 1;
  }
  end();
}

bool VekSectionBySigns::IsOnStretch(const Place& x) const {
  return std::any_of(stretches_.begin(), stretches_.end(), [&](const Stretch& s) {
    constexpr double kBeside = 1e-6;
    const size_t f = static_cast<size_t>(s.fixed);
    return std::abs(x[f] - s.line) < kBeside && x[1 - f] >= s.low - kBeside && x[1 - f] <= s.high + kBeside;
  });
}

// Whether the surface comes within the resolution at a place on its border, but stays on one side around it.
bool VekSectionBySigns::OnlyTouches(const Place& x) const {
  if (std::abs(Eval(x)) > resolution_) return false;
  bool isAbove = false, isBelow = false;
  constexpr double kFar = 100;  // in resolutions
  for (double way = 0.01; way > 1e-9; way *= 0.5)
    for (int i = -1; i <= 1; ++i)
      for (int j = -1; j <= 1; ++j) {
        const Place y{x[0] + i * way, x[1] + j * way};
        if (!heights_.IsInside(y)) continue;
        const double height = Eval(y);
        if (std::abs(height) > resolution_ && std::abs(height) < kFar * resolution_)
          (height > 0 ? isAbove : isBelow) = true;
      }
  return isAbove != isBelow;
}
