#include "pelmora/framework/VekSurfacePieces.h"

#include <algorithm>
#include <cmath>

#include "VekFindTips.h"
#include "VekHoldsBetween.h"
#include "VekKnotVector.h"
#include "VekLeavesStart.h"
#include "VekMathInterval.h"
#include "VekPatchBlock.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

constexpr double kHuge = VekSurfacePieces::Cell::kUnknown;
constexpr size_t kMaxCells = size_t(1) << 16;

// The largest length of a vector whose coordinates lie so far from a given one.
double GetReach(const VekMathInterval* x, const double* from) {
  double sum = 0;
  for (int c = 0; c < 3; ++c) {
    const double most = std::max(from[c] - x[c].GetMin(), x[c].GetMax() - from[c]);
    sum += most * most;
  }
  return std::sqrt(sum);
}

using Cell = VekSurfacePieces::Cell;
constexpr int kTerms = VekJetSize(3);

// The surface about the middle of a cell, in the units of the cell.
struct Expansion {
  VekMathVector terms[kTerms];
  double sizes[kTerms];  // their lengths
  double reach[kTerms];  // how far each coefficient moves over the cell from its value in the middle
};

// Also sets the cell's box, its middle and the ranges of its tangents.
Expansion Expand(const VekSurface& surface, Cell& cell) {
  double jet[3 * kTerms];
  surface.EvalJet(cell.patch[0], cell.patch[1], cell.middle[0], cell.middle[1], 3, jet);
  VekMathInterval over[3 * kTerms];
  surface.EvalJet(cell.patch[0], cell.patch[1], VekMathInterval(cell.low[0], cell.high[0]),
                  VekMathInterval(cell.low[1], cell.high[1]), 3, over);
  for (int c = 0; c < 3; ++c) {
    cell.box[c][0] = over[c].GetMin(), cell.box[c][1] = over[c].GetMax();
    for (int k = 0; k < 2; ++k)
      cell.tangents[k][c][0] = over[3 + 3 * k + c].GetMin(), cell.tangents[k][c][1] = over[3 + 3 * k + c].GetMax();
  }
  cell.c = VekMathPoint(jet);
  const double u = cell.half[0], v = cell.half[1];
  const double units[kTerms] = {1, u, v, u * u, u * v, v * v, u * u * u, u * u * v, u * v * v, v * v * v};
  Expansion expansion;
  for (int k = 0; k < kTerms; ++k) {
    expansion.reach[k] = GetReach(over + 3 * k, jet + 3 * k) * units[k];
    expansion.terms[k] = VekMathVector(jet + 3 * k) * units[k];
    expansion.sizes[k] = expansion.terms[k].Norm();
  }
  return expansion;
}

// Bounds what the surface and its derivatives s, t, ss, st, tt have beside the expansion.
struct Rest {
  double value, s, t, ss, st, tt;
};

Rest GetRestOfThirdOrder(const double* reach) {
  return {reach[6] + reach[7] + reach[8] + reach[9],
          3 * reach[6] + 2 * reach[7] + reach[8],
          reach[7] + 2 * reach[8] + 3 * reach[9],
          6 * reach[6] + 2 * reach[7],
          2 * reach[7] + 2 * reach[8],
          2 * reach[8] + 6 * reach[9]};
}

Rest GetRestOfSecondOrder(const double* reach) {
  return {reach[3] + reach[4] + reach[5],
          2 * reach[3] + reach[4],
          reach[4] + 2 * reach[5],
          2 * reach[3],
          reach[4],
          2 * reach[5]};
}

