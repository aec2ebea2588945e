#include "VekSectionBySigns.h"

#include <algorithm>
#include <cmath>

#include "VekMathBernsteinKernel.h"
#include "VekMathInterruption.h"
#include "VekSurLimits.h"

static constexpr int kMostCoefficients = VekBernstein::kMaxDegree + 1;
static constexpr double kThin = 30;  // in resolutions: lines that run so close beside a contact are one with it

VekSectionBySigns::VekSectionBySigns(const VekNurbsSurface& surface, const VekSurLimits& limits,
                                     const VekMathPlane& plane, double resolution, bool cutsBorders)
    : heights_(surface, limits, plane, resolution),
      resolution_(resolution),
      noise_(heights_.GetNoise()),
      cutsBorders_(cutsBorders) {
  const size_t nU = heights_.GetPieces(0).size(), nV = heights_.GetPieces(1).size(),
               size = static_cast<size_t>((heights_.GetDegree(0) + 1) * (heights_.GetDegree(1) + 1));
  if (nU == 0 || nV == 0) return;
  end_ = {static_cast<double>(nU), static_cast<double>(nV)};
  isGround_.resize(nU * nV), sizes_.resize(nU * nV);
  halves_.assign(2 * kLevels + 2, std::vector<double>(2 * size));
  for (size_t i = 0; i < nU; ++i)
    for (size_t j = 0; j < nV; ++j) {
      if (!heights_.MayReachPlane(static_cast<int>(i), static_cast<int>(j))) continue;
      std::copy_n(heights_.Get(static_cast<int>(i), static_cast<int>(j)), size, halves_[0].begin());
      const Grid u = static_cast<Grid>(i) * kPiece, v = static_cast<Grid>(j) * kPiece;
      Halve({{u, v}, {u + kPiece, v + kPiece}, Passed, {}, {}}, 0);
    }
  FindBorders();
  Link();
  EndAtKnots();
  FollowChains();
  FindContacts();
  if (touchesAlongCrest_) return;
  EndOnOthers();
  FollowGround();
}

// --- Cells

// The distance in a cell: its bounds, those of its growth from one coefficient to the next, and of its second
// derivatives, all over the cell as a whole.
struct VekSectionBySigns::Shape {
  double low, high, growth[2][2], bend[3][2];  // by u; by v; mixed
  bool hasPlainSides;                          // along none it changes its sign twice

  bool IsSteady(int d, double noise) const { return growth[d][0] > noise || growth[d][1] < -noise; }
  double GetMostBend(int d) const { return std::max(-bend[d][0], bend[d][1]); }
};

// How often coefficients change their sides; those within rounding count as above.
static int CountChanges(const double* b, int n, int step, double noise) {
  int changes = 0;
  for (int i = 0; i < n; ++i) changes += (b[i * step] >= -noise) != (b[(i + 1) * step] >= -noise);
  return changes;
}

VekSectionBySigns::Shape VekSectionBySigns::MeasureShape(const Cell&, const double* b) const {
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), row = q + 1;
  Shape shape;
  const auto [low, high] = std::minmax_element(b, b + (p + 1) * row);
  shape.low = *low, shape.high = *high;
  for (auto* bounds : {shape.growth[0], shape.growth[1], shape.bend[0], shape.bend[1], shape.bend[2]})
    bounds[0] = INFINITY, bounds[1] = -INFINITY;
  const auto add = [](double* bounds, double x) {
    bounds[0] = std::min(bounds[0], x), bounds[1] = std::max(bounds[1], x);
  };
  for (int i = 0; i <= p; ++i)
    for (int j = 0; j <= q; ++j) {
      const double* const c = b + i * row + j;
      if (i < p) add(shape.growth[0], c[row] - c[0]);
      if (j < q) add(shape.growth[1], c[1] - c[0]);
      if (i + 1 < p) add(shape.bend[0], p * (p - 1) * (c[2 * row] - 2 * c[row] + c[0]));
      if (j + 1 < q) add(shape.bend[1], q * (q - 1) * (c[2] - 2 * c[1] + c[0]));
      if (i < p && j < q) add(shape.bend[2], p * q * (c[row + 1] - c[row] - c[1] + c[0]));
    }
  if (p == 1) shape.bend[0][0] = shape.bend[0][1] = 0;
  if (q == 1) shape.bend[1][0] = shape.bend[1][1] = 0;
  shape.hasPlainSides = CountChanges(b, q, 1, noise_) < 2 && CountChanges(b + p * row, q, 1, noise_) < 2 &&
                        CountChanges(b, p, row, noise_) < 2 && CountChanges(b + q, p, row, noise_) < 2;
  return shape;
}

