/*
 * Searches a surface for the place nearest to a point, or for the places where the distance is
 * locally least, by dividing it into ever smaller parts. Blocks of patches, and below them cells
 * within one patch, form a tree that grows as searches split its nodes and is kept for later
 * points. Look bounds half the squared distance over a cell, Judge decides whether the cell is
 * dropped, split or handed to the Newton steps of Descend. Both searches begin with Prepare, which
 * stores the point and discards a tree that no longer fits the surface.
 */
#include "VekPtSurSearch.h"

#include <algorithm>
#include <cmath>

#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

constexpr double kHuge = 1e150;   // as an error: nothing is known
constexpr double kNoise = 1e-15;  // relative, on a difference of coordinates
constexpr int kMaxVisits = 50000;
constexpr size_t kMaxCells = size_t(1) << 17;

// The least value of slope x + 1/2 x bend x over a rectangle, and where it is taken. `bend`: xx, xy, yy.
double MinimizeQuadratic(const double slope[2], const double bend[3], const double low[2], const double high[2],
                         double at[2]) {
  // The stationary point solves bend x = -slope and is a minimum if the matrix is positive
  // definite. The determinant is measured against its own terms, as a nearly singular matrix would
  // give a meaningless point. The value there is half the linear part: slope (-1, 0) and bend (1,
  // 0, 1) give the point (1, 0) and the value -0.5.
  const double determinant = bend[0] * bend[2] - bend[1] * bend[1];
  if (bend[0] > 0 && determinant > 1e-14 * bend[0] * bend[2]) {
    const double x = (bend[1] * slope[1] - bend[2] * slope[0]) / determinant;
    const double y = (bend[1] * slope[0] - bend[0] * slope[1]) / determinant;
    if (x >= low[0] && x <= high[0] && y >= low[1] && y <= high[1]) {
      at[0] = x, at[1] = y;
      return 0.5 * (slope[0] * x + slope[1] * y);
    }
  }
  // Otherwise the minimum lies on the border, where one variable is fixed and a parabola in the
  // other is left. One that does not bend upwards is least at an end. Sides without length work
  // too, as both ends are then the same.
  double least = HUGE_VAL;
  for (int k = 0; k < 2; ++k) {  // the borders at which variable k is fixed
    const int j = 1 - k;
    for (const double fixed : {low[k], high[k]}) {
      const double rise = slope[j] + bend[1] * fixed, curve = bend[2 * j];
      const double start = fixed * (slope[k] + 0.5 * bend[2 * k] * fixed);
      double free;
      if (curve > 0)
        free = std::clamp(-rise / curve, low[j], high[j]);
      else
        free = low[j] * (rise + 0.5 * curve * low[j]) <= high[j] * (rise + 0.5 * curve * high[j]) ? low[j] : high[j];
      const double value = start + free * (rise + 0.5 * curve * free);
      if (value < least) least = value, at[k] = fixed, at[j] = free;
    }
  }
  return least;
}

// The largest length of a vector whose coordinates lie so far from a given one.
double GetReach(const VekMathInterval* x, const double* from) {
  double sum = 0;
  for (int c = 0; c < 3; ++c) {
    // The farther end of the interval counts: from 1 to the interval 0 to 4 it is 3.
    const double most = std::max(from[c] - x[c].GetMin(), x[c].GetMax() - from[c]);
    sum += most * most;
  }
  return std::sqrt(sum);
}
double GetReach(const VekMathInterval* x) {
  constexpr double kOrigin[3] = {0, 0, 0};
  return GetReach(x, kOrigin);
}

}  // namespace

VekPtSurSearch::VekPtSurSearch(const VekSurface& surface, const VekSurLimits& limits)
    : surface_(surface),
      resolution_(surface.GetToleranceObject().Resolution()),
      epsilon_(surface.GetToleranceObject().Epsg()),
      maxDistance_(VekMathInfinite * surface.GetToleranceObject().Scale()),
      changes_(surface.GetChangeCounter()) {
  limits.GetExtremities(domainLow_[0], domainLow_[1], domainHigh_[0], domainHigh_[1]);
  // The arrays passed are the domain itself, so the minimum and maximum taken in SetLimits leave
  // it as it is.
  SetLimits(domainLow_, domainHigh_);
}

// The tree covers the domain, the smallest rectangle around the limits set so far. Narrower limits
// reuse the tree and are applied per cell in Look and per block in GetBound. Limits that go beyond
// the domain enlarge it and empty blocks_, which makes the next Prepare build the tree again.
void VekPtSurSearch::SetLimits(const double low[2], const double high[2]) {
  bool isCovered = true;
  for (int k = 0; k < 2; ++k) {
    limitLow_[k] = low[k], limitHigh_[k] = high[k];
    isCovered = isCovered && low[k] >= domainLow_[k] && high[k] <= domainHigh_[k];
    domainLow_[k] = std::min(domainLow_[k], low[k]), domainHigh_[k] = std::max(domainHigh_[k], high[k]);
  }
  if (!isCovered) blocks_.clear();
  // The patches that the limits reach: GetBound rules out blocks without any of them, and Locate
  // stays among them.
  const VekSurLimits own(low[0], low[1], high[0], high[1], surface_.GetParamReference());
  double unused[4];
  own.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], firstPatch_[0], firstPatch_[1], lastPatch_[0],
                          lastPatch_[1]);
}

void VekPtSurSearch::Prepare(const VekMathPoint& point) {
  point_ = point;
  pointSize_ = std::fabs(point[0]) + std::fabs(point[1]) + std::fabs(point[2]);
  waiting_.clear();
  visits_ = 0;
  isComplete_ = true;
  // Boxes and expansions were computed from the surface as it was, so none of them may outlive a
  // change.
  if (const unsigned changes = surface_.GetChangeCounter(); changes != changes_) {
    changes_ = changes;
    blocks_.clear();
    SetLimits(limitLow_, limitHigh_);  // patches may have been added
  }
  // The tree is carried from point to point until it holds 131072 cells. It is thrown away here
  // and not during a search, because the waiting indices and the links between nodes refer to
  // positions in these vectors.
  if (!blocks_.empty() && cells_.size() < kMaxCells) return;
  blocks_.clear();
  cells_.clear();
  const VekSurLimits domain(domainLow_[0], domainLow_[1], domainHigh_[0], domainHigh_[1], surface_.GetParamReference());
  double unused[4];
  int first[2], last[2];
  domain.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first[0], first[1], last[0], last[1]);
  AddBlock(first, last);
}