// Half the squared distance by the product rule: the terms above the third order, and those with a rest.
void SetBounds(Cell& cell, const double* sizes, const Rest& rest) {
  const double a = sizes[1], b = sizes[2], e = sizes[3], f = sizes[4], g = sizes[5];
  const double linear = a + b, square = e + f + g, cubic = sizes[6] + sizes[7] + sizes[8] + sizes[9];
  const double size = linear + square + cubic;
  const double squareS = 2 * e + f, squareT = f + 2 * g;
  const double cubicS = 3 * sizes[6] + 2 * sizes[7] + sizes[8], cubicT = sizes[7] + 2 * sizes[8] + 3 * sizes[9];
  const double cubicSS = 6 * sizes[6] + 2 * sizes[7], cubicST = 2 * sizes[7] + 2 * sizes[8],
               cubicTT = 2 * sizes[8] + 6 * sizes[9];
  cell.value[0] = 0.5 * (square + cubic) * (square + cubic) + linear * cubic + rest.value * (size + 0.5 * rest.value);
  cell.value[1] = rest.value;
  const auto getSlope = [&](double own, double ownSquare, double ownCubic, double ownRest) {
    return cubic * own + square * ownSquare + linear * ownCubic + square * ownCubic + cubic * (ownSquare + ownCubic) +
           rest.value * (own + ownSquare + ownCubic + ownRest) + ownRest * size;
  };
  cell.slope[0][0] = getSlope(a, squareS, cubicS, rest.s), cell.slope[0][1] = rest.s;
  cell.slope[1][0] = getSlope(b, squareT, cubicT, rest.t), cell.slope[1][1] = rest.t;
  const auto getBend = [&](double ownA, double squareA, double cubicA, double restA, double ownB, double squareB,
                           double cubicB, double restB, double squareAB, double cubicAB, double restAB) {
    return squareA * squareB + ownA * cubicB + ownB * cubicA + squareA * cubicB + squareB * cubicA + cubicA * cubicB +
           linear * cubicAB + (square + cubic) * (squareAB + cubicAB) + restA * (ownB + squareB + cubicB) +
           restB * (ownA + squareA + cubicA) + restA * restB + (size + rest.value) * restAB +
           rest.value * (squareAB + cubicAB);
  };
  cell.bend[0][0] = getBend(a, squareS, cubicS, rest.s, a, squareS, cubicS, rest.s, 2 * e, cubicSS, rest.ss);
  cell.bend[1][0] = getBend(a, squareS, cubicS, rest.s, b, squareT, cubicT, rest.t, f, cubicST, rest.st);
  cell.bend[2][0] = getBend(b, squareT, cubicT, rest.t, b, squareT, cubicT, rest.t, 2 * g, cubicTT, rest.tt);
  cell.bend[0][1] = rest.ss, cell.bend[1][1] = rest.st, cell.bend[2][1] = rest.tt;
}

// Where the surface may bend sharply inside, only the enclosures of its first derivatives hold, or of its points.
void SetBoundsOfBentCell(Cell& cell, const double* sizes, const double* reach, bool isLevel) {
  const double a = sizes[1], b = sizes[2], first = reach[1] + reach[2];
  // A side may be short in the middle only, as on an offset by a radius of curvature: the enclosure shows that.
  if (!isLevel) cell.splitsU = a + reach[1] > b + reach[2];
  cell.e = cell.f = cell.g = VekMathVector();
  std::fill(cell.cubic, cell.cubic + 4, VekMathVector());
  for (auto& bend : cell.bend) bend[0] = bend[1] = kHuge;
  if (first <= 2 * reach[0]) {
    const double size = a + b + first;
    cell.value[0] = (a + b) * first + 0.5 * first * first, cell.value[1] = first;
    cell.slope[0][0] = size * reach[1] + first * a, cell.slope[0][1] = reach[1];
    cell.slope[1][0] = size * reach[2] + first * b, cell.slope[1][1] = reach[2];
  } else {
    cell.a = cell.b = VekMathVector();
    cell.value[0] = 0.5 * reach[0] * reach[0], cell.value[1] = reach[0];
    for (auto& slope : cell.slope) slope[0] = slope[1] = kHuge;
  }
}

