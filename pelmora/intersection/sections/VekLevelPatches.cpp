#include "VekLevelPatches.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "VekBSpline.h"
#include "VekBisect.h"
#include "VekMathBernsteinKernel.h"

using VekBernstein::kMostCoefficients;
static constexpr double kFlat = 0.11;  // of what the surface rises around: much flatter, and no ratio that is drawn

VekLevelPatches::VekLevelPatches(VekHeightPatches& heights, double resolution)
    : heights_(heights),
      resolution_(resolution),
      degree_{heights.GetDegree(0), heights.GetDegree(1)},
      size_(static_cast<size_t>((degree_[0] + 1) * (degree_[1] + 1))) {
  FindGround();
  if (MoveToLevelGround(heights)) FindGround();
  FindBorders();
  if (!borders_.empty()) DivideAtBorders(heights), FindGround();
  FindLevelSides(), ShareZeros();
}

// --- Ground

void VekLevelPatches::FindGround() {
  for (const int d : {0, 1}) n_[d] = static_cast<int>(heights_.GetPieces(d).size());
  patches_.clear();
  ranks_.assign(static_cast<size_t>(n_[0]) * static_cast<size_t>(n_[1]), -1), isGround_.assign(ranks_.size(), 0);
  near_ = heights_.FindPatchesAtPlane();
  std::ranges::sort(near_);
  for (const auto& [i, j] : near_) {
    ranks_[GetRank(i, j)] = static_cast<int>(patches_.size() / size_);
    const double* const b = heights_.Get(i, j);
    for (size_t k = 0; k < size_; ++k) patches_.push_back(std::abs(b[k]) <= heights_.GetNoise() ? 0 : b[k]);
    isGround_[GetRank(i, j)] = KeepsWithin(i, j);
  }
  if (std::ranges::count(isGround_, 1) == 0) return;
  const std::vector<char> isLow = isGround_;
  for (const int d : {0, 1})
    for (int row = 0; row < n_[1 - d]; ++row)
      for (int low = 0, high = 0; low < n_[d]; low = high + 1) {
        const auto isIn = [&](int k) { return k < n_[d] && isLow[d == 0 ? GetRank(k, row) : GetRank(row, k)] != 0; };
        for (high = low; isIn(high);) ++high;
        if (high > low) KeepGround(d, row, low, high);
      }
}

// False where it has the height of the plane already.
bool VekLevelPatches::MoveToLevelGround(VekHeightPatches& heights) const {
  std::vector<double> levels[2];  // of borders, and of sides that the surface leaves as slowly as it can; of patches
  const bool isFlat = heights.GetCutter().GetKind() == VekCuttingSurface::Flat;
  // Sides that were fitted to a curved surface sway.
  const double noise = heights.GetNoise(), slack = isFlat ? noise : heights.GetTyped();
  const auto isPole = [&](int fixed, int line) {  // of one height, but no ground
    return heights.GetLengthOfSide(VekHeightPatches::OnLine(fixed, line, 0),
                                   VekHeightPatches::OnLine(fixed, line, n_[1 - fixed])) <= resolution_;
  };
  for (const auto& [i, j] : near_) {
    const auto [lowest, highest] = heights.GetBounds(i, j);
    if (std::max(-lowest, highest) <= resolution_) {  // all of it, as also a slim part of a crest is
      if (highest - lowest <= 2 * noise) levels[1].push_back(0.5 * (lowest + highest));
      continue;
    }
    for (const auto& [fixed, isHigh] : {std::pair(0, false), {0, true}, {1, false}, {1, true}}) {
      const int line = (fixed == 0 ? i : j) + isHigh;
      const bool isEnd = line == 0 || line == n_[fixed];
      // As many rows must be near the plane, and the first one is level.
      const int rows = isEnd && !heights.IsClosed(fixed) ? 1 : degree_[fixed];
      double low = HUGE_VAL, high = -HUGE_VAL, most = 0;
      for (int row = 0; row < rows && high - low <= 2 * slack && most <= resolution_; ++row) {
        int step = 0;
        const double* const b = GetRow(i, j, fixed, isHigh, row, step);
        for (int k = 0; k <= degree_[1 - fixed]; ++k) {
          const double height = b[k * step] / heights.GetWeight(i, j, static_cast<size_t>(b + k * step - Get(i, j)));
          most = std::max(most, std::abs(height));
          if (row == 0) low = std::min(low, height), high = std::max(high, height);
        }
      }
      const Place middle{fixed == 0 ? line : i + 0.5, fixed == 0 ? j + 0.5 : line};
      if (high - low <= 2 * slack && most <= resolution_ && !(isEnd && isPole(fixed, line)) &&
          !heights.IsLowerBeside(middle, fixed))
        levels[0].push_back(0.5 * (low + high));
    }
  }
  // Beside ground, slim patches may have level sides at any height. Other surfaces than free forms are no typed ground.
  const bool areSides = levels[1].empty() && heights.IsFreeForm() && std::ranges::count(isGround_, 1) == 0;
  std::vector<double>& known = levels[areSides ? 0 : 1];
  if (known.empty()) return false;
  std::sort(known.begin(), known.end());
  const double level = known[known.size() / 2];
  if (std::abs(level) <= noise) return false;
  // Where one side has the height of the plane, the others lead away from there.
  if (!isFlat && areSides && std::max(known.front(), -known.back()) <= slack) return false;
  heights.Lift(level);
  return true;
}

