/*
 * Tells whether two points can be joined through the part of a surface grid that lies within a
 * distance of a curve. The constructor turns the curve into chords with a box tree; MayJoin then
 * floods the surface from both ends in turn until the floods meet or one runs dry. Patches are cut
 * into pieces on demand, and Judge sorts them into far, near or mixed by bounds on their
 * derivatives. Cells and pieces are kept and shared by both floods, so the object carries the
 * state of a search. In doubt the answer leans towards joined.
 */
#include "VekNearPart.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekLeavesStart.h"
#include "VekMathBox.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMultiSurface.h"
#include "VekPatchBlock.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

// More only cost time: then places are taken to be joined.
constexpr size_t kMostChords = 100000, kMostPieces = 200000, kPiecesOfPatch = 20;

}  // namespace

// A piece of the surface: its middle, and bounds of its derivatives by u and v, in units of half the piece.
struct VekNearPart::Jet {
  VekMathPoint middle;
  // Indexed by parameter, coordinate, and low or high bound.
  double tangents[2][3][2];

  // Takes the worse end for each coordinate. Direction (0.6, 0.8, 0) with x from 1 to 2 and y from
  // -1 to 0 gives a range of -0.2 to 1.2, and so 1.2.
  double GetMost(int k, const VekMathVector& direction) const {  // of a tangent along a direction
    double low = 0, high = 0;
    for (int c = 0; c < 3; ++c) {
      const double a = direction[c] * tangents[k][c][0], b = direction[c] * tangents[k][c][1];
      low += std::min(a, b), high += std::max(a, b);
    }
    return std::max(std::fabs(low), std::fabs(high));
  }
  double GetLength(int k) const {
    double sum = 0;
    for (int c = 0; c < 3; ++c) {
      const double most = std::max(std::fabs(tangents[k][c][0]), std::fabs(tangents[k][c][1]));
      sum += most * most;
    }
    return std::sqrt(sum);
  }
};

VekNearPart::VekNearPart(const VekMultiSurface& surfaces, const VekBoxTree& boxes, const bool isClosed[2],
                         const VekCurve& curve, const VekCrvLimits& onCurve, double distance, double margin)
    : surfaces_(surfaces),
      cellBoxes_(boxes),
      count_{surfaces.GetNumberOfSurfacesU(), surfaces.GetNumberOfSurfacesV()},
      isClosed_{isClosed[0], isClosed[1]},
      distance_(distance),
      margin_(margin) {
  const auto eval = [&](double w) { return curve.EvalPoint(curve.CreateParam(w)); };
  double last = onCurve.GetLowParam();
  VekMathPoint start = eval(last);
  for (const double w : VekSpreadOverArcs(&curve, last, onCurve.GetHighParam(), 1)) {
    // Values that do not advance would add empty or backward chords.
    if (!(w > last)) continue;
    const VekMathPoint end = eval(w);
    AddChords(curve, last, start, w, end);
    last = w, start = end;
  }
  std::vector<VekMathBox> around;
  for (const Chord& chord : chords_) {
    VekMathBox& box = around.emplace_back();
    box.AddInside(chord.from), box.AddInside(chord.to);
  }
  // Built after the last chord, as Judge uses the tree's indices for chords_.
  boxes_.emplace(around);
}

// So many that none is farther from the curve than a part of the margin.
void VekNearPart::AddChords(const VekCurve& curve, double from, const VekMathPoint& start, double to,
                            const VekMathPoint& end) {
  constexpr double kSag = 0.1;
  const double at = 0.5 * (from + to);
  const VekMathPoint middle = curve.EvalPoint(curve.CreateParam(at));
  const VekMathPoint straight = start + 0.5 * (end - start);
  // The middle may be off by a tenth of the margin: 0.002 for a margin of 0.02. Cutting also stops
  // when no number lies between the ends or the chords reach their limit, which makes MayJoin
  // answer true.
  if (middle.DistanceTo(straight) <= kSag * margin_ || !(at > from && at < to) || chords_.size() >= kMostChords) {
    chords_.push_back({start, end});
    return;
  }
  AddChords(curve, from, start, at, middle), AddChords(curve, at, middle, to, end);
}