// Where nothing is known of the derivatives, the surface may be torn along a line: its ends are far apart then for its
// speed. Halves across that line make the rift narrower; others would only make more of them, without end. In the end
// nothing of the surface is left inside.
void MeasureRift(const VekSurface& surface, const double whole[2], Cell& cell) {
  constexpr double kTorn = 8, kNothing = 0.01;  // resolutions
  constexpr double kNarrowest = 3e-8;           // of the surface: so near to a tip, normals are rounding
  double moves[2], ways[2];
  for (int k = 0; k < 2; ++k) {
    double speed = 0;
    VekMathPoint last;
    moves[k] = 0;
    for (const double place : {-1., 0.1, 1.}) {  // a whole turn ends where it began
      double at[2] = {cell.middle[0], cell.middle[1]}, jet[9];
      at[k] = std::clamp(cell.middle[k] + place * cell.half[k], cell.low[k], cell.high[k]);
      surface.EvalJet(cell.patch[0], cell.patch[1], at[0], at[1], 1, jet);
      if (place > -1) moves[k] += last.DistanceTo(VekMathPoint(jet));
      last = VekMathPoint(jet), speed = std::max(speed, VekMathVector(jet + 3 + 3 * k).Norm());
    }
    ways[k] = speed * cell.half[k];
  }
  // Products of nothing known with widths of parameters tell nothing, either.
  cell.splitsU = cell.half[0] * whole[1] > cell.half[1] * whole[0];
  const int across = moves[0] >= moves[1] ? 0 : 1;
  if (!(moves[across] > kTorn * ways[across])) return;
  // Beside a rift there are bounds only where the normal hardly turns.
  cell.splitsU = (moves[1 - across] > moves[across] / kTorn) == (across == 1);
  cell.isRift = ways[across] <= kNothing * surface.GetToleranceObject().Resolution() ||
                cell.half[across] <= kNarrowest * whole[across];
}

// An extruded surface is defined far beyond its limits. Its box is a profile, moved along a straight line.
void CutToLimits(const VekTabulatedCylinder& surface, double low, double high, VekSurfacePieces::Block& block) {
  constexpr double kRounding = 1e-14;
  VekMathVector direction;
  surface.GetDirection(direction);
  const VekSurLimits whole = surface.GetPatchLimits(block.first[0], block.first[1]);
  if (whole.IsEmpty()) return;
  double u0, u1, v0, v1;
  whole.GetExtremities(u0, v0, u1, v1);
  const double margin = kRounding * (std::fabs(v0) + std::fabs(v1));
  for (int k = 0; k < 3; ++k) {
    const double along = direction * block.axes[k];
    const double fromLow = along * (low - v0), fromHigh = along * (high - v1);
    block.low[k] += std::max(0.0, (along > 0 ? fromLow : fromHigh) - margin);
    block.high[k] += std::min(0.0, (along > 0 ? fromHigh : fromLow) + margin);
  }
}

}  // namespace

VekSurfacePieces::VekSurfacePieces(const VekSurface& surface, const VekSurLimits& limits)
    : surface_(surface), changes_(surface.GetChangeCounter()) {
  limits.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
}

void VekSurfacePieces::Cover(const double low[2], const double high[2]) {
  for (int k = 0; k < 2; ++k) {
    if (low[k] < low_[k] || high[k] > high_[k]) blocks_.clear();
    low_[k] = std::min(low_[k], low[k]), high_[k] = std::max(high_[k], high[k]);
  }
}

bool VekSurfacePieces::Prepare() {
  const unsigned changes = surface_.GetChangeCounter();
  const bool hasChanged = changes != changes_;
  changes_ = changes;
  if (!hasChanged && !blocks_.empty() && count_ < kMaxCells) return false;
  blocks_.clear();
  count_ = 0;
  ++generation_;
  for (int k = 0; k < 2; ++k) leaps_[k] = VekFindLeaps(surface_, k);
  const VekSurLimits all(low_[0], low_[1], high_[0], high_[1], surface_.GetParamReference());
  double unused[4];
  all.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], firstPatch_[0], firstPatch_[1], lastPatch_[0],
                          lastPatch_[1]);
  for (int k = 0; k < 2; ++k) {
    while (lastPatch_[k] > firstPatch_[k] && IsSliver(k, GetLow(k, lastPatch_[k]), high_[k])) --lastPatch_[k];
    while (lastPatch_[k] > firstPatch_[k] && IsSliver(k, low_[k], GetLow(k, firstPatch_[k] + 1))) ++firstPatch_[k];
  }
  AddBlock(surface_.GetPatchBlock());
  return hasChanged;
}