// The lengths of a patch along u and v.
const VekSectionBySigns::Place& VekSectionBySigns::GetSizes(int i, int j) {
  Place& size = sizes_[static_cast<size_t>(i) * heights_.GetPieces(1).size() + static_cast<size_t>(j)];
  if (size[0] > 0) return size;
  size = {resolution_, resolution_};
  VekMathPoint places[3][3];
  for (int a = 0; a < 3; ++a)
    for (int b = 0; b < 3; ++b) places[a][b] = heights_.EvalPoint({i + 0.499999 * a, j + 0.499999 * b});
  for (int k = 0; k < 3; ++k) {
    size[0] = std::max(size[0], places[0][k].DistanceTo(places[1][k]) + places[1][k].DistanceTo(places[2][k]));
    size[1] = std::max(size[1], places[k][0].DistanceTo(places[k][1]) + places[k][1].DistanceTo(places[k][2]));
  }
  return size;
}

// Whether a patch keeps within the resolution. Its coefficients may lie farther off than itself.
bool VekSectionBySigns::IsGround(const double* b, int depth) const {
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), row = q + 1, size = (p + 1) * row;
  const auto isNear = [&](double x) { return std::abs(x) <= resolution_; };
  if (!isNear(b[0]) || !isNear(b[q]) || !isNear(b[p * row]) || !isNear(b[size - 1])) return false;
  if (std::all_of(b, b + size, isNear)) return true;
  if (depth == 0) return false;
  std::vector<double> halves(2 * static_cast<size_t>(size));
  double line[kMostCoefficients], parts[2][kMostCoefficients];
  const int d = depth % 2, n = heights_.GetDegree(d), step = d == 0 ? row : 1, across = d == 0 ? 1 : row;
  for (int k = 0; k <= heights_.GetDegree(1 - d); ++k) {
    for (int i = 0; i <= n; ++i) line[i] = b[k * across + i * step];
    VekBernstein::Split(line, n, 0.5, parts[0], parts[1]);
    for (int h = 0; h < 2; ++h)
      for (int i = 0; i <= n; ++i) halves[static_cast<size_t>(h * size + k * across + i * step)] = parts[h][i];
  }
  return IsGround(halves.data(), depth - 1) && IsGround(halves.data() + size, depth - 1);
}

// Whether a patch is much flatter than those around it: else the surface only comes near the plane there.
bool VekSectionBySigns::IsFlatter(const int patch[2], double height) const {
  if (height <= heights_.GetHair()) return true;
  constexpr double kFlat = 0.1;
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), size = (p + 1) * (q + 1);
  int neighbours = 0, flat = 0;
  for (const int d : {0, 1})
    for (const int step : {-1, 1}) {
      int next[2] = {patch[0], patch[1]};
      next[d] += step;
      if (next[d] < 0 || next[d] >= static_cast<int>(end_[static_cast<size_t>(d)])) continue;
      const double* const b = heights_.Get(next[0], next[1]);
      const auto [low, high] = std::minmax_element(b, b + size);
      ++neighbours;
      // Another part of the same ground, or ground that leads away.
      flat += (std::abs(*low) <= resolution_ && std::abs(*high) <= resolution_) || height <= kFlat * (*high - *low);
    }
  return flat == neighbours;
}

