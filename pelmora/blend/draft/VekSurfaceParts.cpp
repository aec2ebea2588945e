/*
 * Splits a surface into patches with sampled points and normals, and sorts them into a bound tree.
 * The cutter starts from the cells of a grid of lines, halves a cell at formula borders while its
 * normals turn too much, and then refines the sampling of patches without inner borders. The parts
 * constructor runs it once, moves touched patches to the front and builds the tree over these
 * alone. Patches refer to their samples by index into one shared list, so the list may grow and
 * the patches may be reordered, but samples must keep their positions.
 */
#include "VekSurfaceParts.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

#include "VekFormulaBreaks.h"
#include "VekKnotVector.h"
#include "VekMathInterruption.h"
#include "VekNurbsSurface.h"

VekSurfaceCutter::VekSurfaceCutter(const VekBlendSide& surface, const double* low, const double* high, double mostTurn,
                                   const Slopes* slopes)
    : surface_(surface), mostTurn_(mostTurn), slopes_(slopes) {
  const double scale = surface.GetParamScale();
  const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(surface.GetSurface());
  for (const int k : {0, 1}) {
    // The limits come in scaled parameters. The surface is asked in its own, and its breaks are
    // scaled back.
    borders_[k] = VekFindFormulaBreaks(*surface.GetSurface(), k, low[k] / scale, high[k] / scale);
    for (double& border : borders_[k]) border *= scale;
    edges_[k] = borders_[k];
    if (!nurbs) continue;
    edges_[k].clear();
    const VekKnotVector& knots = k == 0 ? *nurbs->GetKnotVectorU() : *nurbs->GetKnotVectorV();
    // Only knots repeated at least as often as the degree can carry a crease, so only they are
    // edges. On other surfaces each formula break counts as one.
    for (int i = 0; i < knots.GetNumberOfKnots(); ++i)
      if (knots.GetKnotMultiplicity(i + 1) >= knots.GetDegree()) edges_[k].push_back(knots.GetKnots()[i] * scale);
  }
  constexpr int kUsual = 3;
  // Samples between two borders in each direction: 2 for degree 3, 3 for degree 5.
  places_ = nurbs ? (std::max({nurbs->GetDegreeU(), nurbs->GetDegreeV(), 3}) + 1) / 2 : kUsual;
}

VekSurfaceCutter::Place VekSurfaceCutter::Eval(double u, double v) const {
  const double uv[] = {u, v};
  const VekBlendContact contact = surface_.Eval(uv, false);
  return {Turn(contact.P), Turn(contact.N * surface_.GetSide())};
}

// No closer to a line than a hair of the widths beside it.
static void AddBorders(const std::vector<double>& borders, std::vector<double>& lines) {
  std::vector<double> all = {lines[0]};
  auto border = borders.begin();
  for (size_t i = 1; i < lines.size(); ++i) {
    const double hair = kVekInside * (lines[i] - lines[i - 1]);
    for (; border != borders.end() && *border < lines[i] - hair; ++border)
      if (*border > lines[i - 1] + hair) all.push_back(*border);
    all.push_back(lines[i]);
  }
  lines = std::move(all);
}

