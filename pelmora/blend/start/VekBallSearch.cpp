#include "VekBallSearch.h"

#include <algorithm>
#include <cmath>

#include "VekMathBox.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// A cell is flat when its normals stray by less than a sixth of a right angle.
constexpr double kFlat = 0.25;
// Samples see nearly all of a flat cell.
constexpr double kUnseen = 1.1;
// Cuts of parallel cells: each four halve both. A loop much smaller than a thirtieth of a flat cell has balls that fit
// by less than the resolution.
constexpr int kMostParallelCuts = 20;
// Supports whose centres lie on each other over a whole area have no blend; nor is it worth more time.
constexpr int kMostPairs = 40000;

constexpr int kBreath = 256;  // pairs between two looks at whether the search shall go on

}  // namespace

VekBallSearch::VekBallSearch(const VekBlendSide& first, const VekBlendSide& second, double radius1, double radius2,
                             const VekMathIntervalND& domain)
    : trees_{{first, first.GetSide() * radius1, {}}, {second, second.GetSide() * radius2, {}}}, domain_(domain) {
  for (int i = 0; i < 2; ++i) {
    Cell whole;
    for (int k = 0; k < 2; ++k) whole.low[k] = domain.GetMin(2 * i + k), whole.high[k] = domain.GetMax(2 * i + k);
    Measure(trees_[i], whole);
    trees_[i].cells.push_back(whole);
  }
}

void VekBallSearch::Measure(const Tree& tree, Cell& cell) const {
  const VekSurface& surface = *tree.side.GetSurface();
  const VekSurParamReference& reference = *surface.GetParamReference();
  // A hair inside: a border belongs to the next patch, which may have another normal there.
  constexpr double kHair = 1e-9;
  constexpr int kMostPatches = 8;  // along one parameter, of a cell that is sampled
  double low[2], high[2];
  int first[2], last[2], steps[2];
  for (int k = 0; k < 2; ++k) {
    const double width = cell.high[k] - cell.low[k];
    low[k] = cell.low[k] + kHair * width, high[k] = cell.high[k] - kHair * width;
  }
  reference.Locate(low[0], low[1], first[0], first[1]);
  reference.Locate(high[0], high[1], last[0], last[1]);
  const int patches[2] = {last[0] - first[0] + 1, last[1] - first[1] + 1};
  const auto cutBetweenPatches = [&](int axis) {
    cell.axis = axis;
    const int next = (first[axis] + last[axis] + 1) / 2;
    cell.cut = axis == 0 ? reference.GetLowU(next) : reference.GetLowV(next);
  };
  if (std::max(patches[0], patches[1]) > kMostPatches) {
    VekMathBox box;
    surface.GetBoundingBox(VekSurLimits(cell.low[0], cell.low[1], cell.high[0], cell.high[1], &reference), box);
    VekMathPoint corners[2];
    box.GetLow(corners[0]), box.GetHigh(corners[1]);
    cell.middle = box.GetBoxCenter() - VekMathPoint();
    cell.reach = 0.5 * corners[0].DistanceTo(corners[1]) + std::fabs(tree.distance);
    return cutBetweenPatches(patches[1] > patches[0]);
  }

  // Three places along each patch see how it bends.
  for (int k = 0; k < 2; ++k) steps[k] = 2 * patches[k];
  VekMathVector centres[2 * kMostPatches + 1][2 * kMostPatches + 1],
      normals[2 * kMostPatches + 1][2 * kMostPatches + 1];
  VekMathVector sum;
  for (int i = 0; i <= steps[0]; ++i)
    for (int j = 0; j <= steps[1]; ++j) {
      const double uv[2] = {low[0] + (high[0] - low[0]) * i / steps[0], low[1] + (high[1] - low[1]) * j / steps[1]};
      VekBlendContact contact;
      tree.side.Eval(uv, false, contact);
      normals[i][j] = contact.N, sum += contact.N;
      centres[i][j] = contact.P + contact.N * tree.distance;
    }
  const double size = sum.Norm() / ((steps[0] + 1) * (steps[1] + 1));
  cell.middle = centres[steps[0] / 2][steps[1] / 2];
  cell.normal = size > 0.1 ? sum / sum.Norm() : normals[steps[0] / 2][steps[1] / 2];
  cell.turn = cell.reach = cell.height = 0;
  double turns[2] = {0, 0}, lengths[2] = {0, 0};  // the longest ways of the normal and the centre along u and v
  for (int i = 0; i <= steps[0]; ++i)
    for (int j = 0; j <= steps[1]; ++j) {
      const VekMathVector from = centres[i][j] - cell.middle;
      cell.reach = std::max(cell.reach, from.Norm());
      cell.height = std::max(cell.height, std::fabs(from * cell.normal));
      cell.turn = std::max(cell.turn, (normals[i][j] - cell.normal).Norm());
      if (i > 0) {
        turns[0] = std::max(turns[0], (normals[i][j] - normals[i - 1][j]).Norm());
        lengths[0] = std::max(lengths[0], (centres[i][j] - centres[i - 1][j]).Norm());
      }
      if (j > 0) {
        turns[1] = std::max(turns[1], (normals[i][j] - normals[i][j - 1]).Norm());
        lengths[1] = std::max(lengths[1], (centres[i][j] - centres[i][j - 1]).Norm());
      }
    }
  const bool isOnePatch = patches[0] == 1 && patches[1] == 1;
  cell.isFlat = cell.turn <= kFlat && (isOnePatch || surface.GetContinuityAcrossPatches() > 0);
  if (isOnePatch && cell.reach < surface.GetToleranceObject().Resolution()) cell.isFlat = true;
  // Between the samples a curve strays as its ends tell.
  const double bulge = cell.reach * std::min(1.0, cell.turn) / 4;
  cell.height = kUnseen * cell.height + bulge, cell.reach = kUnseen * cell.reach + bulge, cell.turn *= kUnseen;
  const double* const ways = cell.isFlat ? lengths : turns;
  const int axis = ways[1] * steps[1] > ways[0] * steps[0];
  if (patches[axis] > 1) return cutBetweenPatches(axis);
  if (patches[1 - axis] > 1 && !cell.isFlat) return cutBetweenPatches(1 - axis);
  cell.axis = axis, cell.cut = 0.5 * (cell.low[axis] + cell.high[axis]);
}