// Where two lines cross in a cell, or miss each other by a hair: then rounding has torn them apart.
std::optional<VekSectionBySigns::Place> VekSectionBySigns::FindCrossing(const Shape& shape, const double* b) const {
  const auto least = [](const double* bounds) {  // of the absolute value
    return bounds[0] > 0 ? bounds[0] : bounds[1] < 0 ? -bounds[1] : 0;
  };
  const double mixed = least(shape.bend[2]);
  const bool isSaddle = shape.bend[0][0] * shape.bend[1][1] < 0 || shape.bend[0][1] * shape.bend[1][0] < 0
                            ? least(shape.bend[0]) * least(shape.bend[1]) > 0 || mixed > 0
                            : shape.GetMostBend(0) * shape.GetMostBend(1) < mixed * mixed;
  if (!isSaddle) return {};
  // The place where the distance stands still, by steps from the middle.
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), row = q + 1;
  double s[2] = {0.5, 0.5}, value = 0;
  for (int n = 0; n < 8; ++n) {
    double f[kMostCoefficients], slope[kMostCoefficients], bend[kMostCoefficients], u[3], v[3], w[3];
    for (int i = 0; i <= p; ++i) {
      double jet[3];
      VekBernstein::EvalTwoDerivatives(b + i * row, q, s[1], jet);
      f[i] = jet[0], slope[i] = jet[1], bend[i] = jet[2];
    }
    VekBernstein::EvalTwoDerivatives(f, p, s[0], u), VekBernstein::EvalTwoDerivatives(slope, p, s[0], v);
    VekBernstein::EvalTwoDerivatives(bend, p, s[0], w);
    const double det = u[2] * w[0] - v[1] * v[1];
    value = u[0];
    if (det == 0) return {};
    s[0] -= (w[0] * u[1] - v[1] * v[0]) / det, s[1] -= (u[2] * v[0] - v[1] * u[1]) / det;
    if (!(std::abs(s[0] - 0.5) < 1 && std::abs(s[1] - 0.5) < 1)) return {};
  }
  constexpr double kHair = 0.01;  // in resolutions
  constexpr double kOutside = 1e-6;
  if (std::max(std::abs(s[0] - 0.5), std::abs(s[1] - 0.5)) > 0.5 + kOutside) return {};
  if (!(std::abs(value) <= kHair * resolution_)) return {};
  return Place{std::clamp(s[0], 0., 1.), std::clamp(s[1], 0., 1.)};
}