// Reads a cell once and keeps it. Pieces and roots_ hold its address, so entries of cells_ must
// stay in place when others are added.
const VekNearPart::Cell& VekNearPart::GetCell(int index) {
  const auto [place, isNew] = cells_.try_emplace(index);
  Cell& cell = place->second;
  if (!isNew) return cell;
  cell.index = index;
  VekSurLimits limits;
  cell.surface = surfaces_.GetSurface(index / count_[1], index % count_[1], limits)->GetBasicSurface();
  const VekSurface& surface = *cell.surface;
  limits.GetExtremities(cell.low[0], cell.low[1], cell.high[0], cell.high[1]);
  // Built anew on the basic surface's own parameter reference, so that the patch numbers fit the
  // surface on which pieces are evaluated.
  const VekSurLimits all(cell.low[0], cell.low[1], cell.high[0], cell.high[1], surface.GetParamReference());
  double unused[4];
  all.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], cell.first[0], cell.first[1], cell.last[0],
                          cell.last[1]);
  // Raises the limit on pieces in MayJoin as more cells come into play.
  patches_ +=
      static_cast<size_t>(cell.last[0] - cell.first[0] + 1) * static_cast<size_t>(cell.last[1] - cell.first[1] + 1);
  double most[4];
  surface.GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
  for (const int k : {0, 1})
    cell.isWithinMost = cell.isWithinMost && cell.low[k] >= most[k] && cell.high[k] <= most[2 + k];
  for (int side = 0; side < 4; ++side) {
    const int k = side % 2;
    double uv[2];
    uv[k] = side < 2 ? cell.low[k] : cell.high[k];
    // A side is a point, like the pole of a sphere, when walking along it does not leave the start
    // by more than the resolution. ReachBeside then joins the patches around it.
    cell.isPoint[side] = !VekLeavesStart(surface.GetToleranceObject().Resolution(), [&](double share) {
      uv[1 - k] = std::lerp(cell.low[1 - k], cell.high[1 - k], share);
      return surface.EvalPoint(surface.CreateParam(uv[0], uv[1]));
    });
  }
  return cell;
}

// Patch bounds are cut to the cell. One past the last patch gives the cell's high end, so
// GetLow(k, patch + 1) serves as the high end of a patch.
double VekNearPart::Cell::GetLow(int k, int patch) const {
  if (patch <= first[k]) return low[k];
  if (patch > last[k]) return high[k];
  const VekSurParamReference* const reference = surface->GetParamReference();
  return k == 0 ? reference->GetLowU(patch) : reference->GetLowV(patch);
}

VekNearPart::Jet VekNearPart::Expand(const Piece& piece) const {
  constexpr int kTerms = VekJetSize(1);
  Jet jet;
  double half[2], at[2], point[3];
  for (const int k : {0, 1}) {
    at[k] = 0.5 * (piece.low[k] + piece.high[k]);
    // The middle may be rounded to one side, and the larger half still covers the piece.
    half[k] = std::max(piece.high[k] - at[k], at[k] - piece.low[k]);
  }
  piece.cell->surface->EvalJet(piece.patch[0], piece.patch[1], at[0], at[1], 0, point);
  jet.middle = VekMathPoint(point);
  VekMathInterval over[3 * kTerms];
  piece.cell->surface->EvalJet(piece.patch[0], piece.patch[1], VekMathInterval(piece.low[0], piece.high[0]),
                               VekMathInterval(piece.low[1], piece.high[1]), 1, over);
  for (const int k : {0, 1})
    for (int c = 0; c < 3; ++c) {
      // The position takes the first three terms, then come the derivatives by u and by v: z by v
      // stands at 3 + 3 + 2 = 8. Scaled by half the piece, they bound how far its points are from
      // the middle.
      jet.tangents[k][c][0] = half[k] * over[3 + 3 * k + c].GetMin();
      jet.tangents[k][c][1] = half[k] * over[3 + 3 * k + c].GetMax();
    }
  return jet;
}

// The distance to anything convex is at least what it is to the plane across the way there.
VekNearPart::Bounds VekNearPart::GetBounds(const Jet& jet, const VekMathPoint& seenFrom) {
  VekMathVector away = jet.middle - seenFrom;
  const double distance = away.Norm();
  const double lengths[2] = {jet.GetLength(0), jet.GetLength(1)}, length = lengths[0] + lengths[1];
  // With no distance there is no direction to divide out, so the plain lengths serve as bounds.
  if (!(distance > 0)) return {0, length, {lengths[0], lengths[1]}};
  away /= distance;
  const double along[2] = {jet.GetMost(0, away), jet.GetMost(1, away)}, sum = along[0] + along[1];
  // The farthest point is at most sum further along the way and length to the side. With distance
  // 10, and along 1 and length 2 from u alone, least is 9 and most is 11.18 instead of 12.
  Bounds bounds{distance - sum, std::min(std::hypot(distance + sum, length), distance + length), {}};
  // How much the distance can vary with one parameter; movement across the way counts less from
  // afar. The same numbers give 1 + min(2, 0.4) = 1.4.
  for (const int k : {0, 1}) bounds.change[k] = along[k] + std::min(lengths[k], lengths[k] * lengths[k] / distance);
  return bounds;
}

