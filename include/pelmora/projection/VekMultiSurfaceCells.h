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
// are global parameters in the same order. A missing object is a null fault and returns 0.

// Where the projection of a curve crosses a side of a cell. `estimate` is a global (u, v) with the parameter of the
// curve, which is searched between `low` and `high`. The results are in the parameters of the cell and of its neighbour
// across that side. `onCellOnly`: the neighbour is not searched and gets the same. `residual`: the largest squared
// residual of the equations; unless it is below the square of `distance`, 0 is returned.
PELMORA_EXPORT int VekComputeBorderCrossing(const VekCurve* curve, const VekMultiSurface* grid,
                                            VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                            double distance, const double estimate[3], const int cell[2], int side,
                                            int onCellOnly, double low, double high, double onCell[3],
                                            double onNeighbour[3], double& residual);

PELMORA_EXPORT int VekIsInternalCellSide(int side, const int cell[2], int nU, int nV);  // a cell lies behind it
PELMORA_EXPORT void VekGetMultiSurfaceBound(const VekMultiSurface* grid, int side, const int cell[2], double& bound);

// The side with the nearest bound; of equally near ones the first.
PELMORA_EXPORT void VekNearestCellSide(const double uv[2], const double bounds[4], int& side);
PELMORA_EXPORT void VekNearestCellSideValue(const double uv[2], const double bounds[4], int& side, double& bound);
// The same for the start of a segment. Of sides that are equally near within `slack`, it is the one that the segment
// leads away from or to.
PELMORA_EXPORT void VekNearestCellSideOnSegment(double slack, const double from[2], const double to[2],
                                                const double bounds[4], int& side, double& bound);

// `flags`: which of low u, high u, low v and high v are within the tolerance. Of two opposite ones, only the low one.
PELMORA_EXPORT bool VekGetPointBorderFlags(const double uv[2], const double u[2], const double v[2], double tolerance,
                                           int flags[4]);
PELMORA_EXPORT void VekIsOnClosureSeam(const double uv[2], const VekMultiSurface* grid, double tolerance, int& inU,
                                       int& inV);
// Whether a closed grid consists of two cells of the same width.
PELMORA_EXPORT void VekHasEqualHalves(const VekMultiSurface* grid, int& inU, int& inV);

// False when the curve leaves the limits there, across a near side. `step`: a hundred times the square of the distance
// that counts as near.
PELMORA_EXPORT int VekIsTangentEnteringDomain(const VekSurface* surface, const VekSurLimits& limits,
                                              const VekSurParam& at, const VekCrvParam& onCurve, const VekCurve* curve,
                                              double step);
// The part of the limits whose patches may come within `distance` of a point; empty when there is none.
PELMORA_EXPORT void VekGetPatchLimitsAroundPoint(const VekSurface* surface, double distance, const VekMathPoint& point,
                                                 const VekSurLimits& limits, VekSurLimits& near);
// The point of a segment of (u, v, w) where u, or for sides 1 and 3 v, has a value; the middle when it is constant.
PELMORA_EXPORT void VekInterpolateOnSegment(const double from[3], const double to[3], int side, double value,
                                            double out[3], const VekTolerance& tolerance);
// Whether a place of a set begins on a cell of its own: the first one, and those that know their local parameter.
PELMORA_EXPORT int VekGetLayDownPointFlag(int index, const VekSetOfLayDownPoint& points);