void VekSectionBySigns::Halve(Cell cell, int depth) {
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), row = q + 1, size = (p + 1) * row;
  const double* const b = halves_[static_cast<size_t>(depth)].data();
  const auto [lowest, highest] = std::minmax_element(b, b + size);
  if (*lowest > resolution_ || *highest < -resolution_) return;
  const int patch[2] = {static_cast<int>(cell.low[0] / kPiece), static_cast<int>(cell.low[1] / kPiece)};
  if (depth == 0 && IsGround(b, 4) && IsFlatter(patch, *highest - *lowest)) {
    cell.kind = Ground;
    isGround_[static_cast<size_t>(patch[0]) * heights_.GetPieces(1).size() + static_cast<size_t>(patch[1])] = 1;
    cells_.push_back(cell);
    return;
  }
  const Shape shape = MeasureShape(cell, b);
  const bool isOneSided = shape.low >= -noise_ || shape.high < -noise_;
  for (const int d : {0, 1}) cell.isSteady[d] = shape.IsSteady(d, 2 * noise_);
  const auto keep = [&](CellKind kind) { cell.kind = kind, cells_.push_back(cell); };
  if (cell.isSteady[0] || cell.isSteady[1]) {
    if (isOneSided) return;
    if (shape.hasPlainSides) return keep(Passed);
  }
  const Place& sizes = GetSizes(patch[0], patch[1]);
  const Grid width[2] = {cell.high[0] - cell.low[0], cell.high[1] - cell.low[1]};
  double lengths[2];
  for (const int d : {0, 1}) lengths[d] = sizes[static_cast<size_t>(d)] * static_cast<double>(width[d]) / kPiece;
  const double most = std::max(-shape.low, shape.high), wrong = isOneSided ? 0 : std::min(-shape.low, shape.high),
               side = shape.high > -shape.low ? 1 : -1;
  // How much it bends away from the plane.
  const auto leastBend = [&](int d) { return side > 0 ? shape.bend[d][0] : -shape.bend[d][1]; };
  const auto mostBend = [&](int d) { return side > 0 ? shape.bend[d][1] : -shape.bend[d][0]; };
  constexpr double kTiny = 0.5;  // in resolutions
  const bool isTiny[2] = {lengths[0] < kTiny * resolution_, lengths[1] < kTiny * resolution_};
  const bool isLeast = (isTiny[0] && isTiny[1]) || depth >= 2 * kLevels;
  if (!cell.isSteady[0] && !cell.isSteady[1]) {
    if ((isOneSided || (shape.high <= noise_ && shape.hasPlainSides)) &&
        (mostBend(0) < -2 * noise_ || mostBend(1) < -2 * noise_)) {  // it comes nearest on a border
      if (!isOneSided) keep(Passed);
      return;
    }
    double bend = 0;  // by the length
    for (const int d : {0, 1}) bend = std::max(bend, leastBend(d) / (lengths[d] * lengths[d]));
    const double reach = kThin * resolution_;
    const double mixed = shape.GetMostBend(2);
    const bool isCup = leastBend(0) > 0 && leastBend(1) > 0 && leastBend(0) * leastBend(1) > mixed * mixed;
    if (wrong <= 0.5 * bend * reach * reach && (most <= 2 * resolution_ || isCup || isLeast)) return keep(Valley);
    if (isOneSided && (most <= 2 * resolution_ || isLeast)) return keep(Valley);
    if (!isOneSided && most <= 2 * resolution_) cell.still = FindCrossing(shape, b);
    if (cell.still) return keep(Knot);
  }
  if (most <= heights_.GetHair()) return keep(isOneSided ? Valley : Knot);  // its corners tell all that can be known
  if (isLeast) return keep(isOneSided ? Valley : Knot);
  // Long slim cells follow flat lines.
  if (!isOneSided && (isTiny[0] || isTiny[1]) && shape.hasPlainSides) return keep(Passed);
  int d = shape.GetMostBend(0) > shape.GetMostBend(1) ? 0 : 1;
  // Where neither direction bends much more, cells stay about square.
  const auto [less, more] = std::minmax(shape.GetMostBend(0), shape.GetMostBend(1));
  if (more < 4 * less && less > heights_.GetHair()) d = lengths[0] >= lengths[1] ? 0 : 1;
  if (isTiny[d] || width[d] == 1) d = 1 - d;
  if (depth % 64 == 0) VekMathInterruption::Check();
  std::vector<double>& next = halves_[static_cast<size_t>(depth + 1)];
  double *const left = next.data(), *const right = left + size;
  double line[kMostCoefficients], parts[2][kMostCoefficients];
  const int n = heights_.GetDegree(d), step = d == 0 ? row : 1, across = d == 0 ? 1 : row;
  for (int k = 0; k <= heights_.GetDegree(1 - d); ++k) {
    for (int i = 0; i <= n; ++i) line[i] = b[k * across + i * step];
    VekBernstein::Split(line, n, 0.5, parts[0], parts[1]);
    for (int i = 0; i <= n; ++i) left[k * across + i * step] = parts[0][i], right[k * across + i * step] = parts[1][i];
  }
  const Grid middle = (cell.low[d] + cell.high[d]) / 2;
  Cell half = cell;
  half.high[d] = middle;
  Halve(half, depth + 1);
  std::copy_n(right, size, left);
  half = cell, half.low[d] = middle;
  Halve(half, depth + 1);
}

// --- Lines between cells

int VekSectionBySigns::GetSign(int fixed, size_t corner) {
  signed char& sign = sides_[fixed].signs[corner];
  const Corner& c = sides_[fixed].corners[corner];
  Place x;
  x[static_cast<size_t>(fixed)] = static_cast<double>(c.line) / kPiece;
  x[static_cast<size_t>(1 - fixed)] = static_cast<double>(c.at) / kPiece;
  if (sign == 0) sign = Eval(x) >= -noise_ ? 1 : -1;
  return sign;
}