int VekBallSearch::Cut(Tree& tree, int cell) const {
  if (tree.cells[size_t(cell)].halves >= 0) return tree.cells[size_t(cell)].halves;
  Cell halves[2] = {tree.cells[size_t(cell)], tree.cells[size_t(cell)]};
  const int axis = halves[0].axis;
  halves[0].high[axis] = halves[1].low[axis] = halves[0].cut;
  const int index = static_cast<int>(tree.cells.size());
  for (Cell& half : halves) {
    half.halves = -1;
    Measure(tree, half);
    tree.cells.push_back(half);
  }
  return tree.cells[size_t(cell)].halves = index;
}

bool VekBallSearch::AreApart(const Cell& a, const Cell& b) {
  const VekMathVector between = b.middle - a.middle;
  const double reach = a.reach + b.reach;
  if (between.SquareNorm() > reach * reach) return true;
  // A flat cell lies between two planes.
  const double sine = a.isFlat && b.isFlat ? (a.normal ^ b.normal).Norm() : 1;
  const double heights[2] = {a.isFlat ? a.height : a.reach, b.isFlat ? b.height : b.reach};
  return (a.isFlat && std::fabs(between * a.normal) > a.height + std::min(b.reach, heights[1] + b.reach * sine)) ||
         (b.isFlat && std::fabs(between * b.normal) > b.height + std::min(a.reach, heights[0] + a.reach * sine));
}

void VekBallSearch::AddKnown(const VekMathSetOfPointsND& track) {
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
    Known place;
    for (int c = 0; c < 4; ++c) place.x[c] = track[k][c];
    place.isFirst = k == 0;
    known_.push_back(place);
  }
}

// Whether the chord of a known track passes through the inner part of both cells.
bool VekBallSearch::IsKnown(const Cell& a, const Cell& b) const {
  constexpr double kBorder = 0.1;
  double low[4], high[4];
  for (int c = 0; c < 4; ++c) {
    const Cell& cell = c < 2 ? a : b;
    const double border = kBorder * (cell.high[c % 2] - cell.low[c % 2]);
    low[c] = cell.low[c % 2] + border, high[c] = cell.high[c % 2] - border;
  }
  for (size_t k = 1; k < known_.size(); ++k) {
    if (known_[k].isFirst) continue;
    const double *const p = known_[k - 1].x, *const q = known_[k].x;
    double from = 0, to = 1;
    for (int c = 0; c < 4 && from <= to; ++c) {
      if (std::max(p[c], q[c]) < low[c] || std::min(p[c], q[c]) > high[c]) {
        from = 2;
      } else if (p[c] != q[c]) {
        const double enters = (low[c] - p[c]) / (q[c] - p[c]), leaves = (high[c] - p[c]) / (q[c] - p[c]);
        from = std::max(from, std::min(enters, leaves)), to = std::min(to, std::max(enters, leaves));
      }
    }
    if (from <= to) return true;
  }
  return false;
}