void VekNearPart::Judge(Piece& piece) const {
  constexpr double kFine = 0.5;  // of the margin
  const Jet jet = Expand(piece);
  piece.middle = jet.middle;
  // A chord farther than this from the middle cannot come within the distance of the piece. If
  // none is visited, the infinite bounds make the piece far.
  const double reach = distance_ + jet.GetLength(0) + jet.GetLength(1), square = reach * reach;
  Bounds nearest{HUGE_VAL, HUGE_VAL, {0, 0}};
  boxes_->VisitNear(jet.middle, 0, static_cast<int>(chords_.size()) - 1, square, [&](int i) {
    const auto& [from, to] = chords_[static_cast<size_t>(i)];
    const VekMathVector chord = to - from;
    const double length = chord * chord;
    // The point of the chord nearest to the middle, held between its ends. A chord of no length
    // would divide by zero.
    const double share = length > 0 ? std::clamp((jet.middle - from) * chord / length, 0., 1.) : 0;
    const Bounds bounds = GetBounds(jet, from + share * chord);
    nearest.least = std::min(nearest.least, bounds.least);
    if (bounds.most < nearest.most) nearest.most = bounds.most, std::copy_n(bounds.change, 2, nearest.change);
    return true;
  });
  piece.splitsU = nearest.change[0] > nearest.change[1];
  // The small-change rule ends the halving along the edge of the near part: with a margin of 0.2,
  // a sum of 0.1 makes an undecided piece near.
  if (nearest.least >= distance_)
    piece.kind = Kind::kFar;
  else if (nearest.most < distance_ || nearest.change[0] + nearest.change[1] <= kFine * margin_)
    piece.kind = Kind::kNear;
  else
    piece.kind = Kind::kMixed;
}

int VekNearPart::GetRoot(const Cell& cell, const int patch[2]) {
  // The size before the push is the index of the new piece. Both floods get the same root for a
  // patch, which is what lets them meet.
  const auto [root, isNew] = roots_.try_emplace({&cell, patch[0], patch[1]}, static_cast<int>(pieces_.size()));
  if (isNew) {
    Piece piece{.cell = &cell, .patch = {patch[0], patch[1]}};
    for (const int k : {0, 1}) piece.low[k] = cell.GetLow(k, patch[k]), piece.high[k] = cell.GetLow(k, patch[k] + 1);
    pieces_.push_back(piece);
  }
  return root->second;
}

void VekNearPart::Halve(int index) {
  Piece& whole = pieces_[static_cast<size_t>(index)];
  // Parts are made once, so both floods work on the same ones.
  if (whole.part >= 0) return;
  int k = whole.splitsU ? 0 : 1;
  const auto isNarrow = [&](int i) {
    const double middle = 0.5 * (whole.low[i] + whole.high[i]);
    return !(middle > whole.low[i] && middle < whole.high[i]);
  };
  if (isNarrow(k)) k = 1 - k;
  // With no number between the ends in either direction the piece cannot be cut, so it passes for
  // near. Its part stays below 0, which callers test after Halve.
  if (isNarrow(k)) {
    whole.kind = Kind::kNear;
    return;
  }
  Piece parts[2];
  for (Piece& part : parts) {
    part.cell = whole.cell;
    for (const int i : {0, 1}) part.low[i] = whole.low[i], part.high[i] = whole.high[i], part.patch[i] = whole.patch[i];
  }
  parts[0].high[k] = parts[1].low[k] = 0.5 * (whole.low[k] + whole.high[k]);
  // The halves stand at part and part + 1, and are judged when they are first visited.
  whole.part = static_cast<int>(pieces_.size());
  pieces_.insert(pieces_.end(), parts, parts + 2);
}

