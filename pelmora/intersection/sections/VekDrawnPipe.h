#pragma once

#include <optional>

#include "VekMathPoint.h"
#include "VekSurface.h"

// A cylinder that was extruded from a circle, or turned from a line.
struct VekDrawnPipe {
  VekMathPoint origin;
  VekMathVector directions[3];  // to where the angle begins, a quarter farther, and along the axis
  double radius;
  VekSurNaturalMap angle, height;
  bool isTurned;  // then the angle is the second parameter

  static std::optional<VekDrawnPipe> Find(const VekSurface& basic);
};
