#pragma once

#include "PelmoraExport.h"

class VekSurface;
class VekSurLimits;

// Returns whether the borders of constant u (k = 0) or v (k = 1) of the limits are the same line or point within the
// resolution, and the surface between them is wider.
PELMORA_EXPORT bool VekIsClosed(const VekSurface& surface, const VekSurLimits& limits, int k);
