#include "VekBallSearch.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <deque>
#include <vector>

#include "VekCanonicalSurface.h"
#include "VekMathBox.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekPatchBlock.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// Cuts of parallel cells: each four halve both. A loop much smaller than a thirtieth of a flat cell has balls that fit
// by less than the resolution.
constexpr int kMostParallelCuts = 20;
// Supports whose centres lie on each other over a whole area have no blend; nor is it worth more time.
constexpr int kMostPairs = 100000;

}  // namespace

VekBallSearch::VekBallSearch(const VekBlendSide& first, const VekBlendSide& second, double radius1, double radius2,
                             const VekMathIntervalND& domain)
    : domain_(domain), trees_{MakeTree(first, radius1, 0), MakeTree(second, radius2, 2)} {}

bool VekBallSearch::IsFor(const VekMathIntervalND& domain) const {
  for (int k = 0; k < 4; ++k)
    if (domain.GetMin(k) != domain_.GetMin(k) || domain.GetMax(k) != domain_.GetMax(k)) return false;
  return true;
}

VekBallSearch::Tree VekBallSearch::MakeTree(const VekBlendSide& side, double radius, int column) const {
  constexpr double kSharp = 1e-3;  // of the ball, or of the support if that is smaller
  const VekSurface& surface = *side.GetSurface();
  Cell whole;
  for (int k = 0; k < 2; ++k) whole.low[k] = domain_.GetMin(column + k), whole.high[k] = domain_.GetMax(column + k);
  double size = surface.EvalPoint(surface.CreateParam(whole.low[0], whole.low[1]))
                    .DistanceTo(surface.EvalPoint(surface.CreateParam(whole.high[0], whole.high[1])));
  if (!(size >= radius)) {  // else the ball is surely smaller
    VekMathBox around;
    surface.GetBoundingBox(
        VekSurLimits(whole.low[0], whole.low[1], whole.high[0], whole.high[1], surface.GetParamReference()), around);
    VekMathPoint corners[2];
    around.GetLow(corners[0]), around.GetHigh(corners[1]);
    size = corners[0].DistanceTo(corners[1]);
  }
  Tree tree{VekBallPlaces(side, side.GetSide() * radius, whole.low, whole.high),
            surface.GetContinuityAcrossPatches() > 0,
            std::max(surface.GetToleranceObject().Resolution(), kSharp * std::min(radius, size)),
            {}};
  Enclose(tree, whole);
  tree.cells.Add() = whole;
  return tree;
}

// The box of some patches of a surface, from boxes that it keeps.
static void AddHulls(const VekPatchBlock& block, const int first[2], const int last[2], VekMathBox& box) {
  bool isInside = true;
  for (int k = 0; k < 2; ++k) {
    if (block.GetLast(k) < first[k] || block.GetFirst(k) > last[k]) return;
    isInside = isInside && block.GetFirst(k) >= first[k] && block.GetLast(k) <= last[k];
  }
  if (isInside || block.IsSinglePatch()) return box.AddInside(block.GetHull());
  for (const int half : {0, 1}) AddHulls(block.GetHalf(half), first, last, box);
}

// Only where a box costs less than a few places.
void VekBallSearch::Enclose(const Tree& tree, Cell& cell) {
  const VekSurface& surface = *tree.places.GetSide().GetSurface();
  const VekSurLimits limits(cell.low[0], cell.low[1], cell.high[0], cell.high[1], surface.GetParamReference());
  VekMathBox box;
  if (surface.IsATypeOf(VekCanonicalSurface::kType)) {
    surface.GetBoundingBox(limits, box);
  } else if (surface.IsATypeOf(VekNurbsSurfaceType) && surface.GetMaxLimits().IsContaining(limits)) {
    double unused[4];
    int first[2], last[2];
    limits.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first[0], first[1], last[0], last[1]);
    AddHulls(surface.GetPatchBlock(), first, last, box);
  }
  double x[6] = {-HUGE_VAL, HUGE_VAL, -HUGE_VAL, HUGE_VAL, -HUGE_VAL, HUGE_VAL};
  if (!box.IsEmpty()) box.GetLimits(x);
  const double reach = std::fabs(tree.places.GetDistance()) + surface.GetToleranceObject().Resolution();
  for (int k = 0; k < 3; ++k) cell.around[k][0] = x[2 * k] - reach, cell.around[k][1] = x[2 * k + 1] + reach;
}

bool VekBallSearch::Cell::IsFarFrom(const Cell& other, double slack) const {
  for (int k = 0; k < 3; ++k)
    if (around[k][0] > other.around[k][1] + slack || other.around[k][0] > around[k][1] + slack) return true;
  return false;
}

double VekBallSearch::Cell::GetSize() const {
  return std::max({around[0][1] - around[0][0], around[1][1] - around[1][0], around[2][1] - around[2][0]});
}

