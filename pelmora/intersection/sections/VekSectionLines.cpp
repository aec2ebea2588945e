#include "VekSectionLines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <tuple>

#include "VekCrest.h"
#include "VekGrowth.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"

using VekBernstein::kMostCoefficients;

VekSectionLines::VekSectionLines(const VekHeightPatches& heights, const VekLevelPatches& patches, double resolution,
                                 bool cutsBorders, bool isSmooth, std::span<const Place> saddles)
    : heights_(heights),
      patches_(patches),
      resolution_(resolution),
      cutsBorders_(cutsBorders),
      isSmooth_(isSmooth),
      isClosed_{heights.IsClosed(0), heights.IsClosed(1)},
      saddles_(saddles),
      n_{static_cast<int>(heights.GetPieces(0).size()), static_cast<int>(heights.GetPieces(1).size())} {
  halves_.resize(VekHeightPatches::kMostHalvings + 2);
  for (const auto& [i, j] : patches.GetNear()) {
    VekMathInterruption::Check();
    if (!patches.IsGround(i, j)) TracePatch(i, j);
  }
  UniteAcrossSeams();
  HideParts();
  if (heights_.GetCutter().GetKind() == VekCuttingSurface::Flat) FindBays();
  DivideLevelSides();
  FollowChords();
  JoinChains();
}

// --- Parts of the surface

int VekSectionLines::AddPart(int sign) {
  parts_.push_back({sign}), groups_.Add();
  return static_cast<int>(parts_.size()) - 1;
}

void VekSectionLines::Unite(int a, int b) {
  a = Find(a), b = Find(b);
  if (a == b) return;
  Part &one = parts_[static_cast<size_t>(a)], &other = parts_[static_cast<size_t>(b)];
  if (one.depth < other.depth) return Unite(b, a);
  groups_.Join(static_cast<size_t>(b), static_cast<size_t>(a));
  one.level = std::max(one.level, other.level), one.isInTip |= other.isInTip;
}

void VekSectionLines::Sample(int part, const Place& x, double height) {
  Part& p = parts_[static_cast<size_t>(Find(part))];
  // Beside a typed side that counts as level, the ground itself may lie on the other side of the plane.
  if (p.sign * height > p.depth) p.depth = p.sign * height, p.deepest = x;
}

int VekSectionLines::AddRoot(const Place& x, int node) {
  roots_.push_back({x, {}, node, node >= 0});
  return static_cast<int>(roots_.size()) - 1;
}

int VekSectionLines::GetCorner(int i, int j) {
  const auto [at, isNew] = corners_.insert({{i, j}, static_cast<int>(nodes_.size())});
  if (isNew) nodes_.push_back({{static_cast<double>(i), static_cast<double>(j)}});
  return at->second;
}

// --- Sides of patches

// Leaves out the factors that are 0 at the ends.
static int Reduce(const double* b, int step, int n, double* reduced) {
  int first = 0, last = n;
  while (first < n && b[first * step] == 0) ++first;
  while (last > first && b[last * step] == 0) --last;
  const double *const binomials = VekBernstein::Binomials(n), *const inverse =
                                                                  VekBernstein::InverseBinomials(last - first);
  for (int k = first; k <= last; ++k) reduced[k - first] = b[k * step] * binomials[k] * inverse[k - first];
  return last - first;
}

// Finds where a polynomial changes its sign, given those at its ends.
static void FindChanges(const double* b, int n, int first, int last, double low, double high,
                        std::vector<double>& places) {
  constexpr double kShort = 1e-13, kLeast = 1e-300;  // of a piece; 0 has no sign
  double c[kMostCoefficients], left[kMostCoefficients], right[kMostCoefficients];
  std::copy_n(b, n + 1, c);
  c[0] = first * std::max(first * c[0], kLeast);
  if (n > 0) c[n] = last * std::max(last * c[n], kLeast);
  int changes = 0, sign = first;
  for (int i = 1; i <= n; ++i)
    if (c[i] != 0 && (c[i] > 0 ? 1 : -1) != sign) ++changes, sign = -sign;
  if (changes == 0) return;
  if (changes == 1) return places.push_back(std::lerp(low, high, VekBernstein::FindZero(c, n, 0, 1, 0)));
  const double middle = 0.5 * (low + high);
  if (high - low < kShort) {
    if (first != last) places.push_back(middle);
    return;
  }
  VekBernstein::Split(c, n, 0.5, left, right);
  const int here = right[0] >= 0 ? 1 : -1;
  FindChanges(left, n, first, here, low, middle, places), FindChanges(right, n, here, last, middle, high, places);
}

