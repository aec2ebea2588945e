/*
 * Bounds a piece of a curve or surface along a direction by a middle and a reach to either side,
 * both measured from the origin and scaled by the length of the direction. An index from 0 up
 * names a cell, whose terms are bounded one by one; one below 0 names a block, whose box is
 * projected. The reaches are added as if all terms peaked together, so an extent may be wider than
 * its piece.
 */
#include "pelmora/framework/VekPieceExtent.h"

#include <algorithm>
#include <cmath>

VekPieceExtent VekGetExtent(const VekCurvePieces& pieces, int index, const VekMathVector& direction) {
  if (index >= 0) {
    const VekCurvePieces::Cell& cell = pieces.GetCell(index);
    // A term times a square lies between 0 and its full value, so half of it shifts the middle and
    // the same half adds to the reach: 4 gives 2 and 2, hence 0 to 4.
    const double b = 0.5 * (direction * cell.b);  // times a square
    return {direction * (cell.c - VekMathPoint()) + b, std::fabs(direction * cell.a) + std::fabs(direction * cell.d) +
                                                           std::fabs(b) + cell.rest * direction.Norm()};
  }
  const VekCurvePieces::Hull& hull = pieces.GetBlock(index).hull;
  VekPieceExtent extent{0, 0};
  // The test for 0 matters where a half is infinite: 0 times infinity would make the reach NaN.
  for (int c = 0; c < 3; ++c)
    extent.middle += hull.middle[c] * direction[c],
        extent.reach += direction[c] == 0 ? 0 : hull.half[c] * std::fabs(direction[c]);
  return extent;
}

VekPieceExtent VekGetExtent(const VekSurfacePieces& pieces, int index, const VekMathVector& direction,
                            double modelSize) {
  VekPieceExtent extent{0, 0};
  if (index >= 0) {
    const VekSurfacePieces::Cell& cell = pieces.GetCell(index);
    const double e = 0.5 * (direction * cell.e), g = 0.5 * (direction * cell.g);  // times squares
    extent.middle = direction * (cell.c - VekMathPoint()) + e + g;
    extent.reach = std::fabs(e) + std::fabs(g) + cell.GetRest() * direction.Norm();
    for (const VekMathVector* term : {&cell.a, &cell.b, &cell.f}) extent.reach += std::fabs(direction * *term);
    for (const VekMathVector& term : cell.cubic) extent.reach += std::fabs(direction * term);
    return extent;
  }
  const VekSurfacePieces::Block& block = pieces.GetBlock(index);
  for (int k = 0; k < 3; ++k) {
    // A block that goes beyond a thousand model sizes counts as endless. The infinite reach
    // replaces the sums so far, so that no comparison can rule the block out.
    if (block.high[k] > modelSize * 1e3) return {0, HUGE_VAL};
    const double along = direction * block.axes[k];
    // From 2 to 6 on an axis with `along` -0.5, the middle gets -2 and the reach 1: -3 to -1.
    extent.middle += 0.5 * (block.low[k] + block.high[k]) * along;
    extent.reach += 0.5 * (block.high[k] - block.low[k]) * std::fabs(along);
  }
  return extent;
}

// Gives the same bounds as VekGetExtent for the three coordinate directions, but looks up the
// piece once. These have length 1, so the rest is added as it is. The sums of both must stay
// alike.
void VekGetExtentsAlongAxes(const VekSurfacePieces& pieces, int index, double modelSize, VekPieceExtent extents[3]) {
  if (index >= 0) {
    const VekSurfacePieces::Cell& cell = pieces.GetCell(index);
    for (int c = 0; c < 3; ++c) {
      const double e = 0.5 * cell.e[c], g = 0.5 * cell.g[c];
      double reach = std::fabs(e) + std::fabs(g) + cell.GetRest();
      reach += std::fabs(cell.a[c]), reach += std::fabs(cell.b[c]), reach += std::fabs(cell.f[c]);
      for (const VekMathVector& term : cell.cubic) reach += std::fabs(term[c]);
      extents[c] = {cell.c[c] + e + g, reach};
    }
    return;
  }
  const VekSurfacePieces::Block& block = pieces.GetBlock(index);
  std::fill_n(extents, 3, VekPieceExtent{0, 0});
  for (int k = 0; k < 3; ++k) {
    if (block.high[k] > modelSize * 1e3) {
      // The axes of the block may be oblique, so one endless axis makes all three extents endless.
      std::fill_n(extents, 3, VekPieceExtent{0, HUGE_VAL});
      return;
    }
    const double middle = 0.5 * (block.low[k] + block.high[k]), half = 0.5 * (block.high[k] - block.low[k]);
    for (int c = 0; c < 3; ++c)
      extents[c].middle += middle * block.axes[k][c], extents[c].reach += half * std::fabs(block.axes[k][c]);
  }
}