// Cells side by side share the places at their corners, unless an edge lies between them. Where slopes count, nearly
// all patches that drafts touch are parts of their own: when they are few, their borders are lines, too.
void VekSurfaceCutter::Cut(std::array<std::vector<double>, 2> lines, std::vector<Part>& parts,
                           std::vector<Place>& places) const {
  constexpr size_t kFewBorders = 2;  // for each line
  std::vector<double> rows[2];       // of places
  std::vector<size_t> firsts[2];     // of each cell
  for (const size_t k : {0, 1}) {
    if (slopes_ && borders_[k].size() <= kFewBorders * lines[k].size()) AddBorders(borders_[k], lines[k]);
    const auto isEdge = [&](double line, double hair) {
      const auto next = std::lower_bound(edges_[k].begin(), edges_[k].end(), line - hair);
      return next != edges_[k].end() && *next <= line + hair;
    };
    for (size_t i = 1; i < lines[k].size(); ++i) {
      const double low = lines[k][i - 1], high = lines[k][i], hair = kVekInside * (high - low);
      if (i == 1 || isEdge(low, hair)) rows[k].push_back(low + hair);
      firsts[k].push_back(rows[k].size() - 1);
      rows[k].push_back(i + 1 == lines[k].size() || isEdge(high, hair) ? high - hair : high);
    }
  }
  parts.reserve(firsts[0].size() * firsts[1].size()), places.reserve(rows[0].size() * rows[1].size());
  // The second direction runs fastest, so the corners of a cell are at first and first + 1, and
  // one row of places further on.
  for (const double u : rows[0])
    for (const double v : rows[1]) places.push_back(Eval(u, v));
  for (size_t i = 0; i < firsts[0].size(); ++i) {
    VekMathInterruption::Check();
    for (size_t j = 0; j < firsts[1].size(); ++j)
      Cut({{lines[0][i], lines[1][j]},
           {lines[0][i + 1], lines[1][j + 1]},
           {1, 1},
           true,
           firsts[0][i] * rows[1].size() + firsts[1][j],
           rows[1].size()},
          parts, places);
  }
}

void VekSurfaceCutter::Cut(Part part, std::vector<Part>& parts, std::vector<Place>& places) const {
  std::span<const double> inside[2];  // borders
  for (const int k : {0, 1}) {
    const double hair = kVekInside * (part.high[k] - part.low[k]);
    // Borders within a hair of the patch's ends do not count as inside, or a patch could be cut
    // again at the border that made it.
    const auto first = std::upper_bound(borders_[k].begin(), borders_[k].end(), part.low[k] + hair);
    inside[k] = {first, std::lower_bound(first, borders_[k].end(), part.high[k] - hair)};
  }
  // The direction with more borders; if it has none, neither has the other.
  const int k = inside[1].size() > inside[0].size();
  Bend bend;
  if (!inside[k].empty() && MustBeCut(part, inside, bend)) {
    Part halves[] = {part, part};
    // Halving at the middle border ends the recursion, as each half has fewer left: 5 borders
    // leave 2 and 2.
    halves[0].high[k] = halves[1].low[k] = inside[k][inside[k].size() / 2];
    // No columns marks a half without corner places, since those of the whole cell do not fit it.
    // It gets its own once it is not cut any more.
    for (Part& half : halves) half.columns = 0, Cut(half, parts, places);
    return;
  }
  if (part.columns == 0) AddPlaces(part, places);
  if (inside[k].empty()) CountSteps(part, places, bend);
  part.isTouched = IsTouched(bend);
  parts.push_back(part);
}

void VekSurfaceCutter::Add(const VekMathVector& normal, Bend& bend) const {
  // A zero vector stands for no normal yet.
  if (bend.first.SquareNorm() == 0) bend.first = normal;
  // Measured from the first normal only, so two normals can differ by up to twice this.
  bend.turn = std::max(bend.turn, (normal - bend.first).Norm());
  if (slopes_) bend.steepest = std::max(bend.steepest, std::hypot(normal[0], normal[1]));
}

bool VekSurfaceCutter::MustBeCut(const Part& part, const std::span<const double>* inside, Bend& bend) const {
  constexpr double kFlat = 1e-3;       // turn of a plane. Where slopes count, ripples decide which places have one
  constexpr double kOffMiddle = 0.43;  // bumps stand in the middle of patches, and their tops are flat
  const double mostTurn = slopes_ ? kFlat : 0.5 * mostTurn_;
  std::vector<double> samples[2];
  for (const int k : {0, 1}) {
    double from = part.low[k];
    for (size_t border = 0; border <= inside[k].size(); ++border) {
      const double to = border == inside[k].size() ? part.high[k] : inside[k][border];
      // With 2 places, these are at 0.215 and 0.715 of the way between two borders.
      for (int i = 0; i < places_; ++i) samples[k].push_back(std::lerp(from, to, (i + kOffMiddle) / places_));
      from = to;
    }
  }
  for (const double u : samples[0])
    for (const double v : samples[1]) {
      const double uv[] = {u, v};
      Add(Turn(surface_.EvalNormal(uv)), bend);
      // Returning early saves samples; a complete run leaves the bend of the whole patch for the
      // caller.
      if (bend.turn > mostTurn && IsTouched(bend)) return true;
    }
  return false;
}