bool VekLevelPatches::IsLevel(int fixed, int line, int piece) const {
  for (const bool isHigh : {true, false}) {
    const int at = isHigh ? line - 1 : line, i = fixed == 0 ? at : piece, j = fixed == 0 ? piece : at;
    if (!IsNear(i, j)) continue;
    if (IsGround(i, j)) return true;
    int step = 0;
    const double* const b = GetRow(i, j, fixed, isHigh, 0, step);
    for (int k = 0; k <= degree_[1 - fixed]; ++k)
      if (b[k * step] != 0) return false;
    return true;
  }
  return false;
}

double* VekLevelPatches::GetRow(int i, int j, int fixed, bool isHigh, int row, int& step) {
  const int length = degree_[1] + 1, at = isHigh ? degree_[fixed] - row : row;
  step = fixed == 0 ? 1 : length;
  return Get(i, j) + at * (fixed == 0 ? length : 1);
}

// All sides of patches near the plane.
template <class Visit>
void VekLevelPatches::VisitSides(const Visit& visit) const {
  for (const int fixed : {0, 1})
    for (const auto& [u, v] : near_) {
      const int i[3] = {u - (1 - fixed), u, u + (1 - fixed)}, j[3] = {v - fixed, v, v + fixed};
      visit(fixed, i, j);
      if (!IsNear(i[2], j[2])) visit(fixed, i + 1, j + 1);
    }
}

double VekLevelPatches::GetSpread(int i, int j) const {
  const double* const b = Get(i, j);
  if (std::all_of(b, b + size_, [](double height) { return height == 0; })) return 0;  // also around the tip of a cone
  const auto [low, high] = heights_.GetBounds(i, j);
  return high - low;
}

bool VekLevelPatches::KeepsWithin(int i, int j) const {  // the resolution
  constexpr int kHalvings = 4;
  std::vector<double> room(size_);
  return std::ranges::all_of(std::array{1, -1}, [&](int side) {
    const double most = resolution_ - std::max(side * heights_.GetLift(), 0.);  // of the plane itself, too
    for (size_t k = 0; k < size_; ++k) room[k] = most * heights_.GetWeight(i, j, k) - side * Get(i, j)[k];
    return IsPositive(room.data(), kHalvings);
  });
}

// Whether a patch is nowhere below 0. Its coefficients may be although it isn't.
bool VekLevelPatches::IsPositive(const double* b, int depth) const {
  const int p = degree_[0], q = degree_[1], row = q + 1, size = (p + 1) * row;
  if (std::min({b[0], b[q], b[p * row], b[size - 1]}) < 0) return false;
  if (*std::min_element(b, b + size) >= 0) return true;
  if (depth == 0) return false;
  std::vector<double> halves(2 * size_);
  VekBernstein::SplitPatch(b, degree_, depth % 2, 0.5, halves.data(), halves.data() + size);
  return IsPositive(halves.data(), depth - 1) && IsPositive(halves.data() + size, depth - 1);
}

