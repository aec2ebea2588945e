#pragma once

#include "PelmoraExport.h"

class VekCrvParam;
class VekCurve;
class VekMathPoint;
class VekMultiSurface;
class VekSetOfLayDownPoint;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekTolerance;

// Helpers for curves that run over the cells of a grid of surfaces.
//
// Cells count from 0, the sides of a cell are 0 to 3: low u, low v, high u, high v. The bounds of a cell or of the grid
// are global parameters in the same order. A null argument is reported (VekOzmnull), and the function returns 0.

// Finds where the projection of a curve crosses a side of a cell. `estimate` holds global (u, v) and the parameter of
// the curve, which must lie between `low` and `high`. `onCell` and `onNeighbour` use the parameters of the cell and of
// its neighbour across that side. With `onCellOnly`, the neighbour is not searched, and both are the same. `residual`:
// the largest squared residual of the equations; returns 0 unless it is below the square of `distance`.
PELMORA_EXPORT int VekComputeBorderCrossing(const VekCurve* curve, const VekMultiSurface* grid,
                                            VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                            double distance, const double estimate[3], const int cell[2], int side,
                                            int onCellOnly, double low, double high, double onCell[3],
                                            double onNeighbour[3], double& residual);

PELMORA_EXPORT int VekIsInternalCellSide(int side, const int cell[2], int nU, int nV);  // whether a cell is behind it
PELMORA_EXPORT void VekGetMultiSurfaceBound(const VekMultiSurface* grid, int side, const int cell[2], double& bound);

// Find the side with the nearest bound; the first one when several are equally near.
PELMORA_EXPORT void VekNearestCellSide(const double uv[2], const double bounds[4], int& side);
PELMORA_EXPORT void VekNearestCellSideValue(const double uv[2], const double bounds[4], int& side, double& bound);
// The same for the start of a segment. When several sides are equally near within `slack`, finds the one that the
// segment leads away from or towards.
PELMORA_EXPORT void VekNearestCellSideOnSegment(double slack, const double from[2], const double to[2],
                                                const double bounds[4], int& side, double& bound);

// `flags`: which of low u, high u, low v and high v lie within the tolerance of the point; of opposite ones, the low.
PELMORA_EXPORT bool VekGetPointBorderFlags(const double uv[2], const double u[2], const double v[2], double tolerance,
                                           int flags[4]);
PELMORA_EXPORT void VekIsOnClosureSeam(const double uv[2], const VekMultiSurface* grid, double tolerance, int& inU,
                                       int& inV);
// Finds out whether a closed grid consists of two cells of the same width.
PELMORA_EXPORT void VekHasEqualHalves(const VekMultiSurface* grid, int& inU, int& inV);

// Returns false when the curve leaves the limits at this place across a near side. `step`: a hundred times the square
// of the distance up to which a side is near.
PELMORA_EXPORT int VekIsTangentEnteringDomain(const VekSurface* surface, const VekSurLimits& limits,
                                              const VekSurParam& at, const VekCrvParam& onCurve, const VekCurve* curve,
                                              double step);
// Gives the part of the limits whose patches may lie within `distance` of a point; empty when there is none.
PELMORA_EXPORT void VekGetPatchLimitsAroundPoint(const VekSurface* surface, double distance, const VekMathPoint& point,
                                                 const VekSurLimits& limits, VekSurLimits& near);
// Finds where on a segment of (u, v, w) u, or v for sides 1 and 3, has a value; the middle when it is constant.
PELMORA_EXPORT void VekInterpolateOnSegment(const double from[3], const double to[3], int side, double value,
                                            double out[3], const VekTolerance& tolerance);
// Returns whether the way enters a new cell here: at the first place, and at those with a local parameter.
PELMORA_EXPORT int VekGetLayDownPointFlag(int index, const VekSetOfLayDownPoint& points);
