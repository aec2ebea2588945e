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
// A folded sheet of degree 1 and what is flush with some of its flat parts: steps and a plate, two ducts, a duct and a
// pipe, land and the plane of a terrace. On whole numbers, or as they stand in an assembly.
FacePair MakeFoldedSheets(const Round& round, bool isTurned);
