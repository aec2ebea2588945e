#pragma once

#include "PelmoraExport.h"

class VekSoftwareConfiguration;
class VekSurParam;
class VekSurface;

// Returns 1 when two places on two surfaces are the same point within the resolution, else (or without a surface) 0.
PELMORA_EXPORT int VekIntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                                         const VekSurParam& onSecond, VekSoftwareConfiguration* configuration);
