#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekCurveNode.h"

class VekSurSurPair;

// All that two surfaces have in common whose cells are flat: folded sheets, extruded polylines, planes.
//
// Each two cells that are near each other are compared by themselves, so no step ever crosses a fold. Where their
// common areas meet along a side, the area goes on; all other sides are its border.
struct VekFoldedSheets {
  using Place = std::array<double, 4>;      // (u1, v1, u2, v2)
  using Curve = std::vector<VekCurveNode>;  // two nodes where it is straight in both parameter planes
  struct Border {                           // with the area on the left in the first parameter plane
    std::vector<Curve> curves;              // from corner to corner
    std::array<double, 2> areas;  // that it goes around, in either parameter plane; negative for clockwise ones
  };
  std::vector<Border> borders;  // of all shared areas; those of holes run clockwise
  std::vector<Curve> lines;     // in which the surfaces meet beside these
  std::vector<Place> points;

  // Nothing for other surfaces.
  static std::optional<VekFoldedSheets> Find(const VekSurSurPair& pair);
};
