#pragma once

#include <array>
#include <optional>
#include <vector>

class VekSurSurPair;

// The areas that two surfaces share whose cells are all flat: folded sheets, extruded polylines, planes.
//
// Each two cells that are near each other are compared by themselves, so no step ever crosses a fold. Where the common
// parts of two pairs meet along a side, the area goes on; all other sides are its border.
struct VekSharedCells {
  struct Node {  // of a curve, with its derivatives by the way along it
    double param;
    std::array<double, 4> x, first, second;  // (u1, v1, u2, v2)
  };
  // From corner to corner; two nodes are enough where it is straight in both parameter planes.
  using Side = std::vector<Node>;
  struct Loop {  // with the area on the left in the first parameter plane
    std::vector<Side> sides;
    std::array<double, 2> areas;  // it goes around, in either parameter plane; negative for clockwise ones
  };
  std::vector<Loop> borders;  // those of holes run clockwise

  // Nothing when other cells come near each other.
  static std::optional<VekSharedCells> Find(const VekSurSurPair& pair);
};