void VekBallSearch::Run(VekMathSetOfPointsND& places) {
  // Large pairs first: when time runs out, the search is coarser everywhere.
  std::deque<Pair> pairs = {{{0, 0}, 0}};
  for (int count = 0; !pairs.empty(); ++count) {
    if (count % kBreath == 0) VekMathInterruption::Check();
    const Pair pair = pairs.front();
    pairs.pop_front();
    const Cell &a = trees_[0].cells[size_t(pair.cells[0])], &b = trees_[1].cells[size_t(pair.cells[1])];
    if (AreApart(a, b)) continue;
    int cut;
    bool isParallel = false;
    if ((a.isFlat && b.isFlat) || count > kMostPairs) {
      isParallel = (a.normal ^ b.normal).Norm() <= a.turn + b.turn;
      if (!isParallel || pair.parallelCuts >= kMostParallelCuts || count > kMostPairs) {
        if (!isParallel && IsKnown(a, b)) continue;
        double x[4];
        if (Converge(a, b, x)) places.AddPoint(x);
        continue;
      }
      if (a.turn + b.turn < 1e-9) continue;  // planes
      cut = b.reach > a.reach;
    } else {
      cut = a.isFlat ? 1 : b.isFlat ? 0 : b.reach > a.reach;
    }
    const int halves = Cut(trees_[cut], pair.cells[cut]);
    for (int k = 0; k < 2; ++k) {
      Pair half = pair;
      half.cells[cut] = halves + k, half.parallelCuts += isParallel;
      pairs.push_back(half);
    }
  }
}

// Least steps, measured in the model, from the middles of both cells onto the curve.
bool VekBallSearch::Converge(const Cell& a, const Cell& b, double* x) const {
  constexpr int kMostSteps = 12;
  constexpr double kSlack = 3;  // of a cell
  constexpr double kLeastPivot = 1e-14, kLeastPart = 1e-7;
  const Cell* const cells[2] = {&a, &b};
  const double good = trees_[0].side.GetSurface()->GetToleranceObject().Epsg();
  const double far = 4 * (a.reach + b.reach);
  for (int k = 0; k < 4; ++k) x[k] = 0.5 * (cells[k / 2]->low[k % 2] + cells[k / 2]->high[k % 2]);
  for (int step = 0; step < kMostSteps; ++step) {
    VekMathVector gap;
    double columns[12], speeds[4], right[3], move[4];
    for (int i = 0; i < 2; ++i) {
      const double sign = i == 0 ? 1 : -1, r = trees_[i].distance;
      VekBlendContact contact;
      trees_[i].side.Eval(x + 2 * i, true, contact);
      if (!contact.isRegular) return false;
      gap += (contact.P + contact.N * r) * sign;
      const VekMathVector centre[2] = {contact.Pu + contact.Nu * r, contact.Pv + contact.Nv * r};
      speeds[2 * i] = contact.Pu.Norm(), speeds[2 * i + 1] = contact.Pv.Norm();
      for (int row = 0; row < 3; ++row)
        for (int k = 0; k < 2; ++k) columns[4 * row + 2 * i + k] = centre[k][row] * (sign / speeds[2 * i + k]);
    }
    if (gap.Norm() <= good) {
      // Farther away another pair is nearer to it.
      for (int k = 0; k < 4; ++k) {
        const double slack = kSlack * (cells[k / 2]->high[k % 2] - cells[k / 2]->low[k % 2]);
        if (x[k] < std::max(domain_.GetMin(k), cells[k / 2]->low[k % 2] - slack) ||
            x[k] > std::min(domain_.GetMax(k), cells[k / 2]->high[k % 2] + slack))
          return false;
      }
      return true;
    }
    (-gap).GetCoord(right);
    double squares[9], y[3];
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) squares[3 * i + j] = VekMathDot(4, columns + 4 * i, columns + 4 * j);
    VekMathSmallLu lu;
    if (lu.Factor(3, squares) && lu.PivotRatio() > kLeastPivot) {
      lu.Solve(right, y);
      for (int k = 0; k < 4; ++k) move[k] = columns[k] * y[0] + columns[4 + k] * y[1] + columns[8 + k] * y[2];
    } else {
      VekMathLeastNorm(3, 4, columns, right, move, kLeastPart);  // a ball that can't go everywhere
    }
    if (!(VekMathDot(4, move, move) < far * far)) return false;
    for (int k = 0; k < 4; ++k) {
      const double width = domain_.GetMax(k) - domain_.GetMin(k);
      x[k] = std::clamp(x[k] + move[k] / speeds[k], domain_.GetMin(k) - width, domain_.GetMax(k) + width);
    }
  }
  return false;
}
