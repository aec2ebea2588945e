#include "VekSurfaceParts.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

#include "VekFormulaBreaks.h"
#include "VekMathInterruption.h"
#include "VekNurbsSurface.h"

// A border belongs to the next patch, which may have another normal there: places stay inside by this part of a cell.
constexpr double kHair = 1e-6;

VekSurfaceCutter::VekSurfaceCutter(const VekBlendSide& surface, const double* low, const double* high, double mostTurn,
                                   const Slopes* slopes)
    : surface_(surface), mostTurn_(mostTurn), slopes_(slopes) {
  const double scale = surface.GetParamScale();
  for (const int k : {0, 1}) {
    borders_[k] = VekFindFormulaBreaks(*surface.GetSurface(), k, low[k] / scale, high[k] / scale);
    for (double& border : borders_[k]) border *= scale;
  }
  constexpr int kUsual = 3;
  const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(surface.GetSurface());
  places_ = nurbs ? (std::max({nurbs->GetDegreeU(), nurbs->GetDegreeV(), 3}) + 1) / 2 : kUsual;
}

void VekSurfaceCutter::Cut(const double* low, const double* high, std::vector<Part>& parts) const {
  constexpr double kOffMiddle = 0.43;  // bumps stand in the middle of patches, and their tops are flat
  std::vector<double> places[2];
  const double* middles[2];
  std::ptrdiff_t counts[2];
  for (const int k : {0, 1}) {
    const double hair = kHair * (high[k] - low[k]);
    const auto first = std::upper_bound(borders_[k].begin(), borders_[k].end(), low[k] + hair),
               last = std::lower_bound(first, borders_[k].end(), high[k] - hair);
    counts[k] = last - first;
    middles[k] = counts[k] > 0 ? &first[counts[k] / 2] : nullptr;
    double from = low[k];
    for (auto border = first; border <= last; ++border) {
      const double to = border == last ? high[k] : *border;
      for (int i = 0; i < places_; ++i) places[k].push_back(std::lerp(from, to, (i + kOffMiddle) / places_));
      from = to;
    }
  }
  const int k = counts[1] > counts[0];
  if (counts[k] > 0 && MustBeCut(places)) {
    double ends[2] = {high[0], high[1]}, starts[2] = {low[0], low[1]};
    ends[k] = starts[k] = *middles[k];
    Cut(low, ends, parts), Cut(starts, high, parts);
    return;
  }
  Part& part = parts.emplace_back(Part{{low[0], low[1]}, {high[0], high[1]}, {1, 1}});
  if (counts[k] == 0) CountSteps(part);
}

bool VekSurfaceCutter::MustBeCut(const std::vector<double>* places) const {
  constexpr double kFlat = 1e-3;  // turn of a plane. Where slopes count, ripples decide which places have one
  const double mostTurn = slopes_ ? kFlat : 0.5 * mostTurn_;
  VekMathVector first;
  double turn = 0, steepest = 0;
  for (const double u : places[0])
    for (const double v : places[1]) {
      const double uv[] = {u, v};
      const VekMathVector normal = surface_.EvalNormal(uv);
      if (u == places[0][0] && v == places[1][0]) first = normal;
      turn = std::max(turn, (normal - first).Norm());
      if (slopes_) steepest = std::max(steepest, (normal ^ slopes_->direction).Norm());
      if (turn > mostTurn && (!slopes_ || steepest + turn > slopes_->leastSine)) return true;
    }
  return false;
}

void VekSurfaceCutter::CountSteps(Part& part) const {
  constexpr int kSteps = 4;
  const auto eval = [&](int i, int j) {
    double uv[2];
    for (const int k : {0, 1})
      uv[k] = std::lerp(part.low[k], part.high[k], std::clamp(double(k == 0 ? i : j) / kSteps, kHair, 1 - kHair));
    return surface_.EvalNormal(uv);
  };
  // Most parts are nearly flat: their middle shows it.
  const VekMathVector middle = eval(kSteps / 2, kSteps / 2);
  double turn = 0, steepest = slopes_ ? (middle ^ slopes_->direction).Norm() : 0;
  for (const int i : {0, kSteps})
    for (const int j : {0, kSteps}) {
      const VekMathVector normal = eval(i, j);
      turn = std::max(turn, (normal - middle).Norm());
      if (slopes_) steepest = std::max(steepest, (normal ^ slopes_->direction).Norm());
    }
  if (2 * turn <= mostTurn_ || (slopes_ && steepest + turn <= slopes_->leastSine)) return;
  VekMathVector normals[kSteps + 1][kSteps + 1];
  double turns[2] = {0, 0};
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      normals[i][j] = eval(i, j);
      if (i > 0) turns[0] = std::max(turns[0], (normals[i][j] - normals[i - 1][j]).Norm());
      if (j > 0) turns[1] = std::max(turns[1], (normals[i][j] - normals[i][j - 1]).Norm());
    }
  for (const int k : {0, 1})
    while (part.steps[k] * mostTurn_ < kSteps * turns[k]) part.steps[k] *= 2;
}