// Whether a line that passes a line between patches, or a border, comes back from there, as typed control points let it
// do where it only touches that. What leaves the plane slowly beside such a place lies between two lines.
bool VekSectionLines::IsTouch(int fixed, const Place& x, double height) const {
  constexpr double kInside = 1e-3;  // pieces
  const size_t f = static_cast<size_t>(fixed);
  if (heights_.IsExact() || x[f] != std::floor(x[f])) return false;
  Place inside = x;
  inside[f] += x[f] == 0 ? kInside : -kInside;
  const double slope = (heights_.Eval(inside) - height) / heights_.GetLength(x, inside);
  return std::abs(height) <= resolution_ * std::abs(slope);
}

bool VekSectionLines::IsShort(int fixed, double line, double from, double to) const {
  Place ends[2];
  for (const size_t k : {0, 1}) ends[k][static_cast<size_t>(fixed)] = line;
  ends[0][static_cast<size_t>(1 - fixed)] = from, ends[1][static_cast<size_t>(1 - fixed)] = to;
  return heights_.GetLength(ends[0], ends[1]) <= resolution_;
}

// Whether a line passes a border on one of the patches that meet in a corner, and comes back on the other. Then the
// corner counts as on the other side of the plane.
bool VekSectionLines::IsPassed(int i, int j) {
  if (heights_.IsExact()) return false;
  const auto [known, isNew] = passed_.try_emplace({i, j}, false);
  if (!isNew) return known->second;
  const int corner[2] = {i, j};
  const auto isPassedAlong = [&](int fixed, bool isBehind) {
    const int line = corner[fixed], a = 1 - fixed, before = std::max(line - 1, 0);
    int piece = corner[a] - (isBehind ? 0 : 1);
    if ((piece < 0 || piece == n_[a]) && !isClosed_[a]) return false;
    piece = piece < 0 ? n_[a] - 1 : piece == n_[a] ? 0 : piece;
    const int u = fixed == 0 ? before : piece, v = fixed == 0 ? piece : before;
    if (!patches_.IsNear(u, v) || patches_.IsLevel(fixed, line, piece)) return false;
    double b[kMostCoefficients];
    int step = 0;
    const double* const row = patches_.GetRow(u, v, fixed, line > 0, 0, step);
    const int n = Reduce(row, step, heights_.GetDegree(a), b);
    std::vector<double> places;
    FindChanges(b, n, b[0] > 0 ? 1 : -1, b[n] > 0 ? 1 : -1, piece, piece + 1, places);
    if (places.empty()) return false;
    const double end = piece + (isBehind ? 0 : 1), root = isBehind ? places.front() : places.back();
    return std::ranges::all_of(std::array{0., 0.5}, [&](double share) {
      const Place x = VekHeightPatches::OnLine(fixed, line, std::lerp(end, root, share));
      return IsTouch(fixed, x, heights_.Eval(x));
    });
  };
  for (const int fixed : {0, 1})
    if ((corner[fixed] == 0 || corner[fixed] == n_[fixed]) && !isClosed_[fixed] && isPassedAlong(fixed, false) &&
        isPassedAlong(fixed, true))
      return passed_[{i, j}] = true;
  return false;
}

// `firstPart`, `lastPart`: what is known to lie at the ends, or -1. `isLevel`: the polynomial tells what lies beside
// it. `passes`: whether its ends are corners that count as on the other side of the plane.
VekSectionLines::Side VekSectionLines::MakeSide(int fixed, double line, double low, double high, const double* b, int n,
                                                int firstPart, int lastPart, bool isLevel, const bool* passes) {
  Side side;
  const auto getSign = [&](int part, double height, bool isPassed) {
    return part >= 0 ? GetSign(part) : (height > 0) != isPassed ? 1 : -1;
  };
  const int first = getSign(firstPart, b[0], passes && passes[0]), last = getSign(lastPart, b[n], passes && passes[1]);
  std::vector<double> places;
  FindChanges(b, n, first, last, low, high, places);
  const size_t f = static_cast<size_t>(fixed), a = 1 - f;
  Place x;
  x[f] = line;
  // Where the surface only touches the plane, rounding makes it pass there twice.
  constexpr double kRounding = 1e-12;
  const double noise = kRounding * VekBernstein::LargestOf(b, n);
  for (size_t i = 1; i < places.size();) {
    x[a] = std::lerp(places[i - 1], places[i], VekHeightPatches::kUneven);  // it may touch once more in the middle
    const double height = heights_.Eval(x);
    if (std::abs(VekBernstein::Eval(b, n, (x[a] - low) / (high - low))) <= noise ||
        (!isLevel && (std::abs(height) <= heights_.GetDip() || IsTouch(fixed, x, height) ||
                      (passes && IsShort(fixed, line, places[i - 1], places[i])))))
      places.erase(places.begin() + static_cast<long>(i) - 1, places.begin() + static_cast<long>(i) + 1);
    else
      ++i;
  }
  for (const double at : places) x[a] = at, side.roots.push_back(AddRoot(x));
  if (places.empty() && firstPart >= 0 && lastPart >= 0) Unite(firstPart, lastPart);
  for (size_t i = 0; i <= places.size(); ++i) {
    const int known = i == 0 ? firstPart : i == places.size() ? lastPart : -1;
    side.parts.push_back(known >= 0 ? known : AddPart(i % 2 == 0 ? first : -first));
    for (const double share : {0.5, 0.2}) {  // it may touch in the middle
      x[a] = std::lerp(i == 0 ? low : places[i - 1], i == places.size() ? high : places[i], share);
      if (!isLevel && !IsSeen(side.parts.back())) Sample(side.parts.back(), x, heights_.Eval(x));
    }
  }
  return side;
}

