#pragma once

#include "PelmoraExport.h"

class VekSoftwareConfiguration;
class VekSurParam;
class VekSurface;

// Whether two surfaces meet at these places, up to the resolution; 0 when one is missing.
PELMORA_EXPORT int VekIntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                                         const VekSurParam& onSecond, VekSoftwareConfiguration* configuration);