// Where coefficients with different signs at s0 and s1 change it. A surface that has left the plane by nothing but
// rounding before it goes through leaves it at the end.
static double FindChange(const double* b, int n, double s0, double s1, double noise) {
  const bool isAbove = VekBernstein::Eval(b, n, s0) >= -noise;
  double low = s0, high = s1;
  constexpr int kSteps = 48;
  for (int i = 0; i < kSteps; ++i) {
    const double middle = 0.5 * (low + high);
    ((VekBernstein::Eval(b, n, middle) >= -noise) == isAbove ? low : high) = middle;
  }
  const double end = isAbove ? s0 : s1;
  const auto isNothing = [&](double s) { return std::abs(VekBernstein::Eval(b, n, s)) <= noise; };
  return isNothing(end) && isNothing(0.5 * (end + low)) ? end : low;
}

int VekSectionBySigns::FindRoot(int fixed, size_t corner) {
  Sides& sides = sides_[fixed];
  if (sides.roots[corner] >= 0) return sides.roots[corner];
  const Corner &from = sides.corners[corner], &to = sides.corners[corner + 1];
  const int piece = static_cast<int>(from.at / kPiece);
  double b[kMostCoefficients];
  const double line = static_cast<double>(from.line) / kPiece, s0 = static_cast<double>(from.at) / kPiece - piece,
               s1 = static_cast<double>(to.at) / kPiece - piece;
  heights_.EvalLine(fixed, line, piece, b);
  Root root;
  root.x[static_cast<size_t>(fixed)] = line;
  root.x[static_cast<size_t>(1 - fixed)] = piece + FindChange(b, heights_.GetDegree(1 - fixed), s0, s1, noise_);
  roots_.push_back(root);
  return sides.roots[corner] = static_cast<int>(roots_.size()) - 1;
}

// Finds the corners on the sides of all cells, the places where these sides are crossed, and the chords between them.
void VekSectionBySigns::Link() {
  for (const int fixed : {0, 1}) {
    Sides& sides = sides_[fixed];
    sides.corners.reserve(4 * cells_.size());
    for (const Cell& cell : cells_)
      for (const Grid line : {cell.low[fixed], cell.high[fixed]})
        for (const Grid at : {cell.low[1 - fixed], cell.high[1 - fixed]}) sides.corners.push_back({line, at});
    std::sort(sides.corners.begin(), sides.corners.end());
    sides.corners.erase(std::unique(sides.corners.begin(), sides.corners.end()), sides.corners.end());
    sides.signs.assign(sides.corners.size(), 0), sides.roots.assign(sides.corners.size(), -1);
    sides.owners.assign(sides.corners.size(), {-1, -1});
  }
  std::vector<int> roots, signs;
  for (size_t c = 0; c < cells_.size(); ++c) {
    const Cell cell = cells_[c];
    roots.clear(), signs.clear();
    // Around the cell: along its low side in v, its high side in u, and back.
    for (int side = 0; side < 4; ++side) {
      const int fixed = side % 2 == 0 ? 1 : 0;
      const bool isBack = side >= 2;
      const Grid line = side == 0 || side == 3 ? cell.low[fixed] : cell.high[fixed];
      Sides& sides = sides_[fixed];
      const auto first = static_cast<size_t>(
          std::lower_bound(sides.corners.begin(), sides.corners.end(), Corner{line, cell.low[1 - fixed]}) -
          sides.corners.begin());
      size_t last = first;
      while (sides.corners[last].at != cell.high[1 - fixed]) ++last;
      for (size_t k = 0; k < last - first; ++k) {
        const size_t at = isBack ? last - 1 - k : first + k;
        if (cell.kind != Passed) sides.owners[at][side == 1 || side == 2 ? 0 : 1] = static_cast<int>(c);
        const int a = GetSign(fixed, at), b = GetSign(fixed, at + 1);
        if (a == b) continue;
        roots.push_back(FindRoot(fixed, at)), signs.push_back(isBack ? a : b);  // after it
      }
    }
    if (!roots.empty() && cell.kind != Ground) Connect(static_cast<int>(c), roots, signs);
  }
}

