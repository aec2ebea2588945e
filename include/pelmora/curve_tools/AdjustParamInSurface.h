#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Brings a parameter back into limits (null: those of the surface) when its point moves by less than a tolerance (0:
// the resolution). Returns 1 when `adjusted` lies inside, 0 when it is `param`, too far outside.
PELMORA_EXPORT int AdjustParamInSurface(VekGeoFactory* factory, const VekSurface* surface, VekSurParam& param,
                                        VekSurParam& adjusted, VekSurLimits* limits, double tolerance,
                                        VekSoftwareConfiguration* configuration);
