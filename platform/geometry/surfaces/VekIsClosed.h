#pragma once

#include "PelmoraExport.h"

class VekSurface;
class VekSurLimits;

// Whether the borders of constant u (k = 0) or v (k = 1) of the limits are one line within the resolution, or one
// point, and the surface between them is wider.
PELMORA_EXPORT bool VekIsClosed(const VekSurface& surface, const VekSurLimits& limits, int k);