// --- Blocks and cells
// --------------------------------------------------------------------------------------------------

int VekPtSurSearch::AddBlock(const int first[2], const int last[2]) {
  // Appends a block and returns its rank. This can move the whole vector, so a reference to a
  // block does not survive the call.
  Block block;
  for (int k = 0; k < 2; ++k) block.first[k] = first[k], block.last[k] = last[k];
  // Boxes end with the definition; a border patch that goes on has none.
  double low[2], high[2];
  surface_.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const VekSurPatchAxis* const axes[2] = {surface_.GetParamReference()->GetAxisU(),
                                          surface_.GetParamReference()->GetAxisV()};
  // A block with a patch that goes on beyond the definition keeps the huge box set below, which
  // rules nothing out. Splitting separates it from the patches that have a box. Without an axis
  // there is one patch, number 1.
  bool hasBox = !blocks_.empty();  // the first one is never left out
  for (int k = 0; k < 2; ++k) {
    const int firstOfAll = axes[k] ? axes[k]->first : 1, lastOfAll = axes[k] ? axes[k]->GetLast() : 1;
    hasBox = hasBox && (first[k] > firstOfAll || domainLow_[k] >= low[k]) &&
             (last[k] < lastOfAll || domainHigh_[k] <= high[k]);
  }
  std::fill(block.low, block.low + 3, -kHuge), std::fill(block.high, block.high + 3, kHuge);
  if (hasBox) {
    // Along the tangent plane in the middle: patches that are small for their curvature lie in a thin box.
    int patch[2];
    double at[2], jet[9];
    for (int k = 0; k < 2; ++k) {
      patch[k] = first[k] + (last[k] - first[k]) / 2;
      at[k] = axes[k] && axes[k]->GetCount() > 1 ? 0.5 * (axes[k]->GetLow(patch[k]) + axes[k]->GetLow(patch[k] + 1))
                                                 : 0.5 * (low[k] + high[k]);
    }
    ++evaluations_;
    surface_.EvalJet(patch[0], patch[1], at[0], at[1], 1, jet);
    block.axes[0] = VekMathVector(jet + 3), block.axes[2] = block.axes[0] ^ VekMathVector(jet + 6);
    block.axes[0].Normalize();
    block.axes[2].Normalize();
    // Built from the other two, so that the three are perpendicular to each other: GetBound adds
    // the squares of the gaps along them.
    block.axes[1] = block.axes[2] ^ block.axes[0];
    if (std::fabs(block.axes[0] * block.axes[2]) > 1e-6)  // no tangent plane
      block.axes[0] = VekMathVector(1, 0, 0), block.axes[1] = VekMathVector(0, 1, 0),
      block.axes[2] = VekMathVector(0, 0, 1);
    VekMathInterval extents[3];
    surface_.GetHullExtents(first[0], first[1], last[0], last[1], 3, block.axes, extents);
    for (int k = 0; k < 3; ++k) block.low[k] = extents[k].GetMin(), block.high[k] = extents[k].GetMax();
  }
  blocks_.push_back(block);
  return static_cast<int>(blocks_.size()) - 1;
}

// The border in question lies between `patch` and the next one. On a crease the distance can be
// least without its derivative being zero, so Judge must know of it. Where there are no knots to
// prove the border smooth it counts as a crease: that may cost further splitting but loses no
// place.
bool VekPtSurSearch::IsCrease(int direction, int patch) const {
  const VekKnotVector* const knots = direction == 0 ? surface_.GetKnotVectorU() : surface_.GetKnotVectorV();
  // The normal, and with it an offset, is one order less smooth than the surface.
  const int order = surface_.IsATypeOf(VekProcOffsetSurfaceType) ? 2 : 1;
  return !knots || !knots->IsContinuousOnDomain(order, patch, patch + 1);
}

// Whether a side of a patch is a single point: a pole, an apex, a pointed end.
bool VekPtSurSearch::IsPoint(const int patch[2], const double low[2], const double high[2], int direction,
                             double border) {
  double first[3] = {0, 0, 0};
  // Share 0 comes first because it gives the point that the others are compared with. The two
  // inner shares tell a closed side, whose ends meet as well, from a single point.
  for (const double share : {0.0, 1.0, 0.45, 0.8}) {
    double at[2], jet[3];
    at[direction] = border, at[1 - direction] = low[1 - direction] + share * (high[1 - direction] - low[1 - direction]);
    ++evaluations_;
    surface_.EvalJet(patch[0], patch[1], at[0], at[1], 0, jet);
    if (share == 0) std::copy(jet, jet + 3, first);
    if (VekMathPoint(jet).SquareDistanceTo(VekMathPoint(first)) > epsilon_ * epsilon_) return false;
  }
  return true;
}

int VekPtSurSearch::AddCellOfPatch(const int patch[2]) {
  double low[2], high[2];
  int edges = 0, points = 0;
  bool isFirst[2], isLast[2];
  const VekSurPatchAxis* const axes[2] = {surface_.GetParamReference()->GetAxisU(),
                                          surface_.GetParamReference()->GetAxisV()};
  for (int k = 0; k < 2; ++k) {
    isFirst[k] = patch[k] == blocks_[0].first[k], isLast[k] = patch[k] == blocks_[0].last[k];
    // The outermost patches end where the domain ends, inside or beyond the patch. An axis that is
    // null is not touched here: its only patch is both the first and the last.
    low[k] = isFirst[k] ? domainLow_[k] : axes[k]->GetLow(patch[k]);
    high[k] = isLast[k] ? domainHigh_[k] : axes[k]->GetLow(patch[k] + 1);
    // The flags of the second direction lie two bits above those of the first. An end of the
    // domain gets no edge flag here, since the limits of a search may lie elsewhere; Look sets it.
    if (!isFirst[k] && IsCrease(k, patch[k] - 1)) edges |= kLowU << (2 * k);
    if (!isLast[k] && IsCrease(k, patch[k])) edges |= kHighU << (2 * k);
  }
  for (int k = 0; k < 2; ++k) {
    if (isFirst[k] && IsPoint(patch, low, high, k, low[k])) points |= kLowU << (2 * k);
    if (isLast[k] && IsPoint(patch, low, high, k, high[k])) points |= kHighU << (2 * k);
  }
  return AddCell(patch, low, high, edges, points);
}