// Most patches are nearly flat: their middle and their corners show it.
void VekSurfaceCutter::CountSteps(Part& part, std::vector<Place>& places, Bend& bend) const {
  constexpr int kSteps = 4;
  const auto eval = [&](int i, int j) {
    double uv[2];
    for (const int k : {0, 1})
      uv[k] =
          std::lerp(part.low[k], part.high[k], std::clamp(double(k == 0 ? i : j) / kSteps, kVekInside, 1 - kVekInside));
    return Eval(uv[0], uv[1]).N;
  };
  Add(eval(kSteps / 2, kSteps / 2), bend);
  // The corners are still those of a single step in each direction here.
  for (const size_t i : {size_t(0), part.columns})
    for (const size_t j : {0, 1}) Add(places[part.first + i + j].N, bend);
  // Twice the turn bounds the difference between any two of these normals, so a patch that passes
  // needs no finer steps.
  if (2 * bend.turn <= mostTurn_ || !IsTouched(bend)) return;
  VekMathVector normals[kSteps + 1][kSteps + 1];
  double turns[2] = {0, 0};
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      normals[i][j] = eval(i, j);
      if (i > 0) turns[0] = std::max(turns[0], (normals[i][j] - normals[i - 1][j]).Norm());
      if (j > 0) turns[1] = std::max(turns[1], (normals[i][j] - normals[i][j - 1]).Norm());
    }
  // Four times the largest change between neighbours estimates the turn across the patch, and
  // steps double until each takes at most mostTurn_. With 0.06 and a limit of 0.1, 0.24 has to be
  // covered: 1 and 2 steps are too few, 4 will do. The limit must be positive, or the doubling
  // would not end.
  for (const int k : {0, 1})
    while (part.steps[k] * mostTurn_ < kSteps * turns[k]) part.steps[k] *= 2;
  // The finer places form a new block at the end. The old corners stay, as neighbours may share
  // them.
  if (part.steps[0] * part.steps[1] > 1) AddPlaces(part, places);
}

void VekSurfaceCutter::AddPlaces(Part& part, std::vector<Place>& places) const {
  // Has to be set before the first place is added, because the block starts at the present end of
  // the list.
  part.first = places.size(), part.columns = size_t(part.steps[1]) + 1;
  for (int i = 0; i <= part.steps[0]; ++i)
    for (int j = 0; j <= part.steps[1]; ++j) {
      double uv[2];
      for (const int k : {0, 1})
        uv[k] = std::lerp(part.low[k], part.high[k],
                          std::clamp(double(k == 0 ? i : j) / part.steps[k], kVekInside, 1 - kVekInside));
      places.push_back(Eval(uv[0], uv[1]));
    }
}

VekSurfaceParts::VekSurfaceParts(const VekBlendSide& surface, const Lines& lines, double mostTurn,
                                 const VekSurfaceCutter::Slopes* slopes)
    : slopes_(slopes), low_{lines[0].front(), lines[1].front()}, high_{lines[0].back(), lines[1].back()} {
  VekSurfaceCutter(surface, low_, high_, mostTurn, slopes).Cut(lines, parts_, places_);
  const auto rest =
      std::stable_partition(parts_.begin(), parts_.end(), [](const Part& part) { return part.isTouched; });
  const size_t touched = size_t(rest - parts_.begin());
  // The bounds below are taken in the sorted order, so that entry i of the tree belongs to
  // parts_[i].
  SortForTree(0, touched);
  std::vector<Bound> bounds;
  bounds.reserve(touched);
  for (size_t i = 0; i < touched; ++i) bounds.push_back(GetBound(parts_[i]));
  tree_ = VekBoundTree<Bound>(bounds);
}

VekSurfaceParts::Bound VekSurfaceParts::GetBound(const Part& part) const {
  Bound all;
  for (int i = 0; i <= part.steps[0]; ++i)
    for (int j = 0; j <= part.steps[1]; ++j) {
      const Place& place = GetPlace(part, i, j);
      const Bound bound{VekMakeTriple<VekRange>(place.P), VekMakeTriple<VekRange>(place.N), 0};
      if (i + j == 0)
        all = bound;
      else
        all.Join(bound);
    }
  return all;
}