// Whether limits reach into a patch by rounding only. That is left to the patch beside it: as a piece of its own it
// would seem to have a pole at either end.
bool VekSurfacePieces::IsSliver(int direction, double from, double to) const {
  constexpr double kNarrow = 1e-6;  // of the surface
  if (to - from > kNarrow * (high_[direction] - low_[direction])) return false;
  const double epsilon = surface_.GetToleranceObject().Epsg();
  const auto isNarrow = [&](double share) {
    double a[2], b[2];
    a[direction] = from, b[direction] = to;
    a[1 - direction] = b[1 - direction] = std::lerp(low_[1 - direction], high_[1 - direction], share);
    return !(surface_.EvalPoint(surface_.CreateParam(a[0], a[1]))
                 .DistanceTo(surface_.EvalPoint(surface_.CreateParam(b[0], b[1]))) > epsilon);
  };
  return isNarrow(0) && isNarrow(1) && VekHoldsBetween(isNarrow);
}

int VekSurfacePieces::AddBlock(const VekPatchBlock& patches) {
  // The part within the limits may lie in one half.
  const auto isWanted = [&](const VekPatchBlock& part) {
    for (int k = 0; k < 2; ++k)
      if (part.GetLast(k) < firstPatch_[k] || part.GetFirst(k) > lastPatch_[k]) return false;
    return true;
  };
  Block block;
  block.patches = &patches;
  while (!block.patches->IsSinglePatch()) {
    const VekPatchBlock *const first = &block.patches->GetHalf(0), *const second = &block.patches->GetHalf(1);
    if (isWanted(*first) && isWanted(*second)) break;
    block.patches = isWanted(*first) ? first : second;
  }
  for (int k = 0; k < 2; ++k) {
    block.first[k] = std::max(block.patches->GetFirst(k), firstPatch_[k]);
    block.last[k] = std::min(block.patches->GetLast(k), lastPatch_[k]);
  }
  // Boxes end with the definition; a border patch that goes on has none.
  double low[2], high[2];
  surface_.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const VekPatchBlock& all = surface_.GetPatchBlock();
  block.hasBox = !blocks_.empty();  // the first one is never left out
  for (int k = 0; k < 2; ++k)
    block.hasBox = block.hasBox && (block.first[k] > all.GetFirst(k) || low_[k] >= low[k]) &&
                   (block.last[k] < all.GetLast(k) || high_[k] <= high[k]);
  if (block.hasBox) {
    const VekPatchBlock::Box& box = block.patches->GetBox();
    std::copy(box.axes, box.axes + 3, block.axes);
    std::copy(box.low, box.low + 3, block.low), std::copy(box.high, box.high + 3, block.high);
    if (surface_.IsATypeOf(VekTabulatedCylinder::kType))
      CutToLimits(static_cast<const VekTabulatedCylinder&>(surface_), low_[1], high_[1], block);
  } else {
    std::fill(block.low, block.low + 3, -kHuge), std::fill(block.high, block.high + 3, kHuge);
  }
  blocks_.push_back(block);
  return static_cast<int>(blocks_.size()) - 1;
}

bool VekSurfacePieces::HasNoFeet(int index, const VekMathPoint& center, double radius, int held,
                                 const VekMathVector* sides) const {
  const Block& block = GetBlock(index);
  // A single patch is cut into cells instead.
  return block.hasBox && !block.patches->IsSinglePatch() && block.patches->HasNoFeet(center, radius, held, sides);
}

