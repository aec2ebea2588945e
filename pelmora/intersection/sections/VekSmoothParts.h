#pragma once

#include <vector>

class VekSurLimits;
class VekSurSurPair;

// The parts of a surface between lines at which it is torn, or shrinks to a point and goes on with its other side up:
// all curves on it end there. Empty where it is one whole. An offset may fold at a pole within some resolutions, as the
// top of the surface below is not quite smooth; the fold belongs to no part.
std::vector<VekSurLimits> VekFindSmoothParts(const VekSurSurPair& pair, int side);
