#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

class VekSurSurPair;
class VekSurSurResultCurve;

// What two shapes share that were meant to touch or to halve each other, at least one of which was imported: rounding
// would lift a contact in places, or open it. So the exact shapes tell which places and curves there are, and where
// these end. All of them are laid onto the given surfaces, and keep to both within the resolution.
struct VekMeantSection {
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  std::vector<std::array<double, 4>> places;
  int numbers = 0;          // those of the ends of curves are below
  bool hasDoubles = false;  // walls of a folded sheet may tell their common side twice

  // Nothing where the given surfaces cross clearly, or leave each other somewhere.
  static std::optional<VekMeantSection> Find(const std::shared_ptr<VekSurSurPair>& pair);
};