double VekSurfacePieces::GetLow(int direction, int patch) const {
  if (patch <= firstPatch_[direction]) return low_[direction];
  if (patch > lastPatch_[direction]) return high_[direction];
  const auto* const reference = surface_.GetParamReference();
  return (direction == 0 ? reference->GetAxisU() : reference->GetAxisV())->GetLow(patch);
}

bool VekSurfacePieces::GoesOn(int index, int direction) {
  const int k = direction;
  Block& block = blocks_[static_cast<size_t>(-1 - index)];
  if (block.goesOn[k] >= 0) return block.goesOn[k] != 0;
  bool goesOn =
      leaps_[0].empty() && leaps_[1].empty() && block.first[k] > firstPatch_[k] && block.last[k] < lastPatch_[k];
  for (int across = block.first[1 - k]; goesOn && across <= block.last[1 - k]; ++across)
    for (const int before : {block.first[k] - 1, block.last[k]}) {
      int patch[2];
      patch[k] = before, patch[1 - k] = across;
      goesOn = goesOn && !HasCrease(k, patch, GetLow(k, before + 1), GetLow(1 - k, across), GetLow(1 - k, across + 1));
    }
  block.goesOn[k] = goesOn;
  return goesOn;
}

bool VekSurfacePieces::HasCrease(int direction, const int patch[2], double border, double low, double high) {
  const VekKnotVector* const knots = direction == 0 ? surface_.GetKnotVectorU() : surface_.GetKnotVectorV();
  // The normal, and with it an offset, is one order less smooth than the surface.
  const int order = surface_.IsATypeOf(VekProcOffsetSurfaceType) ? 2 : 1;
  if (knots && knots->IsContinuousOnDomain(order, patch[direction], patch[direction] + 1)) return false;
  // Arcs as rational curves are smooth, though their knots do not require it.
  return !VekHoldsBetween([&](double share) {
    double at[2];
    at[direction] = border, at[1 - direction] = std::lerp(low, high, share);
    VekMathPoint points[2];
    VekMathVector slopes[2];
    for (const int side : {0, 1}) {
      int on[2] = {patch[0], patch[1]};
      on[direction] += side;
      double jet[3 * VekJetSize(1)];
      ++evaluations_;
      surface_.EvalJet(on[0], on[1], at[0], at[1], 1, jet);
      points[side] = VekMathPoint(jet), slopes[side] = VekMathVector(jet + 3 + 3 * direction);
    }
    constexpr double kSmooth = 1e-9;
    return slopes[0] * slopes[1] > 0 && (slopes[0] ^ slopes[1]).Norm() <= kSmooth * (slopes[0] * slopes[1]) &&
           points[0].SquareDistanceTo(points[1]) <= surface_.GetToleranceObject().SquareEpsg();
  });
}

// Whether a side of a patch is a single point: a pole, an apex, a pointed end. An end of a strip without width is not.
bool VekSurfacePieces::IsPoint(const int patch[2], const double low[2], const double high[2], int direction,
                               double border) {
  if (low[1 - direction] == high[1 - direction]) return false;
  return !VekLeavesStart(surface_.GetToleranceObject().Epsg(), [&](double share) {
    double at[2], jet[3];
    at[direction] = border, at[1 - direction] = std::lerp(low[1 - direction], high[1 - direction], share);
    ++evaluations_;
    surface_.EvalJet(patch[0], patch[1], at[0], at[1], 0, jet);
    return VekMathPoint(jet);
  });
}

