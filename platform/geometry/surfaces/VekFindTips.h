#pragma once

#include <vector>

#include "PelmoraExport.h"

class VekSurface;

// The lines of constant u (k = 0) or v (k = 1) inside patches at which a surface shrinks to a point and goes on with
// its other side up: the apex of a double cone, or where a profile crosses the axis that it is turned about. The normal
// leaps there to the opposite one. Increasing; poles on borders of patches are not among them.
PELMORA_EXPORT std::vector<double> VekFindTips(const VekSurface& surface, int k);

// The same where a basic surface turns back, because its profile has a cusp inside an arc.
PELMORA_EXPORT std::vector<double> VekFindCusps(const VekSurface& surface, int k);

// The lines at which the surface itself leaps, because it is the offset of one with such a tip or cusp. On either side
// it is smooth, but no derivative has bounds across the line: whoever halves a surface has to cut it there.
PELMORA_EXPORT std::vector<double> VekFindLeaps(const VekSurface& surface, int k);
// By how much limits may miss a leap and still mean it: the resolution, as a difference of u or v.
PELMORA_EXPORT double VekGetWidthOfLeap(const VekSurface& surface, int k);