int VekPtSurSearch::AddCell(const int patch[2], const double low[2], const double high[2], int edges, int points) {
  Cell cell;
  // Expands the surface about the middle of the cell as c + a x + b y + e xx + f xy + g yy, where
  // x and y run from -1 to 1. Errors are kept as a constant plus a factor for the distance of the
  // point from the middle. They thus hold for whatever point comes, and Look needs no evaluation
  // of the surface.
  for (int k = 0; k < 2; ++k) {
    cell.patch[k] = patch[k], cell.low[k] = low[k], cell.high[k] = high[k];
    cell.middle[k] = 0.5 * (low[k] + high[k]);
    // The larger of the two halves: a middle that was rounded must not leave a border outside -1
    // to 1.
    cell.half[k] = std::max(high[k] - cell.middle[k], cell.middle[k] - low[k]);
  }
  cell.edges = static_cast<unsigned char>(edges), cell.points = static_cast<unsigned char>(points);

  double jet[3 * VekJetSize(2)];
  Evaluate(patch, cell.middle, jet);
  VekMathInterval over[3 * VekJetSize(3)];
  surface_.EvalJet(patch[0], patch[1], VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1]), 3, over);
  const double u = cell.half[0], v = cell.half[1];
  cell.c = VekMathPoint(jet);
  cell.a = VekMathVector(jet + 3) * u, cell.b = VekMathVector(jet + 6) * v;
  // The jet holds Taylor coefficients, so e and g are half the second derivatives. That is where
  // the factors 2 below come from, and the 6 and 2 at the third order.
  cell.e = VekMathVector(jet + 9) * (u * u), cell.f = VekMathVector(jet + 12) * (u * v);
  cell.g = VekMathVector(jet + 15) * (v * v);

  // The derivatives of the surface over the cell less those of the expansion: by enclosures of the third order, which
  // grow from the middle, or of the second. Those up to the first order serve where there is nothing better.
  const int continuity = surface_.GetContinuityInPatch(patch[0], patch[1]);
  const double uuu = GetReach(over + 18) * u * u * u, uuv = GetReach(over + 21) * u * u * v,
               uvv = GetReach(over + 24) * u * v * v, vvv = GetReach(over + 27) * v * v * v;
  // How far the second derivatives xx, xy and yy can move from their values in the middle: a third
  // derivative for a way of at most 1 in x, plus one for a way of at most 1 in y.
  const double third[3] = {6 * uuu + 2 * uuv, 2 * uuv + 2 * uvv, 2 * uvv + 6 * vvv};
  const double second[3] = {2 * GetReach(over + 9, jet + 9) * u * u, GetReach(over + 12, jet + 12) * u * v,
                            2 * GetReach(over + 15, jet + 15) * v * v};
  double rest[3], restOfSlope[3], restOfValue = 0;
  for (int k = 0; k < 3; ++k) {
    // An error of the second derivative that grows linearly from the middle integrates to 1/2 of
    // it in the slope and 1/6 in the value; a constant one gives 1 and 1/2. With third 1.2 and
    // second 1 the rests are 1, 0.6 and 0.2. Without continuous second derivatives in the patch
    // the third order proves nothing.
    const double best = continuity >= 2 ? third[k] : kHuge;
    rest[k] = std::min(best, second[k]);
    restOfSlope[k] = std::min(0.5 * best, second[k]);
    restOfValue += (k == 1 ? 2 : 1) * std::min(best / 6, 0.5 * second[k]);
  }
  const double offA = GetReach(over + 3, jet + 3) * u, offB = GetReach(over + 6, jet + 6) * v;
  const double all = GetReach(over, jet);
  const double a = cell.a.Norm(), b = cell.b.Norm(), e = cell.e.Norm(), f = cell.f.Norm(), g = cell.g.Norm();
  // Cuts across the direction in which the surface bends more. The small share of the length
  // decides where it hardly bends, so that long cells become shorter.
  cell.splitsU = 2 * e + rest[0] + 0.05 * a > 2 * g + rest[2] + 0.05 * b;

  // The expansion of second order is used if the first derivative is continuous in the patch and
  // the rest is no larger than what the enclosures of the first derivatives allow.
  if (continuity >= 1 && restOfValue <= offA + offB) {
    // Half the squared distance by the product rule. What it differs from its expansion vanishes at the middle and
    // grows at least linearly from there, hence 1/2 and 1/6.
    const double restA = restOfSlope[0] + restOfSlope[1], restB = restOfSlope[1] + restOfSlope[2];
    const double turnA = 2 * e + f + restA, turnB = f + 2 * g + restB;
    const double ae = std::fabs(cell.a * cell.e), af = std::fabs(cell.a * cell.f), ag = std::fabs(cell.a * cell.g);
    const double be = std::fabs(cell.b * cell.e), bf = std::fabs(cell.b * cell.f), bg = std::fabs(cell.b * cell.g);
    const double bulge = e + f + g + restOfValue, size = a + b + bulge;
    // The second derivative in x is Sx Sx + (S - point) Sxx. Its first product differs from aa by
    // 4 ae + 2 af + 2 a restA + turnA turnA at most. The second adds 2 ae + 2 be + 2 bulge e, and
    // rest[0] times the distance to the point, which is at most `size` more than the distance from
    // the middle.
    cell.bend[0][0] = 6 * ae + 2 * af + 2 * be + 2 * a * restA + turnA * turnA + 2 * bulge * e + size * rest[0];
    cell.bend[1][0] = 2 * (be + af + ag + bf) + restA * b + restB * a + turnA * turnB + bulge * f + size * rest[1];
    cell.bend[2][0] = 6 * bg + 2 * bf + 2 * ag + 2 * b * restB + turnB * turnB + 2 * bulge * g + size * rest[2];
    for (int k = 0; k < 3; ++k) cell.bend[k][1] = rest[k];
    cell.slope[0][0] = 0.5 * (cell.bend[0][0] + cell.bend[1][0]), cell.slope[0][1] = restA;
    cell.slope[1][0] = 0.5 * (cell.bend[1][0] + cell.bend[2][0]), cell.slope[1][1] = restB;
    cell.value[0] = (cell.bend[0][0] + 2 * cell.bend[1][0] + cell.bend[2][0]) / 6, cell.value[1] = restOfValue;
  } else {
    // The surface may bend sharply inside: only the enclosures of its first derivatives hold, or of its points.
    cell.splitsU = a + 2 * e > b + 2 * g;
    cell.e = cell.f = cell.g = VekMathVector();
    // Errors this large keep Judge from concluding anything from second derivatives, so the slopes
    // must decide or the cell is split.
    for (auto& bend : cell.bend) bend[0] = bend[1] = kHuge;
    const double off = offA + offB;
    // The linear expansion is kept unless its error exceeds twice the reach of the points
    // themselves. In that case the cell is treated as a ball of radius `all` about its middle,
    // with no usable slopes.
    if (off <= 2 * all) {
      const double size = a + b + off;
      cell.value[0] = (a + b) * off + 0.5 * off * off, cell.value[1] = off;
      cell.slope[0][0] = size * offA + off * a, cell.slope[0][1] = offA;
      cell.slope[1][0] = size * offB + off * b, cell.slope[1][1] = offB;
    } else {
      cell.a = cell.b = VekMathVector();
      cell.value[0] = 0.5 * all * all, cell.value[1] = all;
      for (auto& slope : cell.slope) slope[0] = slope[1] = kHuge;
    }
  }
  cell.aa = cell.a * cell.a, cell.ab = cell.a * cell.b, cell.bb = cell.b * cell.b;
  cells_.push_back(cell);
  return static_cast<int>(cells_.size()) - 1;
}