double VekLevelPatches::GetRise(int d, std::initializer_list<double> lines, int side, int step, double way) const {
  constexpr int kSteps = 8;
  double least = INFINITY, most = -INFINITY;
  for (; way >= 0 && side - (step < 0) >= 0 && side + (step > 0) <= n_[d]; side += step) {
    const double length = GetLength(d, *lines.begin(), std::min(side, side + step)),
                 share = way < length ? way / length : 1;
    for (int s = 0; s <= kSteps; ++s)
      for (const double line : lines) {
        const double height = heights_.Eval(VekHeightPatches::OnLine(1 - d, line, side + step * share * s / kSteps));
        least = std::min(least, height), most = std::max(most, height);
      }
    way -= length;
  }
  return most - least;
}

// Of a row of patches that keep within the resolution, those are ground that are much flatter than what lies beyond
// them, over as long a way: else the surface only comes near the plane there. As all of them may be slim, and typed
// with few decimals, they are judged together. What leaves the plane evenly at their ends is no part of it unless it is
// slim. A steep row without width is a line.
void VekLevelPatches::KeepGround(int d, int row, int low, int high) {
  // Beyond other ends lies a border, or the cutting surface does not reach.
  const auto isNear = [&](int k) { return d == 0 ? IsNear(k, row) : IsNear(row, k); };
  const bool goesOn[2] = {isNear(low - 1), isNear(high)};
  if (!goesOn[0] && !goesOn[1]) return;
  struct Part {
    double length, low, high;
    double GetSpread() const { return high - low; }
  };
  std::vector<Part> parts;
  double length = 0;
  for (int k = low; k < high; ++k) {
    const int i = d == 0 ? k : row, j = d == 0 ? row : k;
    const auto [least, most] = GetSpread(i, j) == 0 ? std::array{0., 0.} : heights_.GetBounds(i, j);
    parts.push_back({GetLength(d, row + 0.5, k), least, most}), length += parts.back().length;
  }
  const auto rises = [&](int side, int step, double way, double height) {  // so much beyond it
    return !goesOn[step > 0] || GetRise(d, {row + 0.5, row + 0.01, row + 0.99}, side, step, way) >= height;
  };
  const double narrow = heights_.GetNarrow();
  if (length <= heights_.GetThin() && rises(low, -1, narrow, 2 * resolution_) &&
      rises(high, 1, narrow, 2 * resolution_))
    return;
  const auto flattest = std::ranges::max_element(
      parts, {}, [&](const Part& part) { return part.length / (part.GetSpread() + resolution_); });
  const int middle = low + static_cast<int>(flattest - parts.begin());
  int ends[2];
  Part ground = *flattest;
  for (const int step : {-1, 1}) {
    constexpr double kSame = 3, kSlim = 0.05;
    const int end = step > 0 ? high - 1 : low;
    int k = end;
    double beside = 0;
    for (; k != middle; k -= step) {
      const Part& part = parts[static_cast<size_t>(k - low)];
      if (std::max(part.high, flattest->high) - std::min(part.low, flattest->low) <=
              kSame * flattest->GetSpread() + heights_.GetTyped() ||
          rises(k + (step > 0), step, part.length, part.GetSpread() / kFlat))
        break;
      beside += part.length;
    }
    ends[step > 0] = (beside <= kSlim * length ? end : k) + (step > 0);
    for (; k != middle; k -= step) {
      const Part& part = parts[static_cast<size_t>(k - low)];
      ground = {ground.length + part.length, std::min(ground.low, part.low), std::max(ground.high, part.high)};
    }
  }
  const double rise = ground.GetSpread() / kFlat;
  const bool isGround = rises(ends[0], -1, ground.length, rise) && rises(ends[1], 1, ground.length, rise);
  for (int k = low; k < high; ++k)
    if (!isGround || (k < ends[0] && goesOn[0]) || (k >= ends[1] && goesOn[1]))
      isGround_[d == 0 ? GetRank(k, row) : GetRank(row, k)] = 0;
}