void VekSectionBySigns::Connect(int cell, const std::vector<int>& roots, const std::vector<int>& signs) {
  const auto add = [&](int a, int b) {
    const int chord = static_cast<int>(chords_.size());
    chords_.push_back({{a, b}, cell});
    for (const int end : {a, b}) {
      Root& root = roots_[static_cast<size_t>(end)];
      root.chords[root.chords[0] < 0 ? 0 : 1] = chord;
    }
  };
  const size_t n = roots.size();
  if (n == 2) return add(roots[0], roots[1]);
  const Cell& c = cells_[static_cast<size_t>(cell)];
  if (c.isSteady[0] || c.isSteady[1]) {  // one way through for each value of the other parameter
    const size_t along = c.isSteady[0] ? 1 : 0;
    std::vector<int> sorted = roots;
    std::sort(sorted.begin(), sorted.end(), [&](int a, int b) {
      return roots_[static_cast<size_t>(a)].x[along] < roots_[static_cast<size_t>(b)].x[along];
    });
    for (size_t i = 0; i + 1 < n; i += 2) add(sorted[i], sorted[i + 1]);
    return;
  }
  // What has the other sign than the middle is cut off.
  const Place centre{0.5 * static_cast<double>(c.low[0] + c.high[0]) / kPiece,
                     0.5 * static_cast<double>(c.low[1] + c.high[1]) / kPiece};
  const int middle = Eval(centre) >= -noise_ ? 1 : -1;
  for (size_t i = 0; i < n; ++i)
    if (signs[i] != middle) add(roots[i], roots[(i + 1) % n]);
}

VekSectionBySigns::Place VekSectionBySigns::GetStill(const Cell& cell) const {
  Place x;
  for (const size_t d : {0, 1})
    x[d] = std::lerp(static_cast<double>(cell.low[d]), static_cast<double>(cell.high[d]), (*cell.still)[d]) / kPiece;
  return x;
}

// Lets all lines that enter a group of cells in which lines cross end in one place there.
void VekSectionBySigns::EndAtKnots() {
  std::vector<std::vector<int>> next(cells_.size()), inside(cells_.size());
  for (size_t i = 0; i < chords_.size(); ++i)
    inside[static_cast<size_t>(chords_[i].cell)].push_back(static_cast<int>(i));
  const auto isKnot = [&](int cell) {  // rounding may make a valley of a part of one
    return cell >= 0 && cells_[static_cast<size_t>(cell)].kind != Passed && !inside[static_cast<size_t>(cell)].empty();
  };
  for (const Sides& sides : sides_)
    for (const auto& [a, b] : sides.owners)
      if (isKnot(a) && isKnot(b)) next[static_cast<size_t>(a)].push_back(b), next[static_cast<size_t>(b)].push_back(a);
  std::vector<char> isSeen(cells_.size());
  for (size_t c = 0; c < cells_.size(); ++c) {
    if (!isKnot(static_cast<int>(c)) || isSeen[c]) continue;
    std::vector<int> group = {static_cast<int>(c)}, exits, chords;
    isSeen[c] = 1;
    for (size_t k = 0; k < group.size(); ++k) {
      for (const int n : next[static_cast<size_t>(group[k])])
        if (!isSeen[static_cast<size_t>(n)]) isSeen[static_cast<size_t>(n)] = 1, group.push_back(n);
      for (const int chord : inside[static_cast<size_t>(group[k])])
        if (!chords_[static_cast<size_t>(chord)].isDone) chords.push_back(chord);
    }
    for (const int chord : chords)
      for (const int end : chords_[static_cast<size_t>(chord)].ends) {
        const Root& root = roots_[static_cast<size_t>(end)];
        const int other = root.chords[root.chords[0] == chord ? 1 : 0];
        if (other < 0 || std::find(chords.begin(), chords.end(), other) == chords.end()) exits.push_back(end);
      }
    Place x{};
    for (const int exit : exits)
      for (const size_t d : {0, 1}) x[d] += roots_[static_cast<size_t>(exit)].x[d] / static_cast<double>(exits.size());
    const auto known =
        std::ranges::find_if(group, [&](int cell) { return cells_[static_cast<size_t>(cell)].still.has_value(); });
    if (known != group.end()) x = GetStill(cells_[static_cast<size_t>(*known)]);
    const auto isInside = [&](int exit) { return !heights_.IsOnBorder(roots_[static_cast<size_t>(exit)].x); };
    const bool isHalf = known != group.end() && heights_.IsOnBorder(x) && std::ranges::all_of(exits, isInside);
    if (exits.size() < (isHalf ? 2 : 3)) continue;
    const double most = known != group.end() ? resolution_ : 2 * heights_.GetHair();
    // Where a level line runs through flat ground, they may lie far apart.
    const auto isLevel = [&](int exit) {
      const Place& end = roots_[static_cast<size_t>(exit)].x;
      return std::ranges::all_of(std::array{0., 0.23, 0.47, 0.71}, [&](double s) {
        return std::abs(Eval({std::lerp(x[0], end[0], s), std::lerp(x[1], end[1], s)})) <= most;
      });
    };
    if (!std::ranges::all_of(exits, isLevel)) continue;
    for (const int chord : chords) {
      chords_[static_cast<size_t>(chord)].isDone = true;
      for (const int end : chords_[static_cast<size_t>(chord)].ends)
        for (int& other : roots_[static_cast<size_t>(end)].chords)
          if (other == chord) other = -1;
    }
    for (const int exit : exits) {
      Root node{x, {static_cast<int>(chords_.size()), -1}};
      Root& root = roots_[static_cast<size_t>(exit)];
      root.chords[root.chords[0] < 0 ? 0 : 1] = node.chords[0];
      chords_.push_back({{exit, static_cast<int>(roots_.size())}, -1});
      roots_.push_back(node);
    }
  }
}