bool VekPtSurSearch::Split(int index, int parts[2]) {
  // Index -1 - n stands for block n, any other for a cell. Parts are built when first asked for
  // and found again later. A second part of 0 means that there is one part: the second half of a
  // cell has an index of at least 1, that of a block a negative one.
  if (index < 0) {
    const size_t rank = size_t(-1 - index);
    // A copy, because AddBlock and AddCell can move the vectors. Results are written back by rank.
    const Block block = blocks_[rank];
    const int counts[2] = {block.last[0] - block.first[0], block.last[1] - block.first[1]};
    if (counts[0] == 0 && counts[1] == 0) {
      if (block.cell < 0) {
        const int cell = AddCellOfPatch(block.first);
        blocks_[rank].cell = cell;
      }
      parts[0] = blocks_[rank].cell, parts[1] = 0;
      return true;
    }
    if (block.part < 0) {
      // Patches 1 to 5 become 1 to 3 and 4 to 5. The halves are appended one right after the
      // other, so the rank of the first is enough to find both.
      const int k = counts[0] >= counts[1] ? 0 : 1, middle = block.first[k] + counts[k] / 2;
      int last[2] = {block.last[0], block.last[1]}, first[2] = {block.first[0], block.first[1]};
      last[k] = middle, first[k] = middle + 1;
      const int part = AddBlock(block.first, last);
      AddBlock(first, block.last);
      blocks_[rank].part = part;
    }
    parts[0] = -1 - blocks_[rank].part, parts[1] = parts[0] - 1;
    return true;
  }
  const Cell cell = cells_[size_t(index)];
  if (cell.part < 0) {
    int k = cell.splitsU ? 0 : 1;
    // When the borders are neighbouring floating-point numbers, no value lies between them and the
    // other direction is tried. False means that neither direction can be divided.
    if (!(cell.middle[k] > cell.low[k] && cell.middle[k] < cell.high[k])) k = 1 - k;
    if (!(cell.middle[k] > cell.low[k] && cell.middle[k] < cell.high[k])) return false;
    double low[2] = {cell.low[0], cell.low[1]}, high[2] = {cell.high[0], cell.high[1]};
    low[k] = high[k] = cell.middle[k];
    const int lowSide = kLowU << (2 * k), highSide = kHighU << (2 * k);
    // The new side lies inside a patch, so it is neither a crease nor a single point. The outer
    // sides hand their flags on to the halves that still have them.
    const int part = AddCell(cell.patch, cell.low, high, cell.edges & ~highSide, cell.points & ~highSide);
    AddCell(cell.patch, low, cell.high, cell.edges & ~lowSide, cell.points & ~lowSide);
    cells_[size_t(index)].part = part;
  }
  parts[0] = cells_[size_t(index)].part, parts[1] = parts[0] + 1;
  return true;
}

// --- What they say about a point
// ---------------------------------------------------------------------------------------

double VekPtSurSearch::GetBound(const Block& block) const {
  // Half the squared distance to the box, the same measure as the bounds of cells, so that both
  // can wait in one heap. Blocks without a patch inside the limits are infinitely far.
  double sum = 0;
  for (int k = 0; k < 2; ++k)
    if (block.last[k] < firstPatch_[k] || block.first[k] > lastPatch_[k]) return HUGE_VAL;
  const VekMathVector point(point_[0], point_[1], point_[2]);
  for (int c = 0; c < 3; ++c) {
    const double x = point * block.axes[c], gap = std::max({block.low[c] - x, x - block.high[c], 0.0});
    sum += gap * gap;
  }
  return 0.5 * sum;
}

bool VekPtSurSearch::Look(const Cell& cell, View& view) const {
  // Cuts the cell to the limits and bounds the distance over what is left; false if nothing is. A
  // cell from 0 to 1 with a limit at 0.75 starts at (0.75 - 0.5) / 0.5 = 0.5 in its own variable.
  // A limit counts as an edge, since the distance may be least there without a zero derivative.
  view.edges = cell.edges, view.points = cell.points;
  for (int k = 0; k < 2; ++k) {
    const int lowSide = kLowU << (2 * k), highSide = kHighU << (2 * k);
    view.from[k] = cell.low[k], view.to[k] = cell.high[k];
    view.low[k] = -1, view.high[k] = 1;
    if (cell.low[k] <= limitLow_[k]) {
      view.edges |= lowSide;
      if (cell.low[k] < limitLow_[k]) {
        // The part now ends at the limit and no longer reaches the side that is a single point.
        view.points &= ~lowSide;
        view.from[k] = limitLow_[k], view.low[k] = (limitLow_[k] - cell.middle[k]) / cell.half[k];
      }
    }
    if (cell.high[k] >= limitHigh_[k]) {
      view.edges |= highSide;
      if (cell.high[k] > limitHigh_[k]) {
        view.points &= ~highSide;
        view.to[k] = limitHigh_[k], view.high[k] = (limitHigh_[k] - cell.middle[k]) / cell.half[k];
      }
    }
    // What the limits only touch belongs to the neighbour.
    if (view.from[k] > view.to[k] || (view.from[k] == view.to[k] && limitLow_[k] < limitHigh_[k])) return false;
  }
  const VekMathVector gap = cell.c - point_;
  const double square = gap * gap;
  view.distance = std::sqrt(square);
  view.noise = kNoise * (view.distance + 2 * pointSize_);
  view.constant = 0.5 * square;
  view.slope[0] = gap * cell.a, view.slope[1] = gap * cell.b;
  view.bend[0] = cell.aa + 2 * (gap * cell.e);
  view.bend[1] = cell.ab + gap * cell.f;
  view.bend[2] = cell.bb + 2 * (gap * cell.g);
  // No place in the part is nearer than `least` tells, and the one at view.at is no farther than
  // `most` tells. Both are halves of squared distances.
  const double value = view.constant + MinimizeQuadratic(view.slope, view.bend, view.low, view.high, view.at);
  const double error = cell.value[0] + cell.value[1] * view.distance + view.noise * view.distance;
  view.least = value - error, view.most = value + error;
  return true;
}