const VekSectionLines::Side& VekSectionLines::GetSide(int fixed, int line, int piece) {
  const auto [at, isNew] = sides_.insert({{fixed, line, piece}, {}});
  if (!isNew) return at->second;
  const bool isHigh = !(fixed == 0 ? patches_.IsNear(line, piece) : patches_.IsNear(piece, line));
  const int before = isHigh ? line - 1 : line, i = fixed == 0 ? before : piece, j = fixed == 0 ? piece : before;
  double b[kMostCoefficients];
  int step = 0;
  const double* const row = patches_.GetRow(i, j, fixed, isHigh, 0, step);
  const int n = Reduce(row, step, heights_.GetDegree(1 - fixed), b);
  const bool passes[2] = {fixed == 0 ? IsPassed(line, piece) : IsPassed(piece, line),
                          fixed == 0 ? IsPassed(line, piece + 1) : IsPassed(piece + 1, line)};
  at->second = MakeSide(fixed, line, piece, piece + 1, b, n, -1, -1, false, passes[0] || passes[1] ? passes : nullptr);
  for (const bool isEnd : {false, true}) {  // a part may be deepest in a corner
    const Place x = VekHeightPatches::OnLine(fixed, line, piece + isEnd);
    const int part = isEnd ? at->second.parts.back() : at->second.parts.front();
    if (!IsSeen(part)) Sample(part, x, heights_.Eval(x));
  }
  return at->second;
}

// --- Lines in a patch

// The distance over a patch without the factors that are 0 on its level sides: those hide where lines end there.
struct VekSectionLines::Trace {
  int corner[2], degree[2] = {}, powers[2][2] = {};  // of the factors, on the low and high sides
  double noise = 0, leastWeight = 1;

  double GetFactor(const Place& x) const { return GetMostFactor(x, x); }
  double GetMostFactor(const Place& low, const Place& high) const {  // between these places
    double factor = 1;
    for (const size_t d : {0, 1}) {
      for (int k = 0; k < powers[d][0]; ++k) factor *= high[d] - corner[d];
      for (int k = 0; k < powers[d][1]; ++k) factor *= 1 - (low[d] - corner[d]);
    }
    return factor;
  }
};