// --- Borders that are not quite level

// Where a line of the surface keeps within twice the resolution, but for ground in the plane, whose border it is.
std::vector<VekLevelPatches::Place> VekLevelPatches::FindNearPlane(int fixed, double line) const {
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
  for (int i = 0; i < n_[along]; ++i) {
    const int u = fixed == 0 ? beside : i, v = fixed == 0 ? i : beside;
    if (!IsNear(u, v) || IsGround(u, v)) continue;
    double b[kMostCoefficients];
    heights_.EvalLine(fixed, line, i, b);
    halve(b, i, i + 1);
  }
  return near;
}

// The first clear height on the way inwards from a border; 0 where there is none.
double VekLevelPatches::GetHeightBeside(int fixed, double line, double at) const {
  const Place x = VekHeightPatches::OnLine(fixed, line, at);
  const double sense = line == 0 ? 1 : -1;
  Place inwards, along;
  if (!heights_.GetSteps(x, {sense * (1 - fixed), sense * fixed}, inwards, along)) return 0;
  for (double way = heights_.GetNarrow();; way *= 2) {
    const Place there = heights_.GoOn(x, inwards, way);
    if (!heights_.IsInside(there)) return 0;
    if (const double height = heights_.Eval(there); std::abs(height) > 2 * resolution_) return height;
  }
}

// Whether the surface passes the plane on the way from a border, which is on one side of it.
bool VekLevelPatches::PassesBeside(int fixed, double line, double at) const {
  return GetHeightBeside(fixed, line, at) * heights_.Eval(VekHeightPatches::OnLine(fixed, line, at)) < 0;
}

// Whether a part of a border counts. A seam does where the surface passes the plane there all along: rounding would
// lead the line from one of its sides to the other. Elsewhere lines go on behind it.
bool VekLevelPatches::IsEdge(const Stretch& border) const {
  if (!heights_.IsClosed(border.fixed)) return true;
  const int end = n_[1 - border.fixed];
  const double at = 0.31 * end;
  return border.low == 0 && border.high == end &&
         GetHeightBeside(border.fixed, 0, at) * GetHeightBeside(border.fixed, n_[border.fixed], at) < 0;
}