// Whether the part holds a place where the distance is least, or is sure to hold one at most. It shrinks to the side
// that the place must lie on.
VekPtSurSearch::Verdict VekPtSurSearch::Judge(const Cell& cell, View& view) const {
  bool isFixed[2];
  double slopeError[2];
  const double lengths[2] = {std::sqrt(cell.aa), std::sqrt(cell.bb)};
  for (int k = 0; k < 2; ++k) {
    isFixed[k] = view.from[k] == view.to[k];
    slopeError[k] = cell.slope[k][0] + cell.slope[k][1] * view.distance + view.noise * lengths[k];
  }
  // Direction 0 gets a second look, because fixing direction 1 narrows the range of its
  // derivative.
  for (int pass = 0; pass < 3; ++pass) {  // a fixed side narrows what the other derivative can be
    const int k = pass % 2, j = 1 - k;
    if (isFixed[k]) continue;
    const double own = view.bend[2 * k], other = view.bend[1];
    // The range of the derivative over the part, errors included. A slope of 3 with an error of 1,
    // an own bend of 1 and a mixed one of 0.5 over -1 to 1 gives at least 0.5: the distance rises
    // everywhere, and is least on the low side.
    const double lowest = view.slope[k] - slopeError[k] + std::min(own * view.low[k], own * view.high[k]) +
                          std::min(other * view.low[j], other * view.high[j]);
    const double highest = view.slope[k] + slopeError[k] + std::max(own * view.low[k], own * view.high[k]) +
                           std::max(other * view.low[j], other * view.high[j]);
    if (!(lowest > 0) && !(highest < 0)) continue;
    const int side = (lowest > 0 ? kLowU : kHighU) << (2 * k);
    // Beyond a smooth side the distance goes on falling, so the minimum belongs to a neighbour.
    if (!(view.edges & side)) return Verdict::kEmpty;
    if (lowest > 0)
      view.to[k] = view.from[k], view.high[k] = view.low[k];
    else
      view.from[k] = view.to[k], view.low[k] = view.high[k];
    isFixed[k] = true;
    // Every value of the other variable gives this same point, so one is picked.
    if (view.points & side) {
      view.to[j] = view.from[j], view.high[j] = view.low[j];
      return Verdict::kSingle;
    }
  }
  // The second derivatives that are left: convex over the whole part, or nowhere.
  double least[3], most[3];
  for (int k = 0; k < 3; ++k) {
    const double error = cell.bend[k][0] + cell.bend[k][1] * view.distance,
                 bend = k == 1 ? std::fabs(view.bend[1]) : view.bend[k];
    least[k] = bend - error, most[k] = bend + error;
  }
  const bool isFree = !isFixed[0] && !isFixed[1];
  // A fixed direction has no say. If both are free, the least diagonal and the largest mixed
  // derivative must still make a positive definite matrix. Then two minima cannot exist in the
  // part.
  if ((isFixed[0] || least[0] > 0) && (isFixed[1] || least[2] > 0) &&
      (!isFree || least[0] * least[2] > most[1] * most[1]))
    return Verdict::kSingle;
  // Without edges in the free directions a minimum would need zero derivatives and no downward
  // bend. A negative second derivative throughout, or a mixed one that outweighs both others,
  // excludes that.
  const int ends[2] = {isFixed[0] ? 0 : view.edges & (kLowU | kHighU), isFixed[1] ? 0 : view.edges & (kLowV | kHighV)};
  if (ends[0] == 0 && ends[1] == 0 &&
      ((!isFixed[0] && most[0] < 0) || (!isFixed[1] && most[2] < 0) ||
       (isFree && least[1] > 0 && most[0] * most[2] < least[1] * least[1])))
    return Verdict::kEmpty;
  return Verdict::kSplit;
}

// By how much a place may be missed. Where the distance hardly varies (about a centre of curvature) the pieces would
// become countless: the longer a search lasts, the more it allows, but never as much as the resolution.
double VekPtSurSearch::GetAllowance() const {
  constexpr int kPatience = 500, kDoubling = 200;
  // After 500 visits it is a tenth of epsilon_, after 700 a fifth, after 900 two fifths, until 0.3
  // of the resolution stops it.
  const double least = 0.1 * epsilon_;
  return visits_ < kPatience ? least
                             : std::min(0.3 * resolution_, least * std::exp2(double(visits_ - kPatience) / kDoubling));
}

// --- Places
// ------------------------------------------------------------------------------------------------------------

void VekPtSurSearch::Evaluate(const int patch[2], const double at[2], double* jet) {
  ++evaluations_;
  surface_.EvalJet(patch[0], patch[1], at[0], at[1], 2, jet);
}

void VekPtSurSearch::Locate(const double at[2], int patch[2]) const {
  surface_.GetParamReference()->Locate(at[0], at[1], patch[0], patch[1]);
  // At a limit that coincides with a patch border this keeps to a patch within the limits.
  for (int k = 0; k < 2; ++k) patch[k] = std::clamp(patch[k], firstPatch_[k], lastPatch_[k]);
}

