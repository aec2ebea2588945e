/*
 * Bounds the points, normals and directions of a support, a spine or a line by cells, in which
 * each coordinate is a linear function of parameters from -1 to 1, give or take a rest. FindRoot
 * collects the borders where the formula changes, Build splits that grid down to single patches,
 * Measure samples these, Clarify halves those whose directions turn too far, and Join sums up two
 * cells on the way back. Cut refines cells later, on demand. Cells stay in one list and are known
 * by their index there, and parents remember their halves, so that later searches find them again.
 */
#include "VekPlaceTree.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBlendConditions.h"
#include "VekCurve.h"
#include "VekSurface.h"

namespace {

constexpr int kMostPatches = 40000;

// Parameters run from -1 to 1, so the absolute gains and the rest add up to half the extent of a
// coordinate. Half extents of 1, 2 and 2 give a ball of radius 3 around the middle.
double GetReach(const VekPlaceCell::Coordinate* triple) {
  double square = 0;
  for (int i = 0; i < 3; ++i) {
    const double extent = std::fabs(triple[i].gains[0]) + std::fabs(triple[i].gains[1]) + triple[i].rest;
    square += extent * extent;
  }
  return std::sqrt(square);
}

double GetSize(const VekPlaceCell::Coordinate* triple) {
  return std::hypot(triple[0].value, triple[1].value, triple[2].value);
}

}  // namespace

// Three along each parameter. They have slopes, too, which betray ripples between them.
struct VekPlaceTree::Samples {
  using Real = VekGradient<2>;  // slopes by the cell's own parameters
  int counts[2];
  Real values[9][3][3];  // the coordinates of points, normals and tangents

  // The middle, the slopes and the rest of one coordinate. `bends`: along each parameter.
  VekPlaceCell::Coordinate Fit(int coordinate, double* bends) const {
    // For t * t * t the fitted slope is about 1, but the true one is 3 at the ends. The difference
    // of 2 gives 0.4, and the cubic leaves its line by up to 0.385.
    constexpr double kHidden = 0.2;              // what a slope betrays: just that for a cubic
    constexpr double kEnd = 1 - 2 * kVekInside;  // where the last sample is
    const auto& f = values[coordinate];
    VekPlaceCell::Coordinate fitted;
    double hidden = 0;
    for (int k = 0; k < 2; ++k) {
      bends[k] = 0;
      // A parameter without extent, as the second one of a curve, has a single sample and adds
      // neither gain nor rest.
      if (counts[k] == 1) continue;
      double steepest = 0;
      for (int n = 0; n < counts[1 - k]; ++n) {
        const auto at = [&](int m) -> const Real& { return k == 0 ? f[m][n] : f[n][m]; };
        const double slope = 0.5 * (at(2).value - at(0).value) / kEnd,
                     bend = at(0).value - 2 * at(1).value + at(2).value;
        // A parabola through the three values has nearly these slopes. What the true ones depart
        // from them is a ripple that the values do not show.
        for (int m = 0; m < 3; ++m) steepest = std::max(steepest, std::fabs(at(m).d[k] - slope - (m - 1) * bend));
        bends[k] = std::max(bends[k], std::fabs(bend)), fitted.gains[k] += slope / counts[1 - k];
      }
      hidden += kHidden * steepest;
    }
    double least = f[0][0].value + kEnd * (fitted.gains[0] + fitted.gains[1]), most = least;
    for (int i = 0; i < counts[0]; ++i)
      for (int j = 0; j < counts[1]; ++j) {
        // What the linear part leaves over. The middle goes halfway between the extremes, which
        // keeps the rest small: t * t leaves about 1, 0 and 1, hence a middle of 0.5 and half a
        // width of 0.5.
        const double left = f[i][j].value - kEnd * ((i - 1) * fitted.gains[0] + (j - 1) * fitted.gains[1]);
        least = std::min(least, left), most = std::max(most, left);
      }
    fitted.value = 0.5 * (least + most), fitted.rest = kVekUnseen * 0.5 * (most - least) + hidden;
    return fitted;
  }
};

int VekPlaceTree::FindRoot(const double* low, const double* high) {
  const int count = side_.GetNumberOfParams();
  std::array<double, 4> ends = {};
  std::copy_n(low, count, ends.begin()), std::copy_n(high, count, ends.begin() + 2);
  // Ends are compared exactly, so a root is found again only for the very same numbers.
  if (const auto known = roots_.find(ends); known != roots_.end()) return known->second;
  const Borders borders = FindBorders(low, high);
  const int first[2] = {0, 0},
            last[2] = {static_cast<int>(borders[0].size()) - 1, static_cast<int>(borders[1].size()) - 1};
  // The product is taken in double since that of two ints might overflow. A refusal is not kept,
  // so asking again collects the borders again.
  if (double(last[0]) * last[1] > kMostPatches) return -1;
  parts_ = std::max(parts_, borders[0].size() + borders[1].size());
  return roots_[ends] = Build(borders, first, last);
}