int VekSurfacePieces::AddCellOfPatch(const int patch[2]) {
  double low[2], high[2];
  int edges = 0, points = 0;
  bool isFirst[2], isLast[2];
  for (int k = 0; k < 2; ++k) {
    isFirst[k] = patch[k] == firstPatch_[k], isLast[k] = patch[k] == lastPatch_[k];
    low[k] = GetLow(k, patch[k]), high[k] = GetLow(k, patch[k] + 1);
  }
  for (int k = 0; k < 2; ++k) {
    int before[2] = {patch[0], patch[1]};
    --before[k];
    if (!isFirst[k] && HasCrease(k, before, low[k], low[1 - k], high[1 - k])) edges |= kLowU << (2 * k);
    if (!isLast[k] && HasCrease(k, patch, high[k], low[1 - k], high[1 - k])) edges |= kHighU << (2 * k);
  }
  for (int k = 0; k < 2; ++k) {
    if (isFirst[k] && IsPoint(patch, low, high, k, low[k])) points |= kLowU << (2 * k);
    if (isLast[k] && IsPoint(patch, low, high, k, high[k])) points |= kHighU << (2 * k);
  }
  return AddCell(patch, low, high, edges, points);
}

int VekSurfacePieces::AddCell(const int patch[2], const double low[2], const double high[2], int edges, int points) {
  Cell cell;
  for (int k = 0; k < 2; ++k) {
    cell.patch[k] = patch[k], cell.low[k] = low[k], cell.high[k] = high[k];
    cell.middle[k] = 0.5 * (low[k] + high[k]);
    cell.half[k] = std::max(high[k] - cell.middle[k], cell.middle[k] - low[k]);
  }
  cell.edges = static_cast<unsigned char>(edges), cell.points = static_cast<unsigned char>(points);

  ++evaluations_;
  Expansion expansion = Expand(surface_, cell);
  VekMathVector* const terms = expansion.terms;
  double *const sizes = expansion.sizes, *const reach = expansion.reach;
  // Where little is known of the third order, the second one has the better bound.
  const int continuity = surface_.GetContinuityInPatch(patch[0], patch[1]);
  Rest rest = GetRestOfThirdOrder(reach);
  if (const Rest second = GetRestOfSecondOrder(reach); continuity < 2 || !(rest.value <= second.value)) {
    rest = second;
    std::fill(terms + 6, terms + kTerms, VekMathVector());
    std::fill(sizes + 6, sizes + kTerms, 0.0);
  }
  cell.a = terms[1], cell.b = terms[2], cell.e = terms[3], cell.f = terms[4], cell.g = terms[5];
  std::copy(terms + 6, terms + kTerms, cell.cubic);
  // On an endless surface, pieces along its straight lines need not be as short as they are wide: in an endless patch,
  // or while they are no longer than the long parts that they are compared with.
  constexpr double kLength = 0.05, kEndlessLength = 1e-3, kEndless = 1000, kLong = 50;
  const double bends[2] = {2 * sizes[3] + 6 * sizes[6] + rest.ss, 2 * sizes[5] + 6 * sizes[9] + rest.tt};
  const double straight = 1e-12 * (sizes[1] + sizes[2]);
  const auto measure = [&](int k, double from, double to) { return sizes[1 + k] / cell.half[k] * (to - from); };
  const double wholes[2] = {measure(0, low_[0], high_[0]), measure(1, low_[1], high_[1])};
  const double width = std::min(wholes[0], wholes[1]);
  const bool isEndless = std::max(wholes[0], wholes[1]) > kEndless * width;
  const auto mayBeLong = [&](int k) {
    if (!isEndless || bends[k] + sizes[4] > straight) return false;
    if (lengthOfOthers_ > kLong * width) return 2 * sizes[1 + k] <= lengthOfOthers_;
    return measure(k, GetLow(k, patch[k]), GetLow(k, patch[k] + 1)) > kEndless * wholes[1 - k];
  };
  const bool areHeights = only_.SquareNorm() > 0;
  const auto getNeed = [&](int k) {
    if (!mayBeLong(k)) return bends[k] + kLength * sizes[1 + k];
    return bends[k] + kEndlessLength * (areHeights ? std::fabs(only_ * terms[1 + k]) : sizes[1 + k]);
  };
  cell.splitsU = getNeed(0) > getNeed(1);
  // On a straight patch both are rounding. Then the expansion is known to the second order all the same.
  constexpr double kNothing = 1e-3;
  if (continuity >= 1 && rest.value <= reach[1] + reach[2] + kNothing * surface_.GetToleranceObject().Epsg())
    SetBounds(cell, sizes, rest);
  else
    SetBoundsOfBentCell(cell, sizes, reach, only_.SquareNorm() > 0 && (mayBeLong(0) || mayBeLong(1)));
  // Unknown derivatives are given as endless ones.
  const double most = surface_.GetToleranceObject().ModelSize(), whole[2] = {high_[0] - low_[0], high_[1] - low_[1]};
  constexpr double kUnknown = 1e3;
  for (int k = 0; k < 2; ++k)
    if (reach[1 + k] * std::min(whole[k], most) > kUnknown * most * cell.half[k]) {
      MeasureRift(surface_, whole, cell);
      break;
    }
  cell.aa = cell.a * cell.a, cell.ab = cell.a * cell.b, cell.bb = cell.b * cell.b;
  cell.twists[0] = cell.a * cell.e, cell.twists[1] = cell.a * cell.f + cell.b * cell.e;
  cell.twists[2] = cell.a * cell.g + cell.b * cell.f, cell.twists[3] = cell.b * cell.g;

  if (count_ == chunks_.size() * kChunk) chunks_.push_back(std::make_unique_for_overwrite<Cell[]>(kChunk));
  const int index = static_cast<int>(count_++);
  GetOwnCell(index) = cell;
  return index;
}