// Newton steps to a minimum in the rectangle, each one downhill. False when they do not end.
bool VekPtSurSearch::Descend(const double low[2], const double high[2], bool staysInPatch, VekPtSurPlace& place) {
  constexpr int kMaxSteps = 60;
  // `place` supplies the start and holds the best position reached, even if false is returned. If
  // the search stays in its patch, place.patch must be set by the caller.
  double at[2], move[2] = {0, 0}, share = 1;
  for (int k = 0; k < 2; ++k) at[k] = std::clamp(place.at[k], low[k], high[k]);
  int patch[2] = {place.patch[0], place.patch[1]};
  for (int step = 0; step < kMaxSteps; ++step) {
    if (!staysInPatch) Locate(at, patch);
    double jet[3 * VekJetSize(2)];
    Evaluate(patch, at, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_, su(jet + 3), sv(jet + 6);
    const double square = gap * gap;
    // Not nearer than the last accepted place: go back there and try a quarter of the move. Below
    // a share of 1e-8 the accepted place is final.
    if (step > 0 && !(square < place.squareDistance)) {  // too far
      share *= 0.25;
      if (share < 1e-8) return true;
      for (int k = 0; k < 2; ++k) at[k] = place.at[k] + share * move[k];
      continue;
    }
    for (int k = 0; k < 2; ++k) place.at[k] = at[k], place.patch[k] = patch[k];
    place.squareDistance = square;
    share = 1;

    // The first and second derivatives of half the squared distance; `metric` is the part of the
    // second ones that does not depend on the point.
    const double slope[2] = {gap * su, gap * sv}, metric[3] = {su * su, su * sv, sv * sv};
    double bend[3] = {metric[0] + 2 * (gap * VekMathVector(jet + 9)), metric[1] + gap * VekMathVector(jet + 12),
                      metric[2] + 2 * (gap * VekMathVector(jet + 15))};
    const bool isHeld[2] = {low[0] == high[0], low[1] == high[1]};
    if (!((isHeld[0] || bend[0] > 0) && (isHeld[1] || bend[2] > 0) &&
          (isHeld[0] || isHeld[1] || bend[0] * bend[2] > bend[1] * bend[1]))) {
      // Not convex here: steps as short as the curvature asks for, whatever its sign.
      const double ratio = metric[0] > 0 && metric[2] > 0 ? std::sqrt(metric[0] / metric[2]) : 1;
      const double twist = std::fabs(bend[1] - metric[1]), least = 1e-12 * (metric[0] + metric[2]);
      // The amounts added for the twist have at least its square as their product, so they
      // outweigh the mixed term in any direction. The metric plus a positive diagonal is positive
      // definite, and MinimizeQuadratic gives a step that leads downhill.
      bend[0] = metric[0] + std::fabs(bend[0] - metric[0]) + twist * ratio + least;
      bend[2] = metric[2] + std::fabs(bend[2] - metric[2]) + twist / ratio + least;
      bend[1] = metric[1];
    }
    const double from[2] = {low[0] - at[0], low[1] - at[1]}, to[2] = {high[0] - at[0], high[1] - at[1]};
    const double gain = -MinimizeQuadratic(slope, bend, from, to, move);
    const VekMathVector shift = su * move[0] + sv * move[1];
    const VekMathVector bulge = VekMathVector(jet + 9) * (move[0] * move[0]) +
                                VekMathVector(jet + 12) * (move[0] * move[1]) +
                                VekMathVector(jet + 15) * (move[1] * move[1]);
    for (int k = 0; k < 2; ++k) {  // a bound is reached exactly
      // Other methods test by equality whether a place lies on a side, so rounding must not leave
      // it just beside one.
      at[k] = move[k] == to[k] ? high[k] : move[k] == from[k] ? low[k] : place.at[k] + move[k];
      at[k] = std::clamp(at[k], low[k], high[k]);
    }
    const double distance = std::sqrt(square);
    // Ends when the promised gain drowns in the rounding noise, or when the step is shorter than a
    // hundredth of epsilon_ in space.
    if (gain <= kNoise * distance * (distance + 2 * pointSize_) || shift * shift <= 1e-4 * epsilon_ * epsilon_) {
      // The last step needs no look where the surface does not leave its tangent plane on the way; otherwise the
      // derivatives vanish here, and it leads nowhere.
      if (bulge * bulge > 1e-6 * epsilon_ * epsilon_) return true;
      for (int k = 0; k < 2; ++k) place.at[k] = at[k];
      // The distance is taken in the tangent plane, without evaluating the surface again, and may
      // not come out larger than the one measured.
      place.squareDistance = std::min(square, (gap + shift).SquareNorm());
      return true;
    }
  }
  return false;
}

bool VekPtSurSearch::FindNearest(const VekMathPoint& point, const double* start, VekPtSurPlace& nearest) {
  Prepare(point);
  const double farthest = 0.5 * maxDistance_ * maxDistance_ * (1 + 1e-12);
  double best = farthest;  // half the square of a distance that is reached, or of the largest allowed
  bool isFound = false, isRefined = false;
  // A good start gives a small `best` at once, and much of the tree is then ruled out. It does not
  // decide the result, as the search goes on for anything nearer.
  if (start) {
    VekPtSurPlace place;
    place.at[0] = start[0], place.at[1] = start[1];
    Descend(limitLow_, limitHigh_, false, place);
    if (0.5 * place.squareDistance <= best)
      best = 0.5 * place.squareDistance, nearest = place, isFound = isRefined = true;
  }
  const auto push = [&](int index, double inherited) {
    double bound;
    if (index < 0) {
      bound = GetBound(blocks_[size_t(-1 - index)]);
    } else {
      View view;
      const Cell& cell = cells_[size_t(index)];
      if (!Look(cell, view)) return;
      bound = view.least;
      // The place at view.at is at least this near, which lowers `best` before any Newton step. It
      // is still unrefined, so a later descent has to make it exact.
      if (view.most < best) {
        best = view.most, isFound = true, isRefined = false;
        for (int k = 0; k < 2; ++k) {
          nearest.at[k] = std::clamp(cell.middle[k] + view.at[k] * cell.half[k], view.from[k], view.to[k]);
          nearest.patch[k] = cell.patch[k];
        }
      }
    }
    // What was proved for the parent holds for its parts too, even if their own bounds come out
    // weaker.
    bound = std::max(bound, inherited);
    if (bound > best) return;
    waiting_.push_back({bound, index});
    std::push_heap(waiting_.begin(), waiting_.end());
  };
  push(-1, 0);
  while (!waiting_.empty()) {
    std::pop_heap(waiting_.begin(), waiting_.end());
    const Waiting top = waiting_.back();
    waiting_.pop_back();
    if (isFound) {
      const double distance = std::max(0.0, std::sqrt(2 * best) - GetAllowance());
      // Nothing that waits can be nearer by more than the allowance. Ending here relies on the
      // heap giving the least bound first. `best` is half a square: 12.5 stands for a distance of
      // 5.
      if (top.bound >= 0.5 * distance * distance) break;
    }
    if (++visits_ > kMaxVisits) {
      // The nearest place found so far is still returned, but without proof.
      isComplete_ = false;
      break;
    }
    if (top.index >= 0) {
      View view;
      const Cell cell = cells_[size_t(top.index)];
      // The view is computed anew, since the heap keeps just bound and index, and Judge narrows
      // it.
      if (!Look(cell, view)) continue;
      const Verdict verdict = Judge(cell, view);
      if (verdict == Verdict::kEmpty) continue;
      if (verdict == Verdict::kSingle) {
        const auto isInside = [&](int k) {
          return view.from[k] == view.to[k] ? nearest.at[k] == view.from[k]
                                            : nearest.at[k] > view.from[k] && nearest.at[k] < view.to[k];
        };
        // A refined minimum strictly inside this part must be the one it can hold, so another
        // descent would end there again. On a border that does not follow.
        if (isRefined && nearest.patch[0] == cell.patch[0] && nearest.patch[1] == cell.patch[1] && isInside(0) &&
            isInside(1))
          continue;  // the only minimum, and known
        VekPtSurPlace place;
        for (int k = 0; k < 2; ++k) {
          // Judge may have shrunk the part after view.at was computed; Descend moves the start
          // into it.
          place.at[k] = cell.middle[k] + view.at[k] * cell.half[k];
          place.patch[k] = cell.patch[k];
        }
        Descend(view.from, view.to, true, place);
        if (0.5 * place.squareDistance <= best)
          best = 0.5 * place.squareDistance, nearest = place, isFound = isRefined = true;
        continue;
      }
    }
    int parts[2];
    if (!Split(top.index, parts)) continue;
    push(parts[0], top.bound);
    if (parts[1] != 0) push(parts[1], top.bound);
  }
  if (!isFound) return false;
  // The best place came from the bounds of a cell, so it is improved here over the whole limits.
  if (!isRefined) isComplete_ = Descend(limitLow_, limitHigh_, false, nearest) && isComplete_;
  // The comparison with the largest distance is repeated, as the bounds admitted the place before
  // its distance was measured.
  return nearest.squareDistance <= 2 * farthest;
}

// Whether the distance gets less from a place on in one direction, on the given patch.
bool VekPtSurSearch::FallsAway(const int patch[2], const double at[2], int direction, int sign) {
  double jet[3 * VekJetSize(2)];
  Evaluate(patch, at, jet);
  const VekMathVector gap = VekMathPoint(jet) - point_, along = VekMathVector(jet + 3 + 3 * direction) * sign;
  const double slope = gap * along, length = along.Norm(), distance = gap.Norm();
  // A slope within the rounding noise counts as level.
  if (slope >= -kNoise * length * (distance + 2 * pointSize_)) return false;
  // A minimum so close that it is this place does not count.
  const double bend = along * along + 2 * (gap * VekMathVector(jet + 9 + 6 * direction));
  // A Newton step estimates how far away the minimum is, as a length in space. If the distance
  // does not bend upwards along the way, there is no minimum close by to wait for.
  return !(bend > 0) || -slope / bend * length > 0.01 * resolution_;
}

// Whether a place where the distance is least in its cell is one in the surface as well.
bool VekPtSurSearch::IsLeast(const VekPtSurPlace& place, const Cell& cell) {
  // Checks the sides of the part that the place lies on exactly, looking from the far side of
  // each. A place inside needs no check. The view is computed again because Judge shrank the
  // caller's.
  View view;
  Look(cell, view);
  for (int k = 0; k < 2; ++k) {
    const int j = 1 - k;
    for (const int sign : {-1, 1}) {
      if (view.from[k] == view.to[k] || place.at[k] != (sign < 0 ? view.from[k] : view.to[k])) continue;
      const int side = (sign < 0 ? kLowU : kHighU) << (2 * k);
      double at[2] = {place.at[0], place.at[1]};
      int patch[2] = {place.patch[0], place.patch[1]};
      // A single point has no neighbour across the side; every value of the other variable leads
      // back into the surface. So 25 directions over the limits are tried, and the place is
      // rejected if the distance falls along one.
      if (view.points & side) {  // all ways lead away from here
        constexpr int kWays = 24;
        for (int way = 0; way <= kWays; ++way) {
          at[j] = limitLow_[j] + (limitHigh_[j] - limitLow_[j]) * way / kWays;
          Locate(at, patch);
          if (FallsAway(patch, at, k, -sign)) return false;
        }
        continue;
      }
      const double limit = sign < 0 ? limitLow_[k] : limitHigh_[k];
      if (at[k] == limit) {
        // Nothing lies beyond, unless the surface closes there.
        double here[3], there[3], between[3];
        surface_.EvalJet(patch[0], patch[1], at[0], at[1], 0, here);
        at[k] = 0.5 * (limitLow_[k] + limitHigh_[k]);
        Locate(at, patch);
        surface_.EvalJet(patch[0], patch[1], at[0], at[1], 0, between);
        at[k] = sign < 0 ? limitHigh_[k] : limitLow_[k];
        Locate(at, patch);
        surface_.EvalJet(patch[0], patch[1], at[0], at[1], 0, there);
        evaluations_ += 3;
        const VekMathPoint point(here);
        if (point.DistanceTo(VekMathPoint(there)) > 0.01 * resolution_ ||
            point.DistanceTo(VekMathPoint(between)) <= resolution_)
          continue;
      } else if (at[k] == (sign < 0 ? cell.low[k] : cell.high[k]) && (view.edges & side)) {
        // The derivative jumps at a crease, so it is taken from the neighbouring patch. On a
        // smooth side the own patch gives the same derivative.
        patch[k] += sign;
      }
      if (FallsAway(patch, at, k, sign)) return false;
    }
  }
  return true;
}

bool VekPtSurSearch::IsFlat(const Cell& cell, const View& view, double allowance) {
  // The largest change of half the squared distance over the whole cell, errors included. A
  // constant of 12.5 and a spread of 0.05 give distances between 4.99 and 5.01, which is flat for
  // an allowance of 0.02 or more.
  const double spread = std::fabs(view.slope[0]) + std::fabs(view.slope[1]) + 0.5 * std::fabs(view.bend[0]) +
                        std::fabs(view.bend[1]) + 0.5 * std::fabs(view.bend[2]) + cell.value[0] +
                        cell.value[1] * view.distance + view.noise * view.distance;
  return std::sqrt(2 * (view.constant + spread)) - std::sqrt(2 * std::max(0.0, view.constant - spread)) <= allowance;
}

// One place for each group of flat cells that touch.
void VekPtSurSearch::AddFlat(std::vector<Flat>& flats) {
  std::vector<size_t> reached;
  // Spreads from one ungrouped cell to all that touch it directly or through others, and keeps the
  // nearest place met on the way.
  for (size_t first = 0; first < flats.size(); ++first) {
    if (flats[first].group >= 0) continue;
    const int group = static_cast<int>(first);
    flats[first].group = group;
    reached.assign(1, first);
    VekPtSurPlace best = flats[first].place;
    while (!reached.empty()) {
      const Flat from = flats[reached.back()];
      reached.pop_back();
      if (from.place.squareDistance < best.squareDistance) best = from.place;
      // Cells before `first` have their group already, so the search can begin behind it.
      for (size_t other = first + 1; other < flats.size(); ++other) {
        Flat& to = flats[other];
        if (to.group >= 0 || to.low[0] > from.high[0] || to.high[0] < from.low[0] || to.low[1] > from.high[1] ||
            to.high[1] < from.low[1])
          continue;
        to.group = group;
        reached.push_back(other);
      }
    }
    // About a pole everything is flat. The way down from there is long, and its end was found already.
    bool isLeast = Descend(limitLow_, limitHigh_, false, best);
    double jet[3 * VekJetSize(2)];
    Evaluate(best.patch, best.at, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_;
    for (int k = 0; k < 2; ++k) {
      const VekMathVector along(jet + 3 + 3 * k);
      // The place passes if the way to the point is perpendicular to the surface within about
      // 1/1000, or if the distance falls towards a limit less than epsilon_ away.
      const double slope = gap * along, length = along.Norm(), steep = 1e-3 * gap.Norm() * length;
      isLeast = isLeast && (slope >= -steep || (limitHigh_[k] - best.at[k]) * length <= epsilon_) &&
                (slope <= steep || (best.at[k] - limitLow_[k]) * length <= epsilon_);
    }
    if (isLeast) places_.push_back(best);
  }
}

// A minimum on a side shared by two cells was found in both, and so was one so flat that its place is uncertain: the
// distance does not rise between.
bool VekPtSurSearch::IsOnePlace(const VekPtSurPlace& a, const VekPtSurPlace& b) {
  if (std::fabs(a.at[0] - b.at[0]) <= epsilon_ && std::fabs(a.at[1] - b.at[1]) <= epsilon_) return true;
  // Two distances that differ by more than epsilon_ cannot be one place. Otherwise three samples
  // on the line between them decide: a single one that is farther than both separates them.
  const double highest = std::sqrt(std::max(a.squareDistance, b.squareDistance)) + epsilon_;
  if (highest - std::sqrt(std::min(a.squareDistance, b.squareDistance)) > 2 * epsilon_) return false;
  for (const double share : {0.5, 0.25, 0.75}) {
    const double at[2] = {a.at[0] + share * (b.at[0] - a.at[0]), a.at[1] + share * (b.at[1] - a.at[1])};
    int patch[2];
    Locate(at, patch);
    double jet[3 * VekJetSize(2)];
    Evaluate(patch, at, jet);
    if (VekMathPoint(jet).DistanceTo(point_) > highest) return false;
  }
  return true;
}

const std::vector<VekPtSurPlace>& VekPtSurSearch::FindAll(const VekMathPoint& point) {
  Prepare(point);
  places_.clear();
  const double farthest = 0.5 * maxDistance_ * maxDistance_ * (1 + 1e-12);
  std::vector<Flat> flats;
  // Here the waiting list is a stack and its bounds stay 0: all minima are wanted, so the order
  // does not matter and a near place rules out nothing.
  waiting_.push_back({0, -1});
  while (!waiting_.empty()) {
    const int index = waiting_.back().index;
    waiting_.pop_back();
    if (++visits_ > kMaxVisits) {
      isComplete_ = false;
      break;
    }
    if (index < 0) {
      if (GetBound(blocks_[size_t(-1 - index)]) > farthest) continue;
    } else {
      const Cell cell = cells_[size_t(index)];
      View view;
      if (!Look(cell, view) || view.least > farthest) continue;
      VekPtSurPlace place;
      for (int k = 0; k < 2; ++k) {
        place.at[k] = std::clamp(cell.middle[k] + view.at[k] * cell.half[k], view.from[k], view.to[k]);
        place.patch[k] = cell.patch[k];
      }
      // A lower bound for now. Descend replaces it with a measured distance; AddFlat first uses it
      // to choose the best cell of a group.
      place.squareDistance = 2 * std::max(0.0, view.least);
      const bool isFlat = IsFlat(cell, view, GetAllowance());
      const Verdict verdict = Judge(cell, view);
      if (verdict == Verdict::kEmpty) continue;
      if (verdict == Verdict::kSingle) {
        // A descent that does not end marks the search as incomplete, but the place it reached is
        // tested all the same. IsLeast drops minima that exist just because the cell ends there.
        isComplete_ = Descend(view.from, view.to, true, place) && isComplete_;
        if (place.squareDistance <= 2 * farthest && IsLeast(place, cell)) places_.push_back(place);
        continue;
      }
      // Flatness counts after Judge could not decide. Splitting further would yield ever more
      // cells of nearly equal distance, so they are collected and handled together by AddFlat.
      if (isFlat) {
        flats.push_back({{cell.low[0], cell.low[1]}, {cell.high[0], cell.high[1]}, place, -1});
        continue;
      }
    }
    int parts[2];
    if (!Split(index, parts)) continue;
    waiting_.push_back({0, parts[0]});
    if (parts[1] != 0) waiting_.push_back({0, parts[1]});
  }
  // Must come before the comparison below, since a flat group can lead to a minimum that was
  // already found in another cell.
  AddFlat(flats);
  for (size_t k = 0; k < places_.size(); ++k)
    for (size_t other = places_.size() - 1; other > k; --other)
      if (IsOnePlace(places_[k], places_[other])) {
        // The nearer of the two survives. Going backwards, an erased place shifts just those
        // already compared.
        if (places_[other].squareDistance < places_[k].squareDistance) places_[k] = places_[other];
        places_.erase(places_.begin() + static_cast<long>(other));
      }
  // Places from AddFlat were not compared with the largest distance before, and merging can
  // replace one. The result is a reference to a member that the next call refills.
  std::erase_if(places_, [&](const VekPtSurPlace& place) { return place.squareDistance > 2 * farthest; });
  return places_;
}
