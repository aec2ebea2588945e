#pragma once

#include <array>
#include <vector>

#include "VekReflectPlane.h"

// Where a patch seems to reach the wanted angle without a slope.
struct VekReflectTouch {
  VekSmoothCell patch;
  std::array<double, 2> place;
  double size;  // of the piece around it, in space
};

// Finds places on all curves along which the normal points along the light, or against it.
std::vector<VekReflectTouch> VekFindLevelCurves(const VekReflectPlane& plane,
                                                const std::vector<VekSmoothCell>& patches);

// Follows ridges of the angle, whichever way they run across the patches. Those along iso lines are left out:
// VekFindReflectRidges finds them. Each patch has its own tracks.
std::vector<VekReflectTrack> VekFollowReflectRidges(const VekReflectPlane& plane, bool isOpposite,
                                                    const std::vector<VekReflectTouch>& touches);
