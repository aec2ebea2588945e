#pragma once

#include <vector>

class VekMathPoint;
class VekMultiSurface;
class VekTolerance;

// A place on a grid of surfaces: a cell, and parameters of its surface.
struct VekMultiSurfacePoint {
  int cell[2];
  double uv[2];

  VekMathPoint Evaluate(const VekMultiSurface& grid) const;
  bool IsSame(const VekMultiSurfacePoint& other, double tolerance) const;
  // The same place as the cells beyond the borders have it on which it lies.
  std::vector<VekMultiSurfacePoint> GetNeighbours(const VekMultiSurface& grid, const VekTolerance& tolerance) const;
};