void VekSectionLines::TracePatch(int i, int j) {
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1);
  const double* const b = patches_.Get(i, j);
  Trace trace{{i, j}};
  // Rows and columns of zeros.
  const auto isZero = [&](int d, int row) {
    for (int k = 0; k <= (d == 0 ? q : p); ++k)
      if (b[d == 0 ? row * (q + 1) + k : k * (q + 1) + row] != 0) return false;
    return true;
  };
  for (const int d : {0, 1}) {
    const int n = d == 0 ? p : q;
    int &low = trace.powers[d][0], &high = trace.powers[d][1];
    while (low < n && isZero(d, low)) ++low;
    while (low + high < n && isZero(d, n - high)) ++high;
    trace.degree[d] = n - low - high;
  }
  const int m = trace.degree[0], n = trace.degree[1], u = trace.powers[0][0], v = trace.powers[1][0];
  std::vector<double>& g = halves_[0];
  g.resize(static_cast<size_t>((m + 1) * (n + 1)));
  double most = 0;
  for (int r = 0; r <= m; ++r)
    for (int c = 0; c <= n; ++c) {
      const double value = b[(r + u) * (q + 1) + c + v] * VekBernstein::Binomials(p)[r + u] *
                           VekBernstein::Binomials(q)[c + v] * VekBernstein::InverseBinomials(m)[r] *
                           VekBernstein::InverseBinomials(n)[c];
      g[static_cast<size_t>(r * (n + 1) + c)] = value, most = std::max(most, std::abs(value));
    }
  if (most == 0) return;
  constexpr double kRounding = 1e-14;
  trace.noise = std::max(kRounding * most, 2 * heights_.GetNoise()), trace.leastWeight = heights_.GetLeastWeight(i, j);
  Cell cell{{static_cast<double>(i), static_cast<double>(j)}, {i + 1., j + 1.}, {}};
  Side changed[4];  // in a corner
  for (int k = 0; k < 4; ++k) {
    const int fixed = k % 2 == 0 ? 1 : 0, isHigh = k == 1 || k == 2, line = (fixed == 0 ? i : j) + isHigh,
              piece = fixed == 0 ? j : i;
    if (!patches_.IsLevel(fixed, line, piece)) {
      cell.sides[k] = &GetSide(fixed, line, piece);
      continue;
    }
    double row[kMostCoefficients];
    const int across = fixed == 0 ? (isHigh ? m : 0) * (n + 1) : isHigh ? n : 0;
    const int degree = Reduce(&g[static_cast<size_t>(across)], fixed == 0 ? 1 : n + 1, trace.degree[1 - fixed], row);
    Side& side = level_[{fixed, line, piece}][isHigh ? 0 : 1];
    side = MakeSide(fixed, line, piece, piece + 1, row, degree, -1, -1, true), cell.sides[k] = &side;
    for (const int root : side.roots) roots_[static_cast<size_t>(root)].isEnd = true;
    const bool isPole = heights_.GetLengthOfSide(VekHeightPatches::OnLine(fixed, line, piece),
                                                 VekHeightPatches::OnLine(fixed, line, piece + 1)) <= resolution_;
    for (const int rank : side.parts) {
      Part& part = parts_[static_cast<size_t>(Find(rank))];
      part.isInTip |= isPole;
      for (double share = 0; share <= 1 && !isPole; share += 0.25)
        part.level =
            std::max({part.level, part.sign * heights_.Eval(VekHeightPatches::OnLine(fixed, line, piece + share)), 0.});
    }
  }
  // A line leaves a corner in which the sides lead to different sides of the plane.
  const auto meet = [&](int a, bool isHighA, int c, bool isHighC, int cornerU, int cornerV) {
    const std::vector<int>&own = cell.sides[a]->parts, &next = cell.sides[c]->parts;
    const int part = isHighA ? own.back() : own.front(), other = isHighC ? next.back() : next.front();
    if (GetSign(part) == GetSign(other)) return Unite(part, other);
    Side& side = changed[a];
    if (cell.sides[a] != &side) side = *cell.sides[a], cell.sides[a] = &side;
    const int root = AddRoot({static_cast<double>(cornerU), static_cast<double>(cornerV)}, GetCorner(cornerU, cornerV));
    side.roots.insert(isHighA ? side.roots.end() : side.roots.begin(), root);
    side.parts.insert(isHighA ? side.parts.end() : side.parts.begin(), other);
  };
  meet(0, false, 3, false, i, j), meet(0, true, 1, false, i + 1, j);
  meet(2, true, 1, true, i + 1, j + 1), meet(2, false, 3, true, i, j + 1);
  Halve(trace, cell, g.data(), 0);
}