// The part of such a stretch that lies in the plane. None where the line only meets the plane: then it leaves it
// evenly, to one side or through it.
std::optional<VekLevelPatches::Stretch> VekLevelPatches::FindStretch(int fixed, double line, double low, double high) {
  constexpr int kSteps = 64;
  constexpr double kLow = 0.1, kMostOfIt = 0.4, kClose = 0.5;  // in resolutions
  const auto eval = [&](double at) { return heights_.Eval(VekHeightPatches::OnLine(fixed, line, at)); };
  const auto isNear = [&](double at) {  // also to the plane itself, where the ground has another height
    const double height = eval(at);
    return std::max(std::abs(height), std::abs(height + heights_.GetLift())) <= resolution_;
  };
  // Where the line leaves the plane clearly, its last part may be missing.
  constexpr double kStep = 1. / 16;  // of a patch
  while (low > 0 && isNear(low)) low = std::max(low - kStep, 0.);
  while (high < n_[1 - fixed] && isNear(high)) high = std::min(high + kStep, static_cast<double>(n_[1 - fixed]));
  const auto getStep = [&](int i) {
    return heights_.GetBetween(VekHeightPatches::OnLine(fixed, line, low), VekHeightPatches::OnLine(fixed, line, high),
                               static_cast<double>(i) / kSteps)[static_cast<size_t>(1 - fixed)];
  };
  std::vector<double> near;
  int first, last;
  for (bool isClose = false; !isClose;) {  // as patches may have any size
    near.clear(), first = kSteps, last = 0;
    for (int i = 0; i <= kSteps; ++i)
      if (isNear(getStep(i))) first = std::min(first, i), last = i, near.push_back(std::abs(eval(getStep(i))));
    if (near.empty()) return std::nullopt;
    isClose = 2 * (last - first + 2) > kSteps;
    const double from = getStep(std::max(first - 1, 0)), to = getStep(std::min(last + 1, kSteps));
    if (!isClose) low = from, high = to;
  }
  std::sort(near.begin(), near.end());
  const double usual = near[near.size() / 2];
  if (usual <= 4 * heights_.GetNoise()) return std::nullopt;  // its coefficients tell more
  const double slack = kLow * (resolution_ - near.front());
  const auto getShare = [&](double low, double high) {  // of what is so high
    const auto isThere = [&](double height) { return low <= height && height <= high; };
    return static_cast<double>(std::ranges::count_if(near, isThere)) / (last - first + 1);
  };
  const bool isWhole = near.size() > kSteps && low == 0 && high == n_[1 - fixed] &&
                       GetLength(1 - fixed, line, 0) > heights_.GetNarrow(),
             isEven = !isWhole && getShare(usual - slack, usual + slack) <= kMostOfIt;
  if (isEven && near.back() > kClose * resolution_) {
    if (first > 0 && last < kSteps)  // else it may begin level, in a corner
      touches_.push_back({fixed, heights_.GetParam(fixed, line), heights_.GetParam(1 - fixed, low),
                          heights_.GetParam(1 - fixed, high)});
    return std::nullopt;
  }
  const auto findEnd = [&](int inside, int step) {
    const double from = getStep(inside), end = VekBisect<40>(from, getStep(inside + step), isNear).inside,
                 corner = step > 0 ? std::floor(end) : std::ceil(end);
    // What lies in the plane all along ends in a corner that it passes by less than a step.
    if (near.back() <= heights_.GetTyped() && (corner - from) * step >= 0) return corner;
    if (heights_.GetCutter().GetKind() == VekCuttingSurface::Flat || !PassesBeside(fixed, line, end)) return end;
    // The line that ends there takes the height of this end, which is no greater than typing explains.
    const double most = std::max(heights_.GetTyped(), usual + slack);
    const auto isTyped = [&](double at) { return std::abs(eval(at)) <= most; };
    while (!isTyped(getStep(inside))) inside -= step;
    return VekBisect<40>(getStep(inside), end, isTyped).inside;
  };
  return Stretch{fixed, line, first > 0 ? findEnd(first, -1) : low, last < kSteps ? findEnd(last, 1) : high};
}

void VekLevelPatches::DivideAtBorders(VekHeightPatches& heights) {
  std::vector<Place> ends;  // parameters
  for (const Stretch& border : borders_)
    for (const double end : {border.low, border.high}) {
      const Place x = border.GetPlace(end), corner = border.GetPlace(std::round(end));
      ends.push_back(heights.GetParams(heights.GetLength(x, corner) > resolution_ ? x : corner));
    }
  for (size_t i = 0; i < ends.size(); ++i) {
    const int along = 1 - borders_[i / 2].fixed;
    heights.Divide(along, ends[i][static_cast<size_t>(along)]);
  }
  for (size_t i = 0; i < borders_.size(); ++i) {
    const size_t f = static_cast<size_t>(borders_[i].fixed), a = 1 - f;
    const Place low = heights.FindPlace(ends[2 * i]), high = heights.FindPlace(ends[2 * i + 1]);
    borders_[i] = {borders_[i].fixed, std::round(low[f]), std::round(low[a]), std::round(high[a])};
  }
}

// --- Sides

