#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekReflectPlane.h"

// Parts of a surface that have the wanted angle everywhere: rectangles between knots.
struct VekReflectRegions {
  std::shared_ptr<const VekReflectPlane> plane;
  std::vector<VekMathIntervalND> parts;
  std::vector<std::array<double, 2>> places;  // on the lines elsewhere
  bool isRidge;  // the wanted angle is that of the light along the normal: then there are no places
  std::vector<VekSmoothCell> reached = {};  // other patches that may have the wanted angle somewhere

  bool Contains(const VekMathSetOfPointsNDWithVectors& track) const;  // also along a border
  // The straight sides of all parts together, which have them to their left.
  std::vector<VekReflectTrack> GetSides() const;
};
