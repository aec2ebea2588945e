/*
 * Covers the part of a curve within limits by a tree of bounding hulls that grows as a search
 * descends. Set cuts that part at arc ends and kinks into spans and makes the root block, whose
 * index is -1. Split then opens a node on demand: a block over several spans gives two blocks, a
 * block of one span gives its cell, and a cell gives two halves. Blocks have negative indices and
 * cells the others, and children are kept, so a second descent evaluates nothing again.
 */
#include "pelmora/framework/VekCurvePieces.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathInterval.h"

// Keeps the address of the curve, which Split needs for its evaluations, so the curve must outlive
// them. Indices from before a new Set no longer hold.
void VekCurvePieces::Set(const VekCurve& curve, const VekCrvLimits& limits) {
  curve_ = &curve;
  spans_.clear(), boxes_.clear(), blocks_.clear(), cells_.clear();
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  std::vector<double> kinks;
  for (int arc = first; arc <= last; ++arc) {
    double from = low, to = high;
    if (arc != first || arc != last) {
      const VekCrvLimits own = curve.GetArcLimits(arc);
      if (own.IsEmpty()) continue;
      if (arc != first) from = own.GetLow().GetLocalParam();
      if (arc != last) to = own.GetHigh().GetLocalParam();
    }
    kinks.clear();
    curve.FindKinks(arc, 3, from, to, kinks);
    kinks.push_back(to);
    for (const double end : kinks) {
      // Drops spans without length, such as the last one when a kink stands at the end of the arc.
      if (!(end > from)) continue;
      spans_.push_back({arc, from, end});
      from = end;
    }
  }
  if (spans_.empty()) return;
  if (spans_.size() > 1) {
    boxes_.resize(spans_.size());
    for (size_t i = 0; i < spans_.size(); ++i)
      if (i > 0 && spans_[i].arc == spans_[i - 1].arc)
        boxes_[i] = boxes_[i - 1];
      else
        curve.GetArcBox(spans_[i].arc, boxes_[i]);
    // The part beyond the definition has no box of its own.
    const VekCrvLimits all = curve.GetMaxLimits();
    for (const bool end : {false, true}) {
      if (end ? limits.GetHighParam() <= all.GetHighParam() : limits.GetLowParam() >= all.GetLowParam()) continue;
      const Span& span = end ? spans_.back() : spans_.front();
      VekMathBox beyond;
      curve.GetBoundingBox(VekCrvLimits(curve.CreateParam(span.low, span.arc), curve.CreateParam(span.high, span.arc)),
                           beyond);
      (end ? boxes_.back() : boxes_.front()).AddInside(beyond);
    }
  }
  AddBlock(0, static_cast<int>(spans_.size()) - 1);
}

int VekCurvePieces::AddBlock(int first, int last) {
  Block block;
  block.first = first, block.last = last;
  for (size_t i = size_t(first); i <= size_t(last) && i < boxes_.size(); ++i) block.box.AddInside(boxes_[i]);
  double x[6] = {-HUGE_VAL, HUGE_VAL, -HUGE_VAL, HUGE_VAL, -HUGE_VAL, HUGE_VAL};
  // A single span gets no box, so its block keeps infinite half widths and excludes nothing until
  // it is opened.
  if (!block.box.IsEmpty()) block.box.GetLimits(x);
  for (int c = 0; c < 3; ++c) {
    block.hull.middle[c] = block.box.IsEmpty() ? 0 : 0.5 * (x[2 * c] + x[2 * c + 1]);
    block.hull.half[c] = 0.5 * (x[2 * c + 1] - x[2 * c]);
  }
  blocks_.push_back(block);
  return static_cast<int>(blocks_.size()) - 1;
}

