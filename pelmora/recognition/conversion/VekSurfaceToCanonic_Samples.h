#pragma once

#include <vector>

#include "VekCanonicShape.h"
#include "VekSurLimits.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

// A grid of places on the input, row by row along v, with the borders.
struct VekSurfaceToCanonic::Samples {
  Samples(const VekSurface& surface, std::vector<double> columns, std::vector<double> rows);
  static Samples MakeCoarse(const VekSurface& surface, const VekSurLimits& limits);
  static Samples MakeFine(const VekSurface& surface, const VekSurLimits& limits);  // with some places on every patch
  size_t At(int i, int j) const { return static_cast<size_t>(j) * nU + i; }

  int nU, nV;
  std::vector<double> u, v;           // of the columns, of the rows
  std::vector<VekShapePoint> points;  // at (i, j): j * nU + i
};