void VekSurfaceParts::Bound::Join(const Bound& other) {
  for (int c = 0; c < 6; ++c) low[c] = std::min(low[c], other.low[c]), high[c] = std::max(high[c], other.high[c]);
}

VekSurfaceParts::VekSurfaceParts(const VekBlendSide& surface, const Lines& lines, double mostTurn,
                                 const VekSurfaceCutter::Slopes* slopes)
    : low_{lines[0].front(), lines[1].front()}, high_{lines[0].back(), lines[1].back()} {
  const VekSurfaceCutter cutter(surface, low_, high_, mostTurn, slopes);
  std::vector<VekSurfaceCutter::Part> parts;
  for (size_t i = 1; i < lines[0].size(); ++i) {
    VekMathInterruption::Check();
    for (size_t j = 1; j < lines[1].size(); ++j) {
      const double low[] = {lines[0][i - 1], lines[1][j - 1]}, high[] = {lines[0][i], lines[1][j]};
      cutter.Cut(low, high, parts);
    }
  }
  size_t count = 0;
  for (const VekSurfaceCutter::Part& part : parts) {
    parts_.push_back({part, count});
    count += size_t((part.steps[0] + 1) * (part.steps[1] + 1));
  }
  places_.reserve(count);
  for (const Part& part : parts_)
    for (int i = 0; i <= part.steps[0]; ++i)
      for (int j = 0; j <= part.steps[1]; ++j) {
        double uv[2];
        for (const int c : {0, 1})
          uv[c] = std::lerp(part.low[c], part.high[c],
                            std::clamp(double(c == 0 ? i : j) / part.steps[c], kHair, 1 - kHair));
        VekBlendContact contact;
        surface.Eval(uv, false, contact);
        places_.push_back({contact.P, contact.N * surface.GetSide()});
      }
  SortForTree(0, parts_.size());
  std::vector<Bound> bounds;
  for (const Part& part : parts_) {
    const Place* const places = GetPlaces(part);
    for (int i = 0; i < (part.steps[0] + 1) * (part.steps[1] + 1); ++i) {
      Bound bound;
      for (int c = 0; c < 3; ++c)
        bound.low[c] = bound.high[c] = places[i].P[c], bound.low[c + 3] = bound.high[c + 3] = places[i].N[c];
      if (i == 0)
        bounds.push_back(bound);
      else
        bounds.back().Join(bound);
    }
  }
  tree_ = VekBoundTree<Bound>(bounds);
}

// So that each half of a bound tree is as compact as can be.
void VekSurfaceParts::SortForTree(size_t from, size_t count) {
  if (count < 2) return;
  const auto first = parts_.begin() + std::ptrdiff_t(from), last = first + std::ptrdiff_t(count);
  double widths[2];
  for (const int k : {0, 1}) {
    double low = high_[k], high = low_[k];
    for (auto part = first; part < last; ++part)
      low = std::min(low, part->low[k]), high = std::max(high, part->high[k]);
    widths[k] = (high - low) / (high_[k] - low_[k]);
  }
  const size_t half = std::bit_ceil(count) / 2;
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
      at[k] = size_t(std::upper_bound(grid[k].begin() + 1, grid[k].end() - 1, middle) - grid[k].begin()) - 1;
    }
    cells[at[0] * columns + at[1]].push_back(i);
  }
  std::vector<Lines> bends;
  for (const std::vector<size_t>& cell : cells) {
    if (cell.empty()) continue;
    Bound all = tree_[cell[0]];
    for (const size_t i : cell) all.Join(tree_[i]);
    const double turn = std::hypot(all.high[3] - all.low[3], all.high[4] - all.low[4], all.high[5] - all.low[5]);
    if (turn <= mostTurn) continue;
    Lines lines;
    for (const size_t i : cell) {
      const Part& part = parts_[i];
      for (const size_t k : {0, 1})
        for (int step = 0, steps = std::max(1, part.steps[k] / 2); step <= steps; ++step)
          lines[k].push_back(std::lerp(part.low[k], part.high[k], double(step) / steps));
    }
    for (std::vector<double>& own : lines) {
      std::sort(own.begin(), own.end());
      own.erase(std::unique(own.begin(), own.end()), own.end());
      std::vector<double> kept;
      for (size_t i = 0; i + 1 < own.size(); i += spacing) kept.push_back(own[i]);
      kept.push_back(own.back());
      own = std::move(kept);
    }
    bends.push_back(std::move(lines));
  }
  return bends;
}