// So that each half of a bound tree is as compact as can be.
void VekSurfaceParts::SortForTree(size_t from, size_t count) {
  if (count < 2) return;
  const auto first = parts_.begin() + std::ptrdiff_t(from), last = first + std::ptrdiff_t(count);
  double widths[2];
  for (const int k : {0, 1}) {
    // Starts reversed, so that the first part sets both limits.
    double low = high_[k], high = low_[k];
    for (auto part = first; part < last; ++part)
      low = std::min(low, part->low[k]), high = std::max(high, part->high[k]);
    // Relative to the whole range, which makes the two directions comparable.
    widths[k] = (high - low) / (high_[k] - low_[k]);
  }
  // The first half takes a power of two: 4 of 5, 4 of 6, 4 of 8.
  const size_t half = std::bit_ceil(count) / 2;
  // It is enough that the halves are separated; the recursion orders each of them.
  std::nth_element(first, first + std::ptrdiff_t(half), last,
                   [k = widths[1] > widths[0]](const Part& a, const Part& b) { return a.low[k] < b.low[k]; });
  SortForTree(from, half), SortForTree(from + half, count - half);
}

std::vector<VekSurfaceParts::Lines> VekSurfaceParts::FindBends(const Lines& grid, double mostTurn,
                                                               size_t spacing) const {
  const size_t columns = grid[1].size() - 1;
  std::vector<std::vector<size_t>> cells((grid[0].size() - 1) * columns);  // the parts of each
  for (size_t i = 0; i < parts_.size(); ++i) {
    size_t at[2];
    for (const size_t k : {0, 1}) {
      const double middle = std::midpoint(parts_[i].low[k], parts_[i].high[k]);
      // Leaving out the outer lines assigns middles beyond the grid to the first or last cell. On
      // the grid 0, 1, 2, a middle of 1.5 gets cell 1.
      at[k] = size_t(std::upper_bound(grid[k].begin() + 1, grid[k].end() - 1, middle) - grid[k].begin()) - 1;
    }
    cells[at[0] * columns + at[1]].push_back(i);
  }
  std::vector<Lines> bends;
  for (const std::vector<size_t>& cell : cells) {
    if (cell.empty()) continue;
    VekTriple<VekRange> normals = VekMakeTriple<VekRange>(GetPlace(parts_[cell[0]], 0, 0).N);
    for (const size_t part : cell)
      for (int i = 0; i <= parts_[part].steps[0]; ++i)
        for (int j = 0; j <= parts_[part].steps[1]; ++j)
          for (int c = 0; c < 3; ++c) normals.x[c].Join(GetPlace(parts_[part], i, j).N[c]);
    // With r as half a width, this is the diagonal of the box around the normals, which no two of
    // them can exceed.
    const double turn = 2 * std::hypot(normals.x[0].r, normals.x[1].r, normals.x[2].r);
    if (turn <= mostTurn) continue;
    Lines lines;
    for (const size_t i : cell) {
      const Part& part = parts_[i];
      // Half as many steps as the patch was sampled with, but at least one: 4 steps give lines at
      // its start, middle and end.
      for (const size_t k : {0, 1})
        for (int step = 0, steps = std::max(1, part.steps[k] / 2); step <= steps; ++step)
          lines[k].push_back(std::lerp(part.low[k], part.high[k], double(step) / steps));
    }
    for (std::vector<double>& own : lines) {
      std::sort(own.begin(), own.end());
      // Patches that share a border produce exactly the same number there, because lerp is exact
      // at 0 and 1.
      own.erase(std::unique(own.begin(), own.end()), own.end());
      std::vector<double> kept;
      // The last line is kept in any case, so the cell stays covered: 8 lines with a spacing of 3
      // leave those at 0, 3, 6 and 7. The spacing must be at least 1 for the loop to advance.
      for (size_t i = 0; i + 1 < own.size(); i += spacing) kept.push_back(own[i]);
      kept.push_back(own.back());
      own = std::move(kept);
    }
    bends.push_back(std::move(lines));
  }
  return bends;
}