// Seeds a flood around both points, then grows the two by turns. Marks, queues and isJoined_ are
// not cleared here, so a second call would go on from the state of the first.
bool VekNearPart::MayJoin(const VekMathPoint& from, const VekMathPoint& to) {
  if (chords_.size() >= kMostChords) return true;
  ends_[0] = from, ends_[1] = to;
  const double square = distance_ * distance_;
  for (const int end : {0, 1})
    cellBoxes_.VisitNear(ends_[end], 0, count_[0] * count_[1] - 1, square, [&](int index) {
      const Cell& cell = GetCell(index);
      ReachAround(ends_[end], cell, cell.surface->GetPatchBlock(), end);
      return !isJoined_;
    });
  // From both sides in turn, as either island may be the smaller one.
  for (int end = 0; !isJoined_; end = 1 - end) {
    VekMathInterruption::Check();
    std::vector<std::pair<double, int>>& waiting = waiting_[end];
    // This island is used up without meeting the other, so no way is left through near pieces.
    if (waiting.empty()) return false;
    // With 1000 patches read so far, the limit is 200000 + 20 * 1000 = 220000 pieces.
    if (pieces_.size() > kMostPieces + kPiecesOfPatch * patches_) return true;
    std::pop_heap(waiting.begin(), waiting.end());
    const int next = waiting.back().second;
    waiting.pop_back();
    ReachBeside(next, end);
  }
  return true;
}

void VekNearPart::ReachAround(const VekMathPoint& point, const Cell& cell, const VekPatchBlock& block, int end) {
  if (isJoined_) return;
  for (const int k : {0, 1})
    if (block.GetLast(k) < cell.first[k] || block.GetFirst(k) > cell.last[k]) return;
  // A border patch may go on beyond its box.
  bool hasBox = cell.isWithinMost;
  if (!hasBox) {
    hasBox = true;
    // In a cell with patches 1 to 6 that exceeds the surface's limits, block 2 to 5 can be dropped
    // by its hull, but block 1 to 3 has to be opened.
    for (const int k : {0, 1}) hasBox = hasBox && block.GetFirst(k) > cell.first[k] && block.GetLast(k) < cell.last[k];
  }
  if (hasBox && block.GetHull().SquareDistanceTo(point) >= distance_ * distance_) return;
  if (block.IsSinglePatch()) {
    const int patch[2] = {block.GetFirst(0), block.GetFirst(1)};
    return ReachAround(point, GetRoot(cell, patch), end);
  }
  for (const int half : {0, 1}) ReachAround(point, cell, block.GetHalf(half), end);
}

// Pieces that are near the curve are cut, too, until they tell whether they are near the point.
void VekNearPart::ReachAround(const VekMathPoint& point, int index, int end) {
  constexpr double kFine = 0.05;  // of the distance
  if (isJoined_) return;
  // The reference is used again after Halve has added pieces, so pieces_ must keep its elements in
  // place when it grows at the end.
  Piece& piece = pieces_[static_cast<size_t>(index)];
  if (piece.kind == Kind::kUnknown) Judge(piece);
  if (piece.kind == Kind::kFar) return;
  const Bounds bounds = GetBounds(Expand(piece), point);
  if (bounds.least >= distance_) return;
  // A reached piece is near the curve and already part of a flood. Cutting it would leave its mark
  // behind on the whole, so it is taken as it is.
  if (piece.reached) return Reach(index, end);
  if (piece.part < 0 && piece.kind == Kind::kNear) {
    if (bounds.most < distance_ || bounds.change[0] + bounds.change[1] <= kFine * distance_) return Reach(index, end);
    // From here on the cut follows the view from the point, not the one from the curve.
    piece.splitsU = bounds.change[0] > bounds.change[1];
  }
  Halve(index);
  if (piece.part < 0) return Reach(index, end);
  for (const int half : {0, 1}) ReachAround(point, piece.part + half, end);
}

// The piece must have been judged, as its middle orders the queue. Bit 1 stands for the first end
// and bit 2 for the second, so 3 means that the floods have met.
void VekNearPart::Reach(int index, int end) {
  Piece& piece = pieces_[static_cast<size_t>(index)];
  const unsigned char bit = end ? 2 : 1;
  if (piece.reached & bit) return;
  piece.reached |= bit;
  isJoined_ = isJoined_ || piece.reached == 3;
  // Negated because the heap yields its largest entry first: the piece nearest to the other end
  // goes next.
  waiting_[end].emplace_back(-piece.middle.DistanceTo(ends_[1 - end]), index);
  std::push_heap(waiting_[end].begin(), waiting_[end].end());
}