int VekSurfacePieces::Split(int index, int parts[2]) {
  if (index < 0) {
    const size_t rank = size_t(-1 - index);
    const Block block = blocks_[rank];
    if (block.patches->IsSinglePatch()) {
      if (block.cell < 0) {
        const int cell = AddCellOfPatch(block.first);
        blocks_[rank].cell = cell;
      }
      parts[0] = blocks_[rank].cell;
      return 1;
    }
    if (block.part < 0) {
      const int part = AddBlock(block.patches->GetHalf(0));
      AddBlock(block.patches->GetHalf(1));
      blocks_[rank].part = part;
    }
    parts[0] = -1 - blocks_[rank].part, parts[1] = parts[0] - 1;
    return 2;
  }
  Cell& cell = GetOwnCell(index);
  if (cell.isRift) return 0;
  if (cell.part < 0) {
    // Across a leap no bound gets better, however small the cells are.
    int torn = -1;
    double cut = 0;
    for (int k = 0; k < 2; ++k)
      for (const double leap : leaps_[k])
        if (leap > cell.low[k] && leap < cell.high[k]) torn = k, cut = leap;
    // Beyond its definition a rational surface may run to infinity and come back. Nothing there is near.
    if (torn < 0 && cell.value[1] > 10 * surface_.GetToleranceObject().ModelSize() &&
        cell.half[0] < 1e-3 * (high_[0] - low_[0]) && cell.half[1] < 1e-3 * (high_[1] - low_[1]))
      return 0;
    int k = torn >= 0 ? torn : cell.splitsU ? 0 : 1;
    if (torn < 0) {
      if (!(cell.middle[k] > cell.low[k] && cell.middle[k] < cell.high[k])) k = 1 - k;
      if (!(cell.middle[k] > cell.low[k] && cell.middle[k] < cell.high[k])) return 0;
      cut = cell.middle[k];
    }
    double low[2] = {cell.low[0], cell.low[1]}, high[2] = {cell.high[0], cell.high[1]};
    low[k] = high[k] = cut;
    const int lowSide = kLowU << (2 * k), highSide = kHighU << (2 * k);
    const int lowEdge = torn >= 0 ? lowSide : 0, highEdge = torn >= 0 ? highSide : 0;
    const int part = AddCell(cell.patch, cell.low, high, (cell.edges & ~highSide) | highEdge, cell.points & ~highSide);
    AddCell(cell.patch, low, cell.high, (cell.edges & ~lowSide) | lowEdge, cell.points & ~lowSide);
    cell.part = part;
  }
  parts[0] = cell.part, parts[1] = parts[0] + 1;
  return 2;
}
