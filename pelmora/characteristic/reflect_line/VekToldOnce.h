#pragma once

#include <vector>

#include "VekReflectPlane.h"

// Lines come upon ridges of the angle and upon creases, and run on along these, where other tracks run already. Cuts
// such stretches out of all tracks but one. `ridges`: so many of the last tracks are ridges, which stay whole, and so
// do the outlines of regions.
void VekTellStretchesOnce(const VekReflectPlane& plane, std::vector<VekReflectTrack>& tracks, size_t ridges,
                          const std::vector<VekReflectTrack>& outlines);