void VekBallSearch::Measure(Tree& tree, Cell& cell) {
  if (cell.isMeasured) return;
  cell.VekBallCell::Measure(tree.places, tree.isSmooth, tree.sharp);
  cell.isMeasured = true;
  for (int c = 0; c < 3 && cell.hasBox; ++c) {
    double reach = 0;
    for (int k = 0; k < 3; ++k) reach += std::fabs(cell.axes[k][c]) * cell.half[k];
    cell.around[c][0] = std::max(cell.around[c][0], cell.box[c] - reach);
    cell.around[c][1] = std::min(cell.around[c][1], cell.box[c] + reach);
  }
}

int VekBallSearch::Cut(Tree& tree, int index) {
  const Cell& cell = tree.cells[size_t(index)];
  if (cell.halves >= 0) return cell.halves;
  const int first = static_cast<int>(tree.cells.size());
  for (const bool isHigh : {false, true}) {
    Cell half;
    std::copy_n(cell.low, 2, half.low), std::copy_n(cell.high, 2, half.high);
    (isHigh ? half.low : half.high)[cell.axis] = cell.cut;
    if (cell.hasBox)
      std::copy_n(&cell.around[0][0], 6, &half.around[0][0]);
    else
      Enclose(tree, half);
    tree.cells.Add() = half;
  }
  return tree.cells[size_t(index)].halves = first;
}

// Pairs of a stretch of the border and a cell of the other support, until none is left, or until both are flat in one.
bool VekBallSearch::MayStandOnBorder(int support, int k, bool isHigh) {
  constexpr int kMostPairs = 12;
  const double slack = trees_[support].places.GetSide().GetSurface()->GetToleranceObject().Resolution();
  Tree &own = trees_[support], &other = trees_[1 - support];
  Cell whole;
  std::copy_n(own.cells[0].low, 2, whole.low), std::copy_n(own.cells[0].high, 2, whole.high);
  whole.low[k] = whole.high[k] = isHigh ? whole.high[k] : whole.low[k];
  Tree border{VekBallPlaces(own.places.GetSide(), own.places.GetDistance(), whole.low, whole.high),
              own.isSmooth,
              own.sharp,
              {}};
  Enclose(border, whole);
  border.cells.Add() = whole;
  std::vector<std::array<int, 2>> pairs = {{0, 0}};
  for (int count = 0; !pairs.empty(); ++count) {
    const auto [onBorder, opposite] = pairs.back();
    pairs.pop_back();
    Cell &a = border.cells[size_t(onBorder)], &b = other.cells[size_t(opposite)];
    if (a.IsFarFrom(b, slack)) continue;
    Measure(border, a), Measure(other, b);
    if (a.IsFarFrom(b, slack) || a.IsApartFrom(b, slack)) continue;
    if (count >= kMostPairs || (a.isFlat && b.isFlat)) return true;
    const bool cutsBorder = !a.isFlat && (b.isFlat || a.reach > b.reach);
    const int halves = Cut(cutsBorder ? border : other, cutsBorder ? onBorder : opposite);
    for (const int half : {halves, halves + 1})
      pairs.push_back(cutsBorder ? std::array{half, opposite} : std::array{onBorder, half});
  }
  return false;
}