// Adds what lies between the ends of a chord, and its second end.
void VekSectionBySigns::Bend(const Chord& chord, const Place& from, const VekMathPoint& p, const Place& to,
                             const VekMathPoint& q, int depth, std::vector<Place>& places) {
  const auto end = [&] { places.push_back(to); };
  if (chord.cell < 0) return end();
  const Cell& cell = cells_[static_cast<size_t>(chord.cell)];
  constexpr int kDeepest = 12;
  constexpr double kSag = 30, kBend = 0.05;  // in resolutions; of the distance
  // Where two level lines meet in a corner of the cell, the line leads through that.
  for (const bool isFirst : {true, false}) {
    const Place corner = isFirst ? Place{from[0], to[1]} : Place{to[0], from[1]};
    const auto isLevel = [&](const Place& x) { return std::abs(Eval(x)) <= 4 * noise_; };
    const auto isAway = [&](const Place& x) {  // by more than rounding
      constexpr double kBeside = 1e-6;
      return std::max(std::abs(x[0] - corner[0]), std::abs(x[1] - corner[1])) > kBeside;
    };
    const auto isCorner = [&](size_t d) {
      return corner[d] == static_cast<double>(cell.low[d]) / kPiece ||
             corner[d] == static_cast<double>(cell.high[d]) / kPiece;
    };
    if (isAway(from) && isAway(to) && isCorner(0) && isCorner(1) && isLevel(corner) &&
        isLevel({0.5 * (from[0] + corner[0]), 0.5 * (from[1] + corner[1])}) &&
        isLevel({0.5 * (to[0] + corner[0]), 0.5 * (to[1] + corner[1])})) {
      places.push_back(corner), corners_.push_back(corner);
      return end();
    }
  }
  if (cell.still) places.push_back(GetStill(cell));
  if ((!cell.isSteady[0] && !cell.isSteady[1]) || depth == kDeepest) return end();
  size_t along = cell.isSteady[0] ? 1 : 0;
  if (cell.isSteady[0] && cell.isSteady[1]) along = std::abs(to[0] - from[0]) > std::abs(to[1] - from[1]) ? 0 : 1;
  const int fixed = static_cast<int>(along), other = 1 - fixed;
  const size_t across = 1 - along;
  Place x;
  x[along] = 0.5 * (from[along] + to[along]);
  const int piece = static_cast<int>(cell.low[other] / kPiece), n = heights_.GetDegree(other);
  const double s0 = static_cast<double>(cell.low[other]) / kPiece - piece,
               s1 = static_cast<double>(cell.high[other]) / kPiece - piece;
  double b[kMostCoefficients];
  heights_.EvalLine(fixed, x[along], piece, b);
  const double f0 = VekBernstein::Eval(b, n, s0), f1 = VekBernstein::Eval(b, n, s1);
  const bool isLow = std::abs(f0) <= noise_, isHigh = std::abs(f1) <= noise_;
  if (!isLow && !isHigh && (f0 < 0) == (f1 < 0)) return end();
  x[across] = piece + (isLow ? s0 : isHigh ? s1 : VekBernstein::FindZero(b, n, s0, s1, 0));
  const VekMathPoint m = heights_.EvalPoint(x);
  const VekMathVector way = q - p, half = m - p;
  const double square = way * way, s = square > 0 ? std::clamp((half * way) / square, 0., 1.) : 0;
  if (depth > 0 && (half - s * way).Norm() <= std::max(kSag * resolution_, kBend * std::sqrt(square))) return end();
  if (!(square > 0)) return end();
  Bend(chord, from, p, x, m, depth + 1, places), Bend(chord, x, m, to, q, depth + 1, places);
}