// The ends, and where the formula changes between them.
VekPlaceTree::Borders VekPlaceTree::FindBorders(const double* low, const double* high) const {
  Borders borders = {std::vector<double>{low[0]}, std::vector<double>{low[1]}};
  const VekSurParamReference* const reference = side_.GetSurface() ? side_.GetSurface()->GetParamReference() : nullptr;
  for (int k = 0; k < 2; ++k) {
    // A patch end within a hair of the border before it, or of the high end, is left out: it would
    // make a patch of almost no width.
    std::vector<double>& own = borders[size_t(k)];
    if (const VekSurPatchAxis* const axis = !reference ? nullptr
                                            : k == 0   ? reference->GetAxisU()
                                                       : reference->GetAxisV())
      for (const double end : axis->ends)
        if (const double hair = kVekInside * (high[k] - low[k]); end > own.back() + hair && end < high[k] - hair)
          own.push_back(end);
    own.push_back(high[k]);
  }
  if (line_) {
    // Takes borders strictly between both ends: from 1 to 2.5, pieces that meet at 0, 1, 2 and 3
    // give 1, 2 and 2.5.
    const std::vector<double>& pieces = line_->GetBorders();
    borders[0].insert(borders[0].begin() + 1, std::upper_bound(pieces.begin(), pieces.end(), low[0]),
                      std::lower_bound(pieces.begin(), pieces.end(), high[0]));
    return borders;
  }
  if (side_.GetCurve() && low[0] < high[0]) AddFormulas(low[0], high[0], borders[0]);
  return borders;
}

// One formula may have waves, as on a surface that has.
void VekPlaceTree::AddFormulas(double low, double high, std::vector<double>& borders) const {
  constexpr int kParts = 4;
  const double hair = kVekInside * (high - low);
  std::vector<double> breaks;
  side_.AddFormulaBreaks(low, high, breaks);
  for (const VekBlendSide& onFace : onFaces_) onFace.AddFormulaBreaks(low, high, breaks);
  std::sort(breaks.begin(), breaks.end());
  breaks.push_back(high);
  // Starts afresh, as FindBorders has already entered both ends.
  borders = {low};
  for (const double at : breaks) {
    // Breaks of several sides may coincide, which leaves no stretch between them to divide. From 0
    // to 8 with a break at 4, the borders are the whole numbers from 0 to 8.
    const double from = borders.back(), to = std::min(at, high);
    for (int part = 1; part <= kParts && to > from + hair; ++part)
      borders.push_back(std::lerp(from, to, double(part) / kParts));
  }
  // A break within a hair of the end leaves the last stretch undivided. Its border then moves to
  // the end, so that the cells still reach it.
  borders.back() = high;
}

int VekPlaceTree::Build(const Borders& borders, const int* first, const int* last) {
  // Splits the parameter with more patches. Once that has a single one, so has the other. A grid
  // of 5 by 3 becomes 2 by 3 and 3 by 3.
  const int k = last[1] - first[1] > last[0] - first[0];
  if (last[k] - first[k] == 1) {
    const double low[2] = {borders[0][size_t(first[0])], borders[1][size_t(first[1])]},
                 high[2] = {borders[0][size_t(last[0])], borders[1][size_t(last[1])]};
    constexpr int kMostCuts = 8;
    return Clarify(Measure(low, high), kMostCuts);
  }
  int ends[2] = {last[0], last[1]}, starts[2] = {first[0], first[1]};
  ends[k] = starts[k] = (first[k] + last[k]) / 2;
  const int before = Build(borders, first, ends);
  return Join(before, Build(borders, starts, last), k);
}

