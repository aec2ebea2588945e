/*
 * Keeps, for each of 64 directions of a move, the last four places that spoke against one, so that
 * Refute can reject a similar move by testing a few points.
 */
#include "VekClash2DWitnesses.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VekClashBody.h"

VekClash2DWitnesses::VekClash2DWitnesses(const VekClashBody& first, const VekClashBody& second)
    : bodies_{&first, &second}, all_{} {}

VekClash2DWitnesses::Some& VekClash2DWitnesses::GetSome(const VekMathVector2D& move) {
  // Maps the angle to 0..1: the move (1, 0) gives 0.5 and slot 32. An angle of pi gives 1, which
  // the remainder takes back to slot 0.
  const double turn = std::atan2(move[1], move[0]) / (2 * std::numbers::pi) + 0.5;
  return all_[static_cast<size_t>(turn * static_cast<double>(all_.size())) % all_.size()];
}

bool VekClash2DWitnesses::Hear(const VekMathVector2D& move, int body, const std::optional<VekMathPoint2D>& place) {
  if (!place) return false;
  Some& some = GetSome(move);
  // Brings the last witness to the front, where the new one overwrites it.
  std::ranges::rotate(some, some.end() - 1);
  some.front() = {body, *place};
  return true;
}

bool VekClash2DWitnesses::Refute(const VekMathVector2D& move, double depth) {
  Some& some = GetSome(move);
  const auto known = std::ranges::find_if(some, [&](const Witness& one) {
    if (one.body < 0) return false;
    const VekClashBody& other = *bodies_[1 - one.body];
    // Seen from the first body, a place of the second moves backwards.
    const VekMathPoint2D moved = one.place + (one.body == 0 ? 1 : -1) * move;
    return other.IsInMatter(moved) && !other.IsNearLoop(moved, depth);
  });
  if (known == some.end()) return false;
  std::rotate(some.begin(), known, known + 1);
  return true;
}
