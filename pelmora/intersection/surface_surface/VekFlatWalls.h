#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekSurLimits.h"

class VekSoftwareConfiguration;
class VekSurface;
struct VekNurbsShape;

// One of the flat walls from which a sheet was folded.
struct VekFlatWall {
  std::shared_ptr<const VekNurbsShape> shape;  // with the parameters of the sheet
  VekSurLimits limits;
};

// All walls that are near: `isNear` is told the middle of each, and how far it reaches from there. Nothing for other
// surfaces, nor where a wall is no plane.
std::vector<VekFlatWall> VekFindFlatWalls(const VekSurface& sheet, const VekSurLimits& limits, double resolution,
                                          const std::function<bool(const VekMathPoint& middle, double reach)>& isNear);

// The older rule kept lines whole that only touch a border or a fold, and those that a contact meets.
bool VekCutsAtFolds(VekSoftwareConfiguration* configuration);
