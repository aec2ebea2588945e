#pragma once

#include <functional>

#include "VekSurSurNearest.h"

class VekSurLimits;
class VekSurface;

// Finds the places at which a surface that turns all round an axis and another one are farthest apart. From any place,
// the farthest one of a circle lies across its axis: so only the profile is searched, not the circles, which would be
// cut into countless pieces where a surface is large. `turning`: which of the two turns. False when it doesn't turn all
// round.
bool VekFindFarthestFromTurn(const VekSurface* const surfaces[2], const VekSurLimits limits[2], int turning,
                             const std::function<void(VekSurSurPlaces&)>& descend, VekSurSurPlaces& farthest);