void VekSectionLines::Halve(const Trace& trace, Cell& cell, const double* b, int depth) {
  const int p = trace.degree[0], q = trace.degree[1], row = q + 1, size = (p + 1) * row;
  size_t roots = 0;
  for (const Side* const side : cell.sides) roots += side->roots.size();
  const auto [lowest, highest] = std::minmax_element(b, b + size);
  const bool isOneSided = *lowest >= -trace.noise || *highest <= trace.noise;
  const VekGrowth growth(b, trace.degree);
  // Where it hardly grows at all, the other direction tells the way.
  const auto isSteady = [&](int d) {
    constexpr double kNone = 1e-3;
    return (growth.low[d] >= -trace.noise || growth.high[d] <= trace.noise) &&
           growth.GetMost(d) > std::max(4 * trace.noise, kNone * growth.GetMost(1 - d));
  };
  const bool steady[2] = {isSteady(0), isSteady(1)};
  const double largest = std::max(-*lowest, *highest),
               factor = trace.GetMostFactor(cell.low, cell.high) / trace.leastWeight;
  // Around a tip, weights are so small that rounding hides the sides sooner.
  const bool isFlat =
      factor * largest <= heights_.GetHair() || largest <= trace.noise || depth == VekHeightPatches::kMostHalvings;
  if (isFlat || steady[0] || steady[1] || (roots == 0 && isOneSided) ||
      (depth >= VekCrest::kFew && FindCrest(trace.degree, b, trace.noise, heights_.GetDip() / factor, cell))) {
    const auto sample = [&](int part, int i, int j) {
      if (IsSeen(part)) return;
      const Place x{i == 0 ? cell.low[0] : cell.high[0], j == 0 ? cell.low[1] : cell.high[1]};
      Sample(part, x, trace.GetFactor(x) * b[i * row + j] / heights_.EvalWeight(x));
    };
    const std::vector<int>&low = cell.sides[0]->parts, &high = cell.sides[2]->parts;
    sample(low.front(), 0, 0), sample(low.back(), p, 0), sample(high.front(), 0, q), sample(high.back(), p, q);
    if (roots == 0 && !IsSeen(low[0])) {
      const Place x = VekLerp(cell.low, cell.high, 0.5);
      Sample(low[0], x, heights_.Eval(x));
    }
    if (roots > 0) SampleBesideSides(cell), Connect(trace, cell, b, steady);
    return;
  }
  // Where neither direction bends much more, cells stay about square.
  const double bend[2] = {growth.high[0] - growth.low[0], growth.high[1] - growth.low[1]},
               width[2] = {cell.high[0] - cell.low[0], cell.high[1] - cell.low[1]};
  constexpr double kMuch = 4;
  const int d = bend[0] > kMuch * bend[1] ? 0 : bend[1] > kMuch * bend[0] ? 1 : width[0] >= width[1] ? 0 : 1, a = 1 - d;
  const size_t along = static_cast<size_t>(d);
  if (depth % 16 == 15) VekMathInterruption::Check();
  std::vector<double>& next = halves_[static_cast<size_t>(depth + 1)];
  next.resize(static_cast<size_t>(2 * size));
  double *const left = next.data(), *const right = left + size;
  VekBernstein::SplitPatch(b, trace.degree, d, VekHeightPatches::kUneven, left, right);
  const double middle = std::lerp(cell.low[along], cell.high[along], VekHeightPatches::kUneven);
  Cell low{cell.low, cell.high, {}}, high = low;
  low.high[along] = high.low[along] = middle;
  const size_t first = d == 0 ? 3 : 0, last = d == 0 ? 1 : 2;  // the sides that are not cut
  int ends[2] = {};
  Side halves[2][2];
  for (const int end : {0, 1}) {  // the sides that are cut
    const size_t k = d == 0 ? (end == 0 ? 0 : 2) : end == 0 ? 3 : 1;
    const Side& side = *cell.sides[k];
    size_t cut = 0;
    while (cut < side.roots.size() && roots_[static_cast<size_t>(side.roots[cut])].x[along] < middle) ++cut;
    const long at = static_cast<long>(cut);
    halves[end][0] = {{side.roots.begin(), side.roots.begin() + at}, {side.parts.begin(), side.parts.begin() + at + 1}};
    halves[end][1] = {{side.roots.begin() + at, side.roots.end()}, {side.parts.begin() + at, side.parts.end()}};
    low.sides[k] = &halves[end][0], high.sides[k] = &halves[end][1], ends[end] = side.parts[cut];
  }
  double line[kMostCoefficients];
  for (int k = 0; k <= trace.degree[a]; ++k) line[k] = right[k * (d == 0 ? 1 : row)];
  const Side cut =
      MakeSide(d, middle, cell.low[1 - along], cell.high[1 - along], line, trace.degree[a], ends[0], ends[1]);
  low.sides[first] = cell.sides[first], low.sides[last] = high.sides[first] = &cut, high.sides[last] = cell.sides[last];
  Halve(trace, low, left, depth + 1), Halve(trace, high, right, depth + 1);
}

// All sides of a cell may be level.
void VekSectionLines::SampleBesideSides(const Cell& cell) {
  const Place middle = VekLerp(cell.low, cell.high, 0.5);
  for (const size_t k : {0, 1, 2, 3}) {
    const Side& side = *cell.sides[k];
    const size_t f = k % 2 == 0 ? 1 : 0, a = 1 - f;
    Place x;
    x[f] = k == 1 || k == 2 ? cell.high[f] : cell.low[f];
    for (size_t i = 0; i < side.parts.size(); ++i) {
      if (IsSeen(side.parts[i])) continue;
      const auto getEnd = [&](size_t root) { return roots_[static_cast<size_t>(side.roots[root])].x[a]; };
      x[a] = 0.5 * ((i == 0 ? cell.low[a] : getEnd(i - 1)) + (i == side.roots.size() ? cell.high[a] : getEnd(i)));
      constexpr double kInside = 0.3;
      const Place inside = VekLerp(x, middle, kInside);
      Sample(side.parts[i], inside, heights_.Eval(inside));
    }
  }
}

