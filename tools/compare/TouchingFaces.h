#pragma once

#include <array>

class Round;
class VekSurface;

// Pairs of faces that touch along lines or areas, as those of parts and of land do.

using FacePair = std::array<VekSurface*, 2>;

// A face and a free-form one that continues it smoothly. Each was made for itself, so that they cross each other's
// border by less than can be seen.
FacePair MakeSmoothNeighbours(const Round& round);
// Free-form land with level plots, and the plane at their height.
FacePair MakeLandWithPlots(const Round& round);
