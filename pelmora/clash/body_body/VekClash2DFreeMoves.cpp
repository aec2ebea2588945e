/*
 * Cuts a square of moves by half-planes, one for each call of Keep, and answers whether a move or
 * a line of moves meets the convex rest. The corners stand in order, and each one carries the
 * normal and number of the side that begins at it.
 */
#include "VekClash2DFreeMoves.h"

#include <algorithm>

#include "VekClash2DStrips.h"

VekClash2DFreeMoves::VekClash2DFreeMoves(const VekMathVector2D& middle, double half, const VekClash2DStrips* strips)
    : strips_(strips) {
  // The sides of the square have a null normal, so Has does not test against them.
  for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
    corners_.push_back({middle + half * VekMathVector2D(x, y), {0, 0}, -1});
}

bool VekClash2DFreeMoves::Keep(const VekMathVector2D& on, const VekMathVector2D& free, int touch) {
  std::vector<Corner> kept;
  for (size_t i = 0; i < corners_.size(); ++i) {
    const Corner &corner = corners_[i], &next = corners_[i + 1 < corners_.size() ? i + 1 : 0];
    const double here = (corner.move - on) * free, there = (next.move - on) * free;
    if (here >= 0) kept.push_back(corner);
    if ((here >= 0) == (there >= 0)) continue;
    // With 2 here and -1 there, the border is crossed after 2/3 of the side.
    const VekMathVector2D between = corner.move + here / (here - there) * (next.move - corner.move);
    // On leaving, the new side begins at the cut; on entering, the rest of the old side does and
    // keeps its normal and number.
    kept.push_back(here >= 0 ? Corner{between, free, touch} : Corner{between, corner.free, corner.touch});
  }
  corners_ = std::move(kept);
  return !corners_.empty();
}

// Without corners this would be true, so a false from Keep has to be heeded.
bool VekClash2DFreeMoves::Has(const VekMathVector2D& move, double near) const {
  return std::ranges::all_of(corners_, [&](const Corner& one) { return (move - one.move) * one.free >= -near; }) &&
         (!strips_ || strips_->Has(move, move, near));
}

bool VekClash2DFreeMoves::IsBorder(int touch) const {
  return std::ranges::any_of(corners_, [&](const Corner& one) { return one.touch == touch; });
}

bool VekClash2DFreeMoves::IsReached(const VekMathVector2D& from, const VekMathVector2D& to, double near) const {
  const VekMathVector2D along = to - from;
  // The cross product grows with the length of `along`, and so must the slack.
  const double slack = near * along.Norm();
  bool isLeft = false, isRight = false;
  for (const Corner& one : corners_) {
    const double side = along ^ (one.move - from);
    isLeft = isLeft || side >= -slack, isRight = isRight || side <= slack;
  }
  return isLeft && isRight && (!strips_ || strips_->Has(from, to, near));
}