// Draws the lines between the places at which the sides of a cell are passed.
void VekSectionLines::Connect(const Trace& trace, const Cell& cell, const double* b, const bool isSteady[2]) {
  std::vector<int> roots, parts;  // around the cell; each part follows its root
  for (const size_t k : {0, 1, 2, 3}) {
    const Side& side = *cell.sides[k];
    const size_t last = side.roots.size() - 1;
    for (size_t i = 0; i <= last && !side.roots.empty(); ++i)
      roots.push_back(side.roots[k < 2 ? i : last - i]), parts.push_back(side.parts[k < 2 ? i + 1 : last - i]);
  }
  const size_t n = roots.size();
  const auto add = [&](size_t i, size_t k, int along) {
    const int right = parts[i], left = parts[(i + n - 1) % n];
    Unite(right, parts[(k + n - 1) % n]), Unite(left, parts[k]);
    AddChord(trace, cell, b, along, roots[i], roots[k], right, left);
  };
  if (isSteady[0] || isSteady[1] || cell.across >= 0) {  // one way through for each value of the other parameter
    const size_t across = isSteady[0] || (!isSteady[1] && cell.across == 0) ? 1 : 0;
    std::vector<size_t> sorted(n);
    std::iota(sorted.begin(), sorted.end(), size_t(0));
    const auto getPlace = [&](size_t i) { return roots_[static_cast<size_t>(roots[i])].x; };
    std::ranges::sort(sorted, {},
                      [&](size_t i) { return std::tuple(cell.IsBehindCrest(getPlace(i)), getPlace(i)[across], i); });
    bool isSound = n % 2 == 0;  // rounding may exchange places that are one, or leave one out
    for (size_t i = 0; i < n && isSound; i += 2) isSound &= (sorted[i] + sorted[i + 1]) % 2 == 1;
    for (size_t i = 0; i < n && isSound; i += 2) {
      const auto [from, to] = std::minmax(sorted[i], sorted[i + 1]);
      const Place x = getPlace(from), y = getPlace(to);
      const bool isBoth = isSteady[0] && isSteady[1];
      add(from, to, isBoth ? (std::abs(y[0] - x[0]) > std::abs(y[1] - x[1]) ? 0 : 1) : static_cast<int>(across));
    }
    if (isSound) return;
  }
  // What has the other sign than the middle is cut off.
  double line[kMostCoefficients];
  VekBernstein::FixInPatch(b, trace.degree, 1, 0.5, line);
  const int middle = VekBernstein::Eval(line, trace.degree[0], 0.5) >= 0 ? 1 : -1;
  for (size_t i = 0; i < n; ++i)
    if (GetSign(parts[i]) != middle) add(i, (i + 1) % n, -1);
}

void VekSectionLines::AddChord(const Trace& trace, const Cell& cell, const double* b, int along, int from, int to,
                               int right, int left) {
  const int chord = static_cast<int>(chords_.size());
  for (const int end : {from, to}) {
    Root& root = roots_[static_cast<size_t>(end)];
    root.chords[root.chords[0] < 0 ? 0 : 1] = chord;
  }
  chords_.push_back({{from, to}, {right, left}, {}});
  if (along < 0) return;
  Root &start = roots_[static_cast<size_t>(from)], &end = roots_[static_cast<size_t>(to)];
  for (Root* const root : {&start, &end})
    if (!root->spot) root->spot = heights_.EvalSpot(root->x);
  Bend(trace, cell, b, along, {start.x, *start.spot, start.isEnd}, {end.x, *end.spot, end.isEnd}, 0,
       chords_.back().places);
  const std::vector<Place>& places = chords_.back().places;
  if (!start.isEnd || !end.isEnd || places.empty()) return;
  // All that is seen of what it cuts off may be level sides.
  const size_t a = static_cast<size_t>(along), across = 1 - a;
  const Place& top = places[places.size() / 2];
  double sides[2] = {cell.low[across], cell.high[across]};
  if (cell.across >= 0) sides[cell.IsBehindCrest(top) ? 0 : 1] = std::lerp(sides[0], sides[1], cell.GetCrest(top[a]));
  for (const double side : sides) {
    Place x = top;
    x[across] = 0.5 * (top[across] + side);
    const double height = heights_.Eval(x);
    for (const int part : {right, left}) Sample(part, x, height);
  }
}