// Beside level ground, and at the end of a flat valley, all is near the plane for a long way.
bool VekLevelPatches::IsNarrow(const Stretch& stretch) const {
  const auto go = [&](double share) { return stretch.GetPlace(std::lerp(stretch.low, stretch.high, share)); };
  const double length = heights_.GetLengthOfSide(go(0), go(1));
  const auto isNarrow = [&](double share) {
    constexpr double kNarrow = 0.5;   // of the length
    constexpr double kBetween = 0.4;  // off the middle, where a ring comes back to the plane
    const size_t f = static_cast<size_t>(stretch.fixed);
    const Place at = go(share);
    Place beside, across;  // slim patches that were typed tell only how the other parameter leads away
    return heights_.GetSteps(at, {1. - stretch.fixed, 1. * stretch.fixed}, beside, across) &&
           std::ranges::all_of(std::array{-kNarrow * length, kNarrow * length}, [&](double s) {
             Place there = heights_.GoOn(at, beside, s);
             there[f] = std::clamp(there[f], 0., static_cast<double>(n_[f]));
             if (there[f] == at[f] || std::abs(heights_.Eval(there)) > resolution_) return true;
             if (there[f] > 0 && there[f] < n_[f]) return false;
             there[f] = std::lerp(at[f], there[f], kBetween);  // the other border may lie in the plane, too
             return std::abs(heights_.Eval(there)) > resolution_;
           });
  };
  // Where the surface passes the plane so near a side that this cannot be seen all along, the side is that line.
  const auto isLine = [&](const Place& at) {
    constexpr double kHidden = 0.5;  // in resolutions: there the surface keeps within one three times as far
    constexpr int kSteps = 64;
    double least = HUGE_VAL, most = -HUGE_VAL;
    for (int i = 0; i <= kSteps; ++i) {
      const double height = heights_.Eval(go(static_cast<double>(i) / kSteps));
      least = std::min(least, height), most = std::max(most, height);
    }
    return (least * most < 0 || std::max(-least, most) <= kHidden * resolution_) &&
           PassesBeside(stretch.fixed, stretch.line, at[static_cast<size_t>(1 - stretch.fixed)]);
  };
  const auto isLowest = [&](const Place& at) { return !heights_.IsLowerBeside(at, stretch.fixed) || isLine(at); };
  return (isNarrow(0.31) || isNarrow(0.69)) && isLowest(go(0.31)) && isLowest(go(0.69));
}

bool VekLevelPatches::IsOnBorder(int fixed, int line, int piece) const {
  return std::ranges::any_of(borders_, [&](const Stretch& border) {
    return border.fixed == fixed && border.line == line && border.low <= piece && border.high > piece;
  });
}

bool VekLevelPatches::OnlyTouches(int fixed, int line, int piece) const {
  const double at = heights_.GetParam(1 - fixed, piece + 0.5);
  return std::ranges::any_of(touches_, [&](const Stretch& touch) {
    return touch.fixed == fixed && touch.line == heights_.GetParam(fixed, line) && touch.low < at && at < touch.high;
  });
}

void VekLevelPatches::FindBorders() {
  constexpr double kLeast = 0.5;  // of a patch: a shorter one only meets the plane flatly
  for (const int fixed : {0, 1})
    for (const int line : {0, n_[fixed]})
      for (const auto& [low, high] : FindNearPlane(fixed, line))
        if (const std::optional<Stretch> border = FindStretch(fixed, line, low, high);
            border && border->high - border->low > kLeast && IsNarrow(*border) && IsEdge(*border))
          borders_.push_back(*border);
}

