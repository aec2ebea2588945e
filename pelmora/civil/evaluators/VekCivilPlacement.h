#pragma once

#include "VekMathTransformation2D.h"

// Moves a curve that starts at (0, 0) along x and turns to y: to the origin, along the direction, turning to the side.
// The direction counts by its direction alone, the side by where it points across it.
inline VekMathTransformation2D VekMakeCivilPlacement(const VekMathPoint2D& origin, const VekMathVector2D& direction,
                                                     const VekMathVector2D& side) {
  VekMathVector2D d = direction;
  d.Normalize();
  const double s = (d ^ side) < 0 ? -1 : 1;
  return {{d[0], -s * d[1], d[1], s * d[0]}, {origin[0], origin[1]}};
}