// Adds what lies between two places of a line, for each value of a parameter.
void VekSectionLines::Bend(const Trace& trace, const Cell& cell, const double* b, int along, const Stop& from,
                           const Stop& to, int depth, std::vector<Place>& places) const {
  constexpr int kDeepestBend = 12;
  constexpr double kSag = 30, kNear = 100;       // in resolutions
  constexpr double kBend = 0.05, kTurn = 0.002;  // of the distance
  // Mostly its directions at both ends show that it is straight, and passes its parameters evenly.
  const auto isClear = [&] {
    constexpr double kSlight = 0.05, kEven = 0.16;  // a sine; of the change
    const VekMathVector way = to.spot.point - from.spot.point;
    const double square = way * way, first = from.spot.way * way, last = to.spot.way * way;
    return cell.across < 0 && !from.isEnd && !to.isEnd && first * last > 0 &&
           std::min(first * first, last * last) > (1 - kSlight * kSlight) * square &&
           std::max(std::abs(to.spot.step[0] - from.spot.step[0]), std::abs(to.spot.step[1] - from.spot.step[1])) *
                   std::sqrt(square) <=
               kEven * std::abs(to.x[static_cast<size_t>(along)] - from.x[static_cast<size_t>(along)]);
  };
  if (depth == kDeepestBend || (depth > 0 && isClear())) return;
  const size_t a = static_cast<size_t>(along), across = 1 - a;
  Place x;
  x[a] = 0.5 * (from.x[a] + to.x[a]);
  const double s = (x[a] - cell.low[a]) / (cell.high[a] - cell.low[a]);
  const int n = trace.degree[across];
  double line[kMostCoefficients];
  VekBernstein::FixInPatch(b, trace.degree, along, s, line);
  double low = 0, high = 1;
  if (cell.across >= 0) (cell.IsBehindCrest(from.x) ? low : high) = cell.GetCrest(x[a]);
  const double ends[2] = {VekBernstein::Eval(line, n, low), VekBernstein::Eval(line, n, high)};
  const bool isLow = std::abs(ends[0]) <= trace.noise, isHigh = std::abs(ends[1]) <= trace.noise;
  const double zero = !isLow && !isHigh && (ends[0] < 0) != (ends[1] < 0)
                          ? VekBernstein::FindZero(line, n, low, high, 0)
                      : std::abs(ends[0]) <= std::abs(ends[1]) ? low
                                                               : high;
  x[across] = std::lerp(cell.low[across], cell.high[across], zero);
  const VekHeightPatches::Spot middle = heights_.EvalSpot(x);
  const VekMathVector way = to.spot.point - from.spot.point, half = middle.point - from.spot.point;
  const double length = way.Norm(), share = length > 0 ? std::clamp((half * way) / (length * length), 0., 1.) : 0;
  const double sag = (half - share * way).Norm();
  // Beside a level side it may turn within a short way.
  const bool isStraight = from.isEnd || to.isEnd
                              ? sag <= kTurn * length || length <= kNear * resolution_
                              : sag <= std::max(kSag * resolution_, cell.across < 0 ? kBend * length : 0);
  // A slim section may turn within a short part of the way.
  const auto turns = [&] {
    constexpr double kShort = 10, kStraight = 0.9;  // in resolutions; the cosine between a line and its chord
    const double first = from.spot.way * way, last = to.spot.way * way;
    if (length <= kShort * resolution_ || first == 0 || last == 0) return false;
    const double cosine = std::min(std::abs(first), std::abs(last)) / length;
    // Beside the tip of a long line it turns by more than its sag shows.
    constexpr double kSlight = 0.05, kEven = 8;  // sines; an even bend has half of this
    const bool isTip = std::sqrt(std::max(1 - cosine * cosine, 0.)) > kSlight + kEven * sag / length;
    return (first < 0) != (last < 0) || cosine < kStraight || isTip;
  };
  // Beside a pole the longitude changes within a short way, and on endless surfaces where they begin.
  const auto isUneven = [&] {
    constexpr double kClear = 0.01, kMuch = 0.3, kLeast = 0.05;  // in pieces; of the change; of the length
    if (sag > resolution_ && std::min(share, 1 - share) < kLeast) return true;
    const double change = std::abs(to.x[across] - from.x[across]),
                 aside = std::abs(x[across] - std::lerp(from.x[across], to.x[across], share));
    return aside > std::max(kClear, kMuch * change);
  };
  if (depth > 0 && (!(length > 0) || (isStraight && !turns() && !isUneven()))) return;  // it may return to a pole
  Bend(trace, cell, b, along, from, {x, middle, false}, depth + 1, places);
  places.push_back(x);
  Bend(trace, cell, b, along, {x, middle, false}, to, depth + 1, places);
}

// --- What can be seen

// Parts go on where a closed surface begins.
void VekSectionLines::UniteAcrossSeams() {
  for (const int fixed : {0, 1}) {
    if (!isClosed_[fixed]) continue;
    for (int piece = 0; piece < n_[1 - fixed]; ++piece) {
      const auto low = sides_.find({fixed, 0, piece}), high = sides_.find({fixed, n_[fixed], piece});
      if (low == sides_.end() || high == sides_.end()) continue;
      const std::vector<int>&parts = low->second.parts, &others = high->second.parts;
      if (parts.size() != others.size() || GetSign(parts[0]) != GetSign(others[0])) continue;  // rounding
      for (size_t i = 0; i < parts.size(); ++i) Unite(parts[i], others[i]);
    }
  }
}