void VekLevelPatches::FindLevelSides() {
  struct Side {
    int fixed, i[2], j[2];
    double slack;  // what counts as level behind it
  };
  std::vector<Side> sides, others;
  VisitSides([&](int fixed, const int* i, const int* j) {
    const double typed = heights_.GetTyped();
    double low = INFINITY, high = -INFINITY, spread = INFINITY, ground = 0, hair = typed;
    for (const int k : {0, 1}) {
      if (!IsNear(i[k], j[k])) {
        if (IsInside(i[k], j[k])) return;  // it leads away from the plane
        continue;
      }
      int step = 0;
      const double* const b = GetRow(i[k], j[k], fixed, k == 0, 0, step);
      for (int c = 0; c <= degree_[1 - fixed]; ++c)
        low = std::min(low, b[c * step]), high = std::max(high, b[c * step]);
    }
    const double most = std::max(-low, high);
    const bool isBorder = !IsInside(i[0], j[0]) || !IsInside(i[1], j[1]);
    const int inside = IsInside(i[0], j[0]) ? 0 : 1;
    const int line = fixed == 0 ? i[inside] + 1 - inside : j[inside] + 1 - inside,
              piece = fixed == 0 ? j[inside] : i[inside];
    const auto isLower = [&](double share) {
      return heights_.IsLowerBeside(VekHeightPatches::OnLine(fixed, line, piece + share), fixed);
    };
    const bool isTyped = isBorder && IsOnBorder(fixed, line, piece);
    if (most > typed && !isTyped && !IsGround(i[0], j[0]) && !IsGround(i[1], j[1])) return;
    for (const int k : {0, 1})  // all times the weight
      if (IsNear(i[k], j[k])) hair = std::min(hair, typed * heights_.GetLeastWeight(i[k], j[k]));
    for (const int k : {0, 1}) {
      if (!IsNear(i[k], j[k])) continue;
      if (IsGround(i[k], j[k])) {
        const double* const b = Get(i[k], j[k]);
        ground = std::max(VekBernstein::LargestOf(b, static_cast<int>(size_) - 1), hair);
      } else {
        spread = std::min(spread, GetSpread(i[k], j[k]) * heights_.GetLeastWeight(i[k], j[k]));
      }
    }
    const bool isFlat = most <= hair && most <= kFlat * spread,
               isNearest = isBorder ? !OnlyTouches(fixed, line, piece) : !(isLower(0.31) || isLower(0.69));
    if (ground > 0 || most == 0 || isTyped || isFlat)
      (ground > 0 || most == 0 || isTyped || isNearest ? sides : others)
          .push_back({fixed,
                      {i[0], i[1]},
                      {j[0], j[1]},
                      std::min(std::max({ground, isTyped ? most : 0, hair}), kFlat * spread)});
  });
  // A line that was typed sways: between two level sides it is level, too.
  std::map<std::array<int, 3>, bool> known;  // whether it is level
  for (const Side& side : sides) known[{side.fixed, side.i[1], side.j[1]}] = true;
  for (const Side& side : others) known[{side.fixed, side.i[1], side.j[1]}] = false;
  const auto leadsToLevel = [&](const Side& side, int step) {
    std::array<int, 3> at{side.fixed, side.i[1], side.j[1]};
    auto next = known.end();
    do at[side.fixed == 0 ? 2 : 1] += step, next = known.find(at);
    while (next != known.end() && !next->second);
    return next != known.end();
  };
  for (const Side& side : others)
    if (leadsToLevel(side, -1) && leadsToLevel(side, 1)) sides.push_back(side);
  for (const Side& side : sides)
    for (const int k : {0, 1}) {
      if (!IsNear(side.i[k], side.j[k]) || IsGround(side.i[k], side.j[k])) continue;
      for (int row = 0; row <= degree_[side.fixed]; ++row) {
        int step = 0;
        double* const b = GetRow(side.i[k], side.j[k], side.fixed, k == 0, row, step);
        const int n = degree_[1 - side.fixed];
        bool isLevel = true;
        for (int c = 0; c <= n && row > 0; ++c) isLevel &= std::abs(b[c * step]) <= side.slack;
        if (!isLevel) break;
        for (int c = 0; c <= n; ++c) b[c * step] = 0;
      }
    }
}

// What is 0 on one side of a line between patches is so on the other one.
void VekLevelPatches::ShareZeros() {
  for (int round = 0; round < 2; ++round)  // once more for the corners
    VisitSides([&](int fixed, const int* i, const int* j) {
      if (!IsNear(i[0], j[0]) || !IsNear(i[1], j[1])) return;
      int step = 0;
      double *const a = GetRow(i[0], j[0], fixed, true, 0, step), *const b = GetRow(i[1], j[1], fixed, false, 0, step);
      for (int c = 0; c <= degree_[1 - fixed]; ++c)
        if (a[c * step] == 0 || b[c * step] == 0) a[c * step] = b[c * step] = 0;
    });
}
