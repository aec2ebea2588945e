/*
 * Bounds a surface piece along a direction by middle plus or minus reach, which may be wider than
 * the piece. An index from 0 on means a cell, a negative one a block.
 */
#include "VekPieceExtent.h"

#include <cmath>

VekPieceExtent VekGetExtent(const VekSurfacePieces& pieces, int index, const VekMathVector& direction,
                            double modelSize) {
  VekPieceExtent extent{0, 0};
  if (index >= 0) {
    const VekSurfacePieces::Cell& cell = pieces.GetCell(index);
    // A square runs from 0 to 1 only, so it moves the middle too: a product of 4 spans 0 to 4,
    // which is 2 plus or minus 2.
    const double e = 0.5 * (direction * cell.e), g = 0.5 * (direction * cell.g);  // times squares
    extent.middle = direction * (cell.c - VekMathPoint()) + e + g;
    extent.reach = std::fabs(e) + std::fabs(g) + cell.GetRest() * direction.Norm();
    for (const VekMathVector* term : {&cell.a, &cell.b, &cell.f}) extent.reach += std::fabs(direction * *term);
    for (const VekMathVector& term : cell.cubic) extent.reach += std::fabs(direction * term);
    return extent;
  }
  const VekSurfacePieces::Block& block = pieces.GetBlock(index);
  for (int k = 0; k < 3; ++k) {
    // So large a block counts as unbounded.
    if (block.high[k] > modelSize * 1e3) return {0, HUGE_VAL};
    const double along = direction * block.axes[k];
    extent.middle += 0.5 * (block.low[k] + block.high[k]) * along;
    extent.reach += 0.5 * (block.high[k] - block.low[k]) * std::fabs(along);
  }
  return extent;
}