// Counts parts that cannot be seen to those around them.
void VekSectionLines::HideParts() {
  std::map<int, std::vector<int>> small;  // their chords
  for (size_t i = 0; i < chords_.size(); ++i)
    for (const int side : chords_[i].parts)
      if (const int part = Find(side); !IsSeen(part)) small[part].push_back(static_cast<int>(i));
  std::vector<std::pair<double, int>> sorted;
  for (const auto& [part, chords] : small) sorted.emplace_back(parts_[static_cast<size_t>(part)].depth, part);
  std::sort(sorted.begin(), sorted.end());
  for (size_t k = 0; k < sorted.size(); ++k) {
    const int part = sorted[k].second;
    if (Find(part) != part || !IsHidden(part, small[part])) continue;
    Part& own = parts_[static_cast<size_t>(part)];
    if (own.depth > std::max(own.level, 0.)) dips_.push_back(own.deepest);
    own.sign = -own.sign;
    std::vector<int> chords = std::move(small[part]);
    for (const int chord : std::vector<int>(chords))
      for (const int side : chords_[static_cast<size_t>(chord)].parts) {
        const int other = Find(side);
        if (other == Find(part)) continue;
        if (const auto at = small.find(other); at != small.end())
          chords.insert(chords.end(), at->second.begin(), at->second.end());
        Unite(part, other);
      }
    const int whole = Find(part);
    std::erase_if(chords, [&](int chord) { return !IsTold(chord); });
    if (IsSeen(whole)) continue;
    small[whole] = std::move(chords);
    sorted.emplace_back(parts_[static_cast<size_t>(whole)].depth, whole);
  }
}

// Or misses it by a hair, beside a part with that depth.
bool VekSectionLines::IsAtCrossing(int root, double depth) const {
  const Place& end = roots_[static_cast<size_t>(root)].x;
  return std::ranges::any_of(
      saddles_, [&](const Place& saddle) { return heights_.KeepsWithin(heights_.GetMiss(depth), saddle, end); });
}

// Whether a part of the surface on one side of the plane hardly leaves it: nowhere, in a strip too thin for two lines,
// or so little that the surface is as level far around it. Typed with fewer decimals, that may not leave it at all.
bool VekSectionLines::IsHidden(int part, const std::vector<int>& chords) const {
  if (chords.empty()) return false;
  const Part& own = parts_[static_cast<size_t>(part)];
  constexpr double kAsMuch = 1.5;  // as what counts as level beside it
  const bool isFlat = heights_.GetCutter().GetKind() == VekCuttingSurface::Flat;
  if (own.depth <= std::max(isFlat ? heights_.GetLeast() : heights_.GetLevel(), kAsMuch * own.level)) return true;
  Place x = own.deepest, along, across;
  if (!heights_.GetSteps(x, {1, 0}, along, across)) {  // in a tip
    constexpr double kBeside = 0.05;                   // in pieces
    for (const size_t d : {0, 1}) x[d] = std::clamp(x[d], kBeside, n_[d] - kBeside);
    if (!heights_.GetSteps(x, {1, 0}, along, across)) return false;
  }
  constexpr int kDirections = 8;
  constexpr double kAround = 3;  // times as far
  Place ways[kDirections];
  for (int i = 0; i < kDirections; ++i) ways[i] = VekHeightPatches::Turn(along, across, i * VekPI / kDirections);
  const auto isBesideCrossing = [&](int chord) {
    return std::ranges::any_of(chords_[static_cast<size_t>(chord)].ends,
                               [&](int root) { return IsAtCrossing(root, own.depth); });
  };
  // A tip that was typed beside the plane counts as in it: so do the heights around it.
  const double height = heights_.Eval(x), told = own.sign * own.depth,
               level = own.isInTip && height * told < 0 ? height - told : 0;
  const VekHeightPatches::Strip strip = heights_.MeasureStrip(x, ways, kAround, level);
  const auto isDeep = [&](int chord) {  // between its ends, or its middle, and the other shore
    const Chord& c = chords_[static_cast<size_t>(chord)];
    std::vector<Place> places = {roots_[static_cast<size_t>(c.ends[0])].x};
    places.insert(places.end(), c.places.begin(), c.places.end());
    places.push_back(roots_[static_cast<size_t>(c.ends[1])].x);
    return std::ranges::all_of(std::array{size_t{0}, places.size() / 2, places.size() - 1}, [&](size_t i) {
      const Place &from = places[i], &next = i > 0 ? places[i - 1] : places[1];
      heights_.GetSteps(from, heights_.GetWay(from, next, from), along, across);
      return std::ranges::any_of(std::array{-1, 1}, [&](int side) {
        const Place middle = heights_.GoOnBehindSeam(from, across, side * strip.half);
        return own.sign * heights_.Eval(middle) >= own.depth - heights_.GetLeast();
      });
    });
  };
  if (isSmooth_ && strip.width <= heights_.GetNarrow() && (!strip.isOnBorder || strip.height <= resolution_))
    return true;
  if (strip.around > resolution_) return false;
  if (isFlat) return std::ranges::none_of(chords, isBesideCrossing);
  return !heights_.IsExact() && !std::ranges::all_of(chords, isDeep);  // what was typed dips unevenly
}