// A cell that bends too much for its samples is known by its halves.
int VekPlaceTree::Clarify(int cell, int cuts) {
  // A cell that is still unclear when the cuts run out is used as it is, and Join passes the mark
  // on to all cells above it.
  if (cells_[size_t(cell)].isClear || cuts == 0) return cell;
  const VekPlaceCell& whole = cells_[size_t(cell)];
  const auto measure = [&](int c) {
    return std::hypot(whole.normal[0].gains[c], whole.normal[1].gains[c], whole.normal[2].gains[c]) +
           whole.turnBends[c];
  };
  // Cuts where the normals turn more. A second parameter without extent is never chosen.
  const int k = whole.low[1] < whole.high[1] && measure(1) > measure(0);
  // This points into cells_ and is read again after the first call below has added more cells, so
  // the list must not move its elements as it grows.
  const int* const halves = Cut(cell, k);
  const int first = Clarify(halves[0], cuts - 1), second = Clarify(halves[1], cuts - 1);
  return Join(first, second, k);
}

// The line through the middles of both halves, and how far each leaves it.
int VekPlaceTree::Join(int first, int second, int k) {
  constexpr double kStep = 0.75;
  const VekPlaceCell* const halves[2] = {&cells_[size_t(first)], &cells_[size_t(second)]};
  VekPlaceCell whole;
  std::copy_n(halves[0]->low, 2, whole.low), std::copy_n(halves[1]->high, 2, whole.high);
  double parts[2], middles[2];
  for (int h = 0; h < 2; ++h) {
    const double width = whole.high[k] - whole.low[k];
    // The halves may differ in width, as patches do. For 0 to 1 and 1 to 4 the parts are 0.25 and
    // 0.75, and the middles -0.75 and 0.25 in the parameter of the whole.
    parts[h] = (halves[h]->high[k] - halves[h]->low[k]) / width;
    middles[h] = (halves[h]->low[k] + halves[h]->high[k] - whole.low[k] - whole.high[k]) / width;
  }
  for (const auto triple : {&VekPlaceCell::point, &VekPlaceCell::normal, &VekPlaceCell::along})
    for (int i = 0; i < 3; ++i) {
      const VekPlaceCell::Coordinate own[2] = {(halves[0]->*triple)[i], (halves[1]->*triple)[i]};
      VekPlaceCell::Coordinate& both = (whole.*triple)[i];
      both.gains[k] = (own[1].value - own[0].value) / (middles[1] - middles[0]);
      both.gains[1 - k] = parts[0] * own[0].gains[1 - k] + parts[1] * own[1].gains[1 - k];
      both.value = own[0].value - both.gains[k] * middles[0];
      for (int h = 0; h < 2; ++h)
        both.rest = std::max(both.rest, own[h].rest + std::fabs(own[h].gains[k] - parts[h] * both.gains[k]) +
                                            std::fabs(own[h].gains[1 - k] - both.gains[1 - k]));
      // Where the halves are steps, the line through them leads far beyond both.
      const double middle = std::midpoint(own[0].value, own[1].value);
      // For steps of 0 and 1 in equal halves, the line has gain 1 and rest 0.5 and so covers -1 to
      // 2. The flat form covers just 0 to 1, and 0.5 is below 0.75 * 1.5. On a true slope from 0
      // to 1 both forms cover much the same, and the line is kept.
      double flat = 0;
      for (const VekPlaceCell::Coordinate& half : own)
        flat = std::max(flat, half.rest + std::fabs(half.value - middle) + std::fabs(half.gains[k]) +
                                  std::fabs(half.gains[1 - k] - both.gains[1 - k]));
      if (flat < kStep * (std::fabs(both.gains[k]) + both.rest))
        both.value = middle, both.gains[k] = 0, both.rest = flat;
    }
  whole.holdsNormal = halves[0]->holdsNormal || halves[1]->holdsNormal;
  whole.holdsOpposite = halves[0]->holdsOpposite || halves[1]->holdsOpposite;
  whole.isClear = halves[0]->isClear && halves[1]->isClear;
  // Only the halves across k are entered. Cutting across the other parameter would measure
  // straight over the borders that were kept apart here.
  whole.isWhole = false, whole.halves[k][0] = first, whole.halves[k][1] = second;
  return Add(whole);
}

const int* VekPlaceTree::Cut(int cell, int k) {
  if (cells_[size_t(cell)].halves[k][0] < 0) {
    // Works on a copy, and looks the cell up again by its index to enter the halves, because
    // Measure adds to the list in between.
    const VekPlaceCell whole = cells_[size_t(cell)];
    double ends[2] = {whole.high[0], whole.high[1]}, starts[2] = {whole.low[0], whole.low[1]};
    ends[k] = starts[k] = std::midpoint(whole.low[k], whole.high[k]);
    const int first = Measure(whole.low, ends), second = Measure(starts, whole.high);
    cells_[size_t(cell)].halves[k][0] = first, cells_[size_t(cell)].halves[k][1] = second;
  }
  return cells_[size_t(cell)].halves[k];
}