void VekNearPart::ReachBeside(int index, int end) {
  const Piece& piece = pieces_[static_cast<size_t>(index)];
  const Cell& cell = *piece.cell;
  for (int side = 0; side < 4; ++side) {
    const int k = side % 2, across = 1 - k;
    const bool isHigh = side >= 2;
    const double border = isHigh ? piece.high[k] : piece.low[k];
    int patch[2] = {piece.patch[0], piece.patch[1]};
    // A border strictly inside the patch comes from halving, so the neighbour is in the same
    // patch. In a patch from 0 to 1, this holds for both borders of a piece from 0.25 to 0.5.
    const bool isBetween = border > cell.GetLow(k, patch[k]) && border < cell.GetLow(k, patch[k] + 1);
    if (!isBetween) patch[k] += isHigh ? 1 : -1;
    if (patch[k] >= cell.first[k] && patch[k] <= cell.last[k]) {
      // The neighbour touches the line with its opposite side, hence !isHigh.
      ReachAlong(GetRoot(cell, patch), k, !isHigh, border, piece.low[across], piece.high[across], end);
      continue;
    }
    ReachNextCell(piece, side, end);
    // Where the side is one point, the pieces along it touch one another there. They lie on this
    // side of the border, so isHigh is kept.
    if (!cell.isPoint[side]) continue;
    patch[k] = piece.patch[k];
    for (patch[across] = cell.first[across]; patch[across] <= cell.last[across]; ++patch[across])
      ReachAlong(GetRoot(cell, patch), k, isHigh, border, cell.low[across], cell.high[across], end);
  }
}

// Cells are joined by translation of their parameters. The last one of a closed grid is followed by the first.
void VekNearPart::ReachNextCell(const Piece& piece, int side, int end) {
  const int k = side % 2, across = 1 - k;
  const bool isHigh = side >= 2;
  const Cell& cell = *piece.cell;
  int at[2] = {cell.index / count_[1], cell.index % count_[1]};
  at[k] += isHigh ? 1 : -1;
  if (at[k] < 0 || at[k] >= count_[k]) {
    if (!isClosed_[k]) return;
    at[k] = isHigh ? 0 : count_[k] - 1;
  }
  const Cell& next = GetCell(at[0] * count_[1] + at[1]);
  // If this cell starts at 2 across the side and the next at 0, shift is -2, and a piece from 3 to
  // 4 faces 1 to 2 there.
  const double border = isHigh ? next.low[k] : next.high[k], shift = next.low[across] - cell.low[across];
  const double low = piece.low[across] + shift, high = piece.high[across] + shift;
  if (&next != &cell) {
    double here[2], there[2];
    here[k] = isHigh ? cell.high[k] : cell.low[k], there[k] = border;
    here[across] = 0.5 * (piece.low[across] + piece.high[across]), there[across] = here[across] + shift;
    const VekMathPoint point = cell.surface->EvalPoint(cell.surface->CreateParam(here[0], here[1]));
    // One sample at the middle of the piece's side checks that the translation fits. If the two
    // surfaces disagree there, the neighbours are unknown, and the ends are taken to be joined.
    if (point.DistanceTo(next.surface->EvalPoint(next.surface->CreateParam(there[0], there[1]))) >
        cell.surface->GetToleranceObject().Resolution()) {
      isJoined_ = true;
      return;
    }
  }
  double start[2];
  start[k] = border, start[across] = low;
  int patch[2];
  next.surface->GetParamReference()->Locate(start[0], start[1], patch[0], patch[1]);
  // The side entered decides this patch, whichever one Locate names for a value on the border.
  patch[k] = isHigh ? next.first[k] : next.last[k];
  patch[across] = std::clamp(patch[across], next.first[across], next.last[across]);
  for (; patch[across] <= next.last[across] && next.GetLow(across, patch[across]) < high; ++patch[across])
    ReachAlong(GetRoot(next, patch), k, !isHigh, border, low, high, end);
}

// All near pieces whose low or high side lies on a line, between two values.
void VekNearPart::ReachAlong(int index, int k, bool isHigh, double value, double low, double high, int end) {
  Piece& piece = pieces_[static_cast<size_t>(index)];
  // The half-open tests pick the side of the line: for value 0.5 and isHigh false, a piece from
  // 0.5 to 1 passes and one from 0 to 0.5 does not.
  if (isHigh ? !(piece.low[k] < value && value <= piece.high[k]) : !(piece.low[k] <= value && value < piece.high[k]))
    return;
  // Strict, so that pieces meeting at just a corner are not joined.
  if (!(piece.low[1 - k] < high && piece.high[1 - k] > low)) return;
  if (piece.kind == Kind::kUnknown) Judge(piece);
  if (piece.kind == Kind::kFar) return;
  // Mixed pieces are cut until their parts prove near or far. A near piece without parts is
  // reached whole.
  if (piece.kind == Kind::kMixed) Halve(index);
  if (piece.part < 0) return Reach(index, end);
  for (const int half : {0, 1}) ReachAlong(piece.part + half, k, isHigh, value, low, high, end);
}