int VekCurvePieces::AddCell(int arc, double low, double high, bool isFirst, bool isLast) {
  Cell cell;
  cell.arc = arc, cell.low = low, cell.high = high, cell.isFirst = isFirst, cell.isLast = isLast;
  cell.middle = 0.5 * (low + high), cell.half = std::max(high - cell.middle, cell.middle - low);
  double rows[12];
  VekMathInterval over[12];
  ++evaluations_;
  curve_->EvalLocal(arc, cell.middle, VekEvalUpToThird, rows);
  curve_->EvalInterval(arc, low, high, VekEvalUpToThird, over);
  // Scaled by h^k / k!, the derivatives in the middle become the coefficients of c + a s + b s^2 +
  // d s^3, with s from -1 to 1.
  const double h = cell.half, units[4] = {1, h, h * h / 2, h * h * h / 6};
  double reach[4];  // of each coefficient over the cell from that in the middle
  for (int k = 0; k < 4; ++k) {
    double sum = 0;
    for (int c = 0; c < 3; ++c) {
      const double most =
          std::max(rows[3 * k + c] - over[3 * k + c].GetMin(), over[3 * k + c].GetMax() - rows[3 * k + c]);
      sum += most * most;
    }
    reach[k] = std::sqrt(sum) * units[k];
  }
  cell.c = VekMathPoint(rows);
  cell.a = VekMathVector(rows + 3) * units[1];
  cell.b = VekMathVector(rows + 6) * units[2];
  cell.d = VekMathVector(rows + 9) * units[3];
  // Uses as many terms as reduce the bounds.
  int order = 3;
  while (order > 0 && !(reach[order] <= reach[order - 1])) --order;
  // By Taylor's theorem the terms up to order k err by at most reach[k]. With reaches 4, 1, 2, 3
  // the loop above stops at order 1: rest is 1, and b and d are dropped.
  cell.rest = reach[order], cell.restOfSlope = order > 0 ? order * reach[order] : reach[1] + cell.a.Norm();
  if (order < 3) cell.d = VekMathVector();
  if (order < 2) cell.b = VekMathVector();
  if (order < 1) cell.a = VekMathVector();
  for (int c = 0; c < 3; ++c) {
    cell.hull.middle[c] = cell.c[c] + 0.5 * cell.b[c];  // of a square from 0 to 1
    cell.hull.half[c] = std::fabs(cell.a[c]) + 0.5 * std::fabs(cell.b[c]) + std::fabs(cell.d[c]) + cell.rest;
    // The interval of the position itself may be tighter than the bounds of the polynomial.
    cell.hull.Cut(c, over[c].GetMin(), over[c].GetMax());
  }
  cells_.push_back(cell);
  return static_cast<int>(cells_.size()) - 1;
}

int VekCurvePieces::Split(int index, int parts[2]) {
  if (index < 0) {
    const size_t rank = size_t(-1 - index);
    // A copy, since AddBlock may move the blocks in memory; changes are written back through the
    // rank.
    const Block block = blocks_[rank];
    if (block.first == block.last) {
      if (block.cell < 0) {
        const Span& span = spans_[size_t(block.first)];
        const int cell =
            AddCell(span.arc, span.low, span.high, block.first == 0, size_t(block.last) + 1 == spans_.size());
        blocks_[rank].cell = cell;
      }
      parts[0] = blocks_[rank].cell;
      return 1;
    }
    if (block.part < 0) {
      const int middle = (block.first + block.last) / 2;
      const int part = AddBlock(block.first, middle);
      AddBlock(middle + 1, block.last);
      blocks_[rank].part = part;
    }
    // The second child was added right after the first: part 3 gives the indices -4 and -5.
    parts[0] = -1 - blocks_[rank].part, parts[1] = parts[0] - 1;
    return 2;
  }
  const Cell cell = cells_[size_t(index)];
  if (cell.part < 0) {
    // No double lies between the ends any more, so the cell stays whole and the parts are left
    // untouched.
    if (!(cell.middle > cell.low && cell.middle < cell.high)) return 0;
    const int part = AddCell(cell.arc, cell.low, cell.middle, cell.isFirst, false);
    AddCell(cell.arc, cell.middle, cell.high, false, cell.isLast);
    cells_[size_t(index)].part = part;
  }
  parts[0] = cells_[size_t(index)].part, parts[1] = parts[0] + 1;
  return 2;
}