void VekBallSearch::Run(VekMathSetOfPointsND& places, const VekKnownTracks& known, VekMathSetOfPointsND* beside) {
  constexpr double kBeyond = 0.25;
  // Large pairs first: when time runs out, the search is coarser everywhere.
  std::deque<Pair> pairs = {{{0, 0}, 0}};
  for (int count = 0; !pairs.empty(); ++count) {
    VekMathInterruption::Check();
    const Pair pair = pairs.front();
    pairs.pop_front();
    Cell &a = trees_[0].cells[size_t(pair.cells[0])], &b = trees_[1].cells[size_t(pair.cells[1])];
    // Flat cells give places a little beyond them, too: which of them comes first decides where a ring begins.
    const double beyond = kBeyond * (a.GetSize() + b.GetSize());
    if (a.IsFarFrom(b, beyond)) continue;
    Measure(trees_[0], a), Measure(trees_[1], b);
    if (a.isSharp || b.isSharp || a.IsFarFrom(b, beyond) || a.IsApartFrom(b)) continue;
    int cut;
    bool isParallel = false;
    if ((a.isFlat && b.isFlat) || count > kMostPairs) {
      // Centres above a plane only seem to fold: where it stands still, as at the corners of drawings, by rounding.
      const bool arePlanes = a.turn + b.turn < 1e-9;
      isParallel = (a.axes[0] ^ b.axes[0]).Norm() <= a.turn + b.turn ||
                   (!arePlanes && ((a.folds && (b.folds || !a.IsCrossedBy(b))) || (b.folds && !b.IsCrossedBy(a))));
      if (!isParallel || pair.parallelCuts >= kMostParallelCuts || count > kMostPairs) {
        FindPlaces(a, b, isParallel, known, places, beside);
        continue;
      }
      if (arePlanes) continue;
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

// Cells that are still parallel, or fold, when they are smallest may hold more than one curve.
void VekBallSearch::FindPlaces(const VekBallCell& a, const VekBallCell& b, bool isParallel, const VekKnownTracks& known,
                               VekMathSetOfPointsND& places, VekMathSetOfPointsND* beside) const {
  constexpr double kSlack = 3;  // of a cell
  const bool isSmooth = trees_[0].isSmooth && trees_[1].isSmooth;
  if (isSmooth && !isParallel && known.PassThrough(a, b)) return;
  const VekBallCell* const cells[2] = {&a, &b};
  double x[4];
  for (int k = 0; k < 4; ++k) x[k] = 0.5 * (cells[k / 2]->low[k % 2] + cells[k / 2]->high[k % 2]);
  if (!Converge(a, b, x) || (isSmooth && !isParallel && known.Hold(a, b, x))) return;
  bool isInside = true;
  for (int k = 0; k < 4; ++k) {
    // Farther away another pair is nearer to it.
    const double slack = kSlack * (cells[k / 2]->high[k % 2] - cells[k / 2]->low[k % 2]);
    if (x[k] < cells[k / 2]->low[k % 2] - slack || x[k] > cells[k / 2]->high[k % 2] + slack) return;
    isInside = isInside && x[k] >= domain_.GetMin(k) && x[k] <= domain_.GetMax(k);
  }
  const int count = places.GetNumberOfPoints();
  if (isSmooth && isInside)
    places.AddPoint(x);
  else
    FindStretches(a, b, x, places);
  if (beside && places.GetNumberOfPoints() == count && IsAlmostInside(x)) beside->AddPoint(x);
}

bool VekBallSearch::IsAlmostInside(const double* x) const {
  for (int k = 0; k < 4; ++k) {
    const VekBlendSide& side = trees_[k / 2].places.GetSide();
    const VekBlendContact contact = side.Eval(x + k / 2 * 2, false);
    const double beyond = std::max(domain_.GetMin(k) - x[k], x[k] - domain_.GetMax(k));
    if (beyond * (k % 2 ? contact.Pv : contact.Pu).Norm() > side.GetSurface()->GetToleranceObject().Resolution())
      return false;
  }
  return true;
}

// Follows the curve through x, on patches that go on beyond their limits, as far as both cells reach. It may leave
// these and come back.
void VekBallSearch::FindStretches(const VekBallCell& a, const VekBallCell& b, const double* x,
                                  VekMathSetOfPointsND& places) const {
  constexpr double kStep = 0.125, kBeyond = 0.5;  // of a cell
  constexpr int kMostSteps = 32;                  // either way
  struct Place {
    double x[4];
  };
  double low[4], high[4], width[4];
  for (int k = 0; k < 4; ++k) {
    const VekBallCell& cell = k < 2 ? a : b;
    width[k] = cell.high[k % 2] - cell.low[k % 2];
    low[k] = std::max(cell.low[k % 2], domain_.GetMin(k)), high[k] = std::min(cell.high[k % 2], domain_.GetMax(k));
  }
  std::deque<Place> line(1);
  std::copy_n(x, 4, line[0].x);
  double at[4];
  if (!Converge(a, b, line[0].x, at)) return;
  for (const int sense : {1, -1}) {
    double formerly = DBL_MAX, way[4];
    for (int k = 0; k < 4; ++k) way[k] = sense * at[k];
    for (int step = 0; step < kMostSteps; ++step) {
      Place next = sense > 0 ? line.back() : line.front();
      double tangent[4], longest = 0, beyond = 0;
      for (int k = 0; k < 4; ++k) longest = std::max(longest, std::fabs(way[k]) / width[k]);
      if (!(longest > 0)) break;
      for (int k = 0; k < 4; ++k) next.x[k] += way[k] * (kStep / longest);
      if (!Converge(a, b, next.x, tangent)) break;
      const double forward = VekMathDot(4, tangent, way) < 0 ? -1 : 1;
      for (int k = 0; k < 4; ++k) way[k] = forward * tangent[k];
      sense > 0 ? line.push_back(next) : line.push_front(next);
      for (int k = 0; k < 4; ++k)
        beyond = std::max(beyond, std::max(low[k] - next.x[k], next.x[k] - high[k]) / width[k]);
      if (beyond > kBeyond && beyond > formerly) break;
      formerly = beyond;
    }
  }
  const auto isInside = [&](const Place& place) {
    for (int k = 0; k < 4; ++k)
      if (place.x[k] < low[k] || place.x[k] > high[k]) return false;
    return true;
  };
  for (size_t i = 0; i < line.size(); ++i) {
    if (isInside(line[i])) {
      const size_t first = i;
      while (i + 1 < line.size() && isInside(line[i + 1])) ++i;
      places.AddPoint(line[(first + i) / 2].x);
    } else if (i + 1 < line.size() && !isInside(line[i + 1])) {
      // A corner between two steps.
      double from = 0, to = 1;
      const double *const p = line[i].x, *const q = line[i + 1].x;
      for (int k = 0; k < 4; ++k) {
        const double enters = (low[k] - p[k]) / (q[k] - p[k]), leaves = (high[k] - p[k]) / (q[k] - p[k]);
        from = std::max(from, std::min(enters, leaves)), to = std::min(to, std::max(enters, leaves));
      }
      if (!(from < to)) continue;
      Place corner;
      for (int k = 0; k < 4; ++k) corner.x[k] = p[k] + 0.5 * (from + to) * (q[k] - p[k]);
      if (Converge(a, b, corner.x) && isInside(corner)) places.AddPoint(corner.x);
    }
  }
}

// Least steps onto the curve, and its tangent there. Steps are measured in the model, or by the cells where these end
// at creases: then the place found lies in them, or close by, if the curve passes at all.
bool VekBallSearch::Converge(const VekBallCell& a, const VekBallCell& b, double* x, double* tangent) const {
  constexpr int kMostSteps = 12;
  constexpr double kLeastPivot = 1e-14, kLeastPart = 1e-7;
  constexpr double kRounding = 1e-13;  // of the largest derivative
  const VekBallCell* const cells[2] = {&a, &b};
  constexpr double kGoodPart = 1e-6;  // of the ball: what is off by more is not tangent
  const double good = std::min(
      trees_[0].places.GetSide().GetSurface()->GetToleranceObject().Epsg(),
      kGoodPart * std::min(std::fabs(trees_[0].places.GetDistance()), std::fabs(trees_[1].places.GetDistance())));
  constexpr double kFar = 16;  // cells
  // Balls that nearly fill a gap may be far aside of the curve although they fit: one more step leads there.
  double fitting[4], least = HUGE_VAL;
  const auto takeFitting = [&] {
    if (least < HUGE_VAL) std::copy_n(fitting, 4, x);
    return least < HUGE_VAL;
  };
  for (int step = 0; step < kMostSteps; ++step) {
    VekMathVector gap;
    double columns[12], units[4], right[3], move[4];
    for (int i = 0; i < 2; ++i) {
      const double sign = i == 0 ? 1 : -1, r = trees_[i].places.GetDistance();
      VekBlendContact contact;
      if (trees_[i].isSmooth)
        trees_[i].places.GetSide().Eval(x + 2 * i, true, contact);
      else
        trees_[i].places.GetSide().EvalPatch(cells[i]->patch, x + 2 * i, true, contact);
      if (!contact.isRegular) return takeFitting();
      gap += (contact.P + contact.N * r) * sign;
      const VekMathVector centre[2] = {contact.Pu + contact.Nu * r, contact.Pv + contact.Nv * r};
      for (int k = 0; k < 2; ++k) units[2 * i + k] = cells[i]->high[k] - cells[i]->low[k];
      for (int row = 0; row < 3; ++row)
        for (int k = 0; k < 2; ++k) columns[4 * row + 2 * i + k] = centre[k][row] * (sign * units[2 * i + k]);
    }
    const double miss = gap.Norm();
    if (least < HUGE_VAL) return miss < least || takeFitting();
    if (miss <= good) {
      std::copy_n(x, 4, fitting), least = miss;
      for (int k = 0; k < 4 && tangent; ++k) {
        VekMathVector others[3];
        for (int j = 0, n = 0; j < 4; ++j)
          if (j != k) others[n++] = VekMathVector(columns[j], columns[4 + j], columns[8 + j]);
        tangent[k] = (k % 2 ? -1 : 1) * ((others[0] ^ others[1]) * others[2]) * units[k];
      }
    }
    (-gap).GetCoord(right);
    // Where both balls stand still in one way, in a plane along the axes, a whole row is rounding.
    double largest = 0;
    for (const double c : columns) largest = std::max(largest, std::fabs(c));
    for (double& c : columns)
      if (std::fabs(c) <= kRounding * largest) c = 0;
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
    if (!(VekMathDot(4, move, move) < kFar * kFar)) return takeFitting();
    for (int k = 0; k < 4; ++k) {
      const double width = domain_.GetMax(k) - domain_.GetMin(k);
      x[k] = std::clamp(x[k] + move[k] * units[k], domain_.GetMin(k) - width, domain_.GetMax(k) + width);
    }
  }
  return takeFitting();
}
