#pragma once

#include <cstddef>
#include <vector>

#include "VekMathPoint.h"

struct VekSimpleShape;

// Places on a pipe, cone, ball or ring, where lines around its axis cross others beside that: one row for each of the
// latter.
struct VekShapeGrid {
  size_t rows = 0, columns = 0;
  std::vector<VekMathPoint> places = {};  // row by row

  const VekMathPoint& Get(size_t row, size_t column) const { return places[row * columns + column]; }
  // Moves a shape that is known roughly to where it is nearest to the places, and these lie on its lines: in a slim
  // strip, only these tell where the axis is. While it is a cone, its radius is that at the origin. False where the
  // places are those of no such shape.
  bool Fit(double resolution, VekSimpleShape& shape) const;
};
