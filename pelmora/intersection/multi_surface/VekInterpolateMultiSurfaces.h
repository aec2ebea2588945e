#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekOzmOperator.h"

class VekCurve;
class VekMultiSurface;

// The curve between two grids of surfaces through given points of both, for where no walk finds it, as where the grids
// touch: a curve interpolated through the points is laid down on each grid, and each piece in one pair of cells is
// replaced by the intersection of these, as far as they have one. Empty, and nothing in the factory, when there is no
// such curve.
std::vector<VekCurve*> VekInterpolateMultiSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekMultiSurface* const grids[2],
                                                   const std::vector<VekMathPoint>& points);
