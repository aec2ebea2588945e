#include "VekClash2DWitnesses.h"

#include <algorithm>

#include "VekClashBody.h"

bool VekClash2DWitnesses::Hear(int body, const std::optional<VekMathPoint2D>& place) {
  constexpr size_t kMost = 12;
  if (!place) return false;
  if (witnesses_.size() >= kMost) witnesses_.pop_back();
  witnesses_.insert(witnesses_.begin(), {body, *place});
  return true;
}

// A place that lies deeper than it must also refutes all moves around this one.
bool VekClash2DWitnesses::Refutes(int body, const VekMathPoint2D& place, const VekMathVector2D& move, double depth) {
  const VekClashBody& other = *bodies_[1 - body];
  const VekMathPoint2D moved = place + (body == 0 ? 1 : -1) * move;
  if (!other.IsInMatter(moved) || other.IsNearLoop(moved, depth)) return false;
  refuted_[nextDisc_++ % kDiscs] = {move, other.GetLeastDistance(moved)};
  return true;
}

bool VekClash2DWitnesses::HaveRefuted(const VekMathVector2D& move, double depth) const {
  for (const Disc& disc : refuted_) {
    const double left = disc.radius - depth;
    if (left > 0 && (move - disc.middle).SquareNorm() < left * left) return true;
  }
  return false;
}

bool VekClash2DWitnesses::Refute(const VekMathVector2D& move, double depth) {
  for (size_t i = 0; i < witnesses_.size(); ++i) {
    if (!Refutes(witnesses_[i].body, witnesses_[i].place, move, depth)) continue;
    const auto witness = witnesses_.begin() + static_cast<std::ptrdiff_t>(i);
    std::rotate(witnesses_.begin(), witness, witness + 1);
    return true;
  }
  return false;
}
