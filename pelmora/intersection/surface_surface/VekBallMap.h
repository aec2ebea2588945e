#pragma once

#include <optional>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurface.h"

class VekSurSurPair;

// A surface that is a part of a ball, and how its parameters run there. Spheres are, and arcs turned about a diameter.
struct VekBallMap {
  VekMathPoint centre;
  double radius;
  VekMathVector x, y, z;     // longitude counts from x to y, latitude to z
  VekSurNaturalMap maps[2];  // from the parameters to longitude and latitude
  int order[2];              // which of the parameters these are: 0 for u, 1 for v

  // For the part of a surface that a pair has; nothing for other surfaces.
  static std::optional<VekBallMap> Find(const VekSurSurPair& pair, int side);
};
