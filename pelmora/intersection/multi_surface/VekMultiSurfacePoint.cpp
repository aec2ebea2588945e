/*
 * Evaluates and compares places on a grid of surfaces, and finds how adjoining cells describe a
 * place that lies on a border. The surface is looked up by cell in the grid passed in. IsSame
 * compares cells and parameters, not points in space, so one place described from two cells counts
 * as different.
 */
#include "VekMultiSurfacePoint.h"

#include <cmath>

#include "VekMathPoint.h"
#include "VekMultiSurface.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekMathPoint VekMultiSurfacePoint::Evaluate(const VekMultiSurface& grid) const {
  VekSurLimits unused;
  const VekSurface* const surface = grid.GetSurface(cell[0], cell[1], unused);
  return surface->EvalPoint(surface->CreateParam(uv[0], uv[1]));
}

bool VekMultiSurfacePoint::IsSame(const VekMultiSurfacePoint& other, double tolerance) const {
  return cell[0] == other.cell[0] && cell[1] == other.cell[1] && std::fabs(uv[0] - other.uv[0]) <= tolerance &&
         std::fabs(uv[1] - other.uv[1]) <= tolerance;
}

std::vector<VekMultiSurfacePoint> VekMultiSurfacePoint::GetNeighbours(const VekMultiSurface& grid,
                                                                      const VekTolerance& tolerance) const {
  const int count[2] = {grid.GetNumberOfSurfacesU(), grid.GetNumberOfSurfacesV()};
  double low[2], high[2];
  VekSurLimits limits;
  grid.GetSurface(cell[0], cell[1], limits);
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  int steps[2] = {0, 0};
  for (int k = 0; k < 2; ++k) {
    if (std::fabs(uv[k] - low[k]) < tolerance.Epsg()) steps[k] = -1;
    if (std::fabs(uv[k] - high[k]) < tolerance.Epsg()) steps[k] = 1;
    const int next = cell[k] + steps[k];
    // At the end of an open grid there is no cell beyond, so the step is dropped; a closed one
    // wraps around below.
    if ((next < 0 || next >= count[k]) && !(k == 0 ? grid.IsC0ClosedU() : grid.IsC0ClosedV())) steps[k] = 0;
  }
  std::vector<VekMultiSurfacePoint> neighbours;
  // Bit 0 crosses in u and bit 1 in v, so 3 is the cell across the corner. A corner has up to
  // three neighbours, a plain border one.
  for (const int mask : {1, 2, 3}) {
    VekMultiSurfacePoint next = *this;
    bool isOther = true;
    for (int k = 0; k < 2; ++k) {
      if (!(mask >> k & 1)) continue;
      isOther = isOther && steps[k] != 0;
      // Adding the count keeps the remainder from being negative: from cell 0 of 5, a step of -1
      // gives 4.
      next.cell[k] = (cell[k] + steps[k] + count[k]) % count[k];
    }
    if (!isOther) continue;
    grid.GetSurface(next.cell[0], next.cell[1], limits);
    double newLow[2], newHigh[2];
    limits.GetExtremities(newLow[0], newLow[1], newHigh[0], newHigh[1]);
    // A crossed parameter starts at the facing end of the new cell. The other keeps its distance
    // from the low end: 2.5 in a cell from 2 becomes 10.5 in one from 10.
    for (int k = 0; k < 2; ++k)
      next.uv[k] = !(mask >> k & 1) ? newLow[k] + uv[k] - low[k] : steps[k] > 0 ? newLow[k] : newHigh[k];
    neighbours.push_back(next);
  }
  return neighbours;
}