// Whether the surface really passes the plane somewhere along a line: to both hands it lies on different sides.
bool VekSectionBySigns::HasBothSides(const Chain& chain) const {
  if (chain.places.front() == chain.places.back()) {  // around nothing
    Place middle{};
    for (const Place& place : chain.places)
      for (const size_t d : {0, 1}) middle[d] += place[d] / static_cast<double>(chain.places.size());
    if (std::abs(Eval(middle)) <= heights_.GetLeast()) return false;
  }
  constexpr size_t kPlaces = 16;
  const std::vector<Place>& x = chain.places;
  std::vector<double> ways = {0};
  VekMathPoint last = heights_.EvalPoint(x[0]);
  for (size_t i = 1; i < x.size(); ++i) {
    const VekMathPoint next = heights_.EvalPoint(x[i]);
    ways.push_back(ways.back() + last.DistanceTo(next)), last = next;
  }
  size_t crossed = 0;
  for (size_t k = 0; k < kPlaces; ++k) {
    const double way = (static_cast<double>(k) + 0.5) / kPlaces * ways.back();
    const size_t next = static_cast<size_t>(std::lower_bound(ways.begin() + 1, ways.end() - 1, way) - ways.begin()),
                 i = way - ways[next - 1] < ways[next] - way ? next - 1 : next;
    const Place &before = x[i > 0 ? i - 1 : 0], &after = x[std::min(i + 1, x.size() - 1)];
    const auto [right, left] = heights_.GetSides(x[i], {after[0] - before[0], after[1] - before[1]});
    crossed += right * left < 0 || (right == 0) != (left == 0);
  }
  constexpr size_t kShare = 4;  // beside its ends another line may lie
  return kShare * crossed >= kPlaces;
}

void VekSectionBySigns::FollowChains() {
  const auto follow = [&](int start) {
    Chain chain{{roots_[static_cast<size_t>(start)].x}, false};
    int at = start;
    bool isClear = false;
    VekMathPoint here = heights_.EvalPoint(chain.places[0]);
    do {
      const Root& root = roots_[static_cast<size_t>(at)];
      int next = -1;
      for (const int chord : root.chords)
        if (chord >= 0 && !chords_[static_cast<size_t>(chord)].isDone) next = chord;
      if (next < 0) break;
      Chord& chord = chords_[static_cast<size_t>(next)];
      chord.isDone = true;
      isClear |= chord.cell >= 0 && cells_[static_cast<size_t>(chord.cell)].kind == Passed;
      const int other = chord.ends[chord.ends[0] == at ? 1 : 0];
      const Place& end = roots_[static_cast<size_t>(other)].x;
      const VekMathPoint there = heights_.EvalPoint(end);
      Bend(chord, root.x, here, end, there, 0, chain.places);
      here = there;
      at = other;
    } while (at != start);
    chain.isClosed = at == start;
    if (chain.places.size() > 1 && (isClear || HasBothSides(chain))) chains_.push_back(std::move(chain));
  };
  for (size_t i = 0; i < roots_.size(); ++i)
    if (std::ranges::count_if(roots_[i].chords, [&](int chord) {
          return chord >= 0 && !chords_[static_cast<size_t>(chord)].isDone;
        }) == 1)
      follow(static_cast<int>(i));
  for (size_t i = 0; i < chords_.size(); ++i)
    if (!chords_[i].isDone) follow(chords_[i].ends[0]);
}