int VekPlaceTree::Measure(const double* low, const double* high) {
  constexpr double kMostTurn = 0.7;  // beyond that the samples are too few
  VekPlaceCell cell;
  std::copy_n(low, 2, cell.low), std::copy_n(high, 2, cell.high);
  const Samples samples = TakeSamples(cell);
  double bends[9][2];
  VekPlaceCell::Coordinate* const triples[] = {cell.point, cell.normal, cell.along};
  // Coordinates 0 to 2 are those of the point, 3 to 5 of the normal and 6 to 8 of the direction
  // along.
  for (int c = 0; c < 9; ++c) triples[c / 3][c % 3] = samples.Fit(c, bends[c]);
  for (int k = 0; k < 2; ++k) {
    cell.placeBends[k] = std::hypot(bends[0][k], bends[1][k], bends[2][k]);
    cell.turnBends[k] = std::hypot(bends[3][k], bends[4][k], bends[5][k]);
    if (line_) cell.turnBends[k] = std::max(cell.turnBends[k], std::hypot(bends[6][k], bends[7][k], bends[8][k]));
  }
  // Add works out the turn, so clearness can be told only after it.
  const int index = Add(cell);
  VekPlaceCell& added = cells_[size_t(index)];
  added.isClear = added.turn <= kMostTurn;
  return index;
}

VekPlaceTree::Samples VekPlaceTree::TakeSamples(VekPlaceCell& cell) const {
  Samples samples;
  // Without a fold both stay 1. The margin below is then 0, and the cell holds its normal but not
  // the opposite one.
  double leastArea = 1, mostArea = 1;
  for (int k = 0; k < 2; ++k) samples.counts[k] = cell.low[k] < cell.high[k] ? 3 : 1;
  for (int i = 0; i < samples.counts[0]; ++i)
    for (int j = 0; j < samples.counts[1]; ++j) {
      Samples::Real at[2];
      for (int k = 0; k < 2; ++k) {
        // Samples stay a little inside the ends, where a neighbouring formula might otherwise
        // answer.
        const double part = std::clamp(0.5 * (k == 0 ? i : j), kVekInside, 1 - kVekInside);
        // Half the width as derivative turns slopes by the side's parameter into slopes by the
        // cell's own.
        at[k].value = std::lerp(cell.low[k], cell.high[k], part), at[k].d[k] = 0.5 * (cell.high[k] - cell.low[k]);
      }
      VekPlace<Samples::Real> place = line_                ? line_->Eval(at[0])
                                      : side_.GetSurface() ? VekPlaceOnSurface(side_, at)
                                                           : VekPlaceOnCurve(side_, at[0]);
      if (side_.MayFold()) {
        const double uv[2] = {at[0].value, at[1].value}, area = side_.EvalFold(uv);
        leastArea = i + j == 0 ? area : std::min(leastArea, area);
        mostArea = i + j == 0 ? area : std::max(mostArea, area);
        // Beyond a fold the normal is reversed. The two flags below record which senses the cell
        // may hold.
        if (area < 0) place.N = place.N * Samples::Real(-1);
      }
      for (int c = 0; c < 3; ++c) {
        samples.values[c][i][j] = place.P.x[c], samples.values[c + 3][i][j] = place.N.x[c];
        samples.values[c + 6][i][j] = place.D.x[c];
      }
    }
  // The wider the areas spread, the wider the margin, so a fold just beside the samples counts as
  // well.
  const double beside = kVekFoldsBeside * (mostArea - leastArea);
  cell.holdsNormal = mostArea > -beside, cell.holdsOpposite = leastArea < beside;
  return samples;
}

// Directions are those of the normals, and those of a line, or of a curve without any normals.
int VekPlaceTree::Add(VekPlaceCell& cell) {
  constexpr double kWhole = 10;  // turn: in every direction
  cell.reach = GetReach(cell.point);
  const auto measure = [&](const VekPlaceCell::Coordinate* direction) {
    // Compares the extent with the length of the mean direction. Where that length nearly vanishes
    // the turn ends at 10, and a zero extent is left out, as it might divide 0 by 0.
    if (const double extent = GetReach(direction); extent > 0)
      cell.turn = std::max(cell.turn, extent / std::max(GetSize(direction), extent / kWhole));
  };
  if (side_.HasNormal()) measure(cell.normal);
  if (line_ || !side_.HasNormal()) measure(cell.along);
  cells_.Add() = cell;
  return static_cast<int>(cells_.size()) - 1;
}
