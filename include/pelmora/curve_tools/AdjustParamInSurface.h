#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Moves a parameter into limits if its point moves by less than a tolerance. Null limits stand for those of the
// surface, tolerance 0 for the resolution. Returns 0, with `adjusted` equal to `param`, when it is too far outside.
PELMORA_EXPORT int AdjustParamInSurface(VekGeoFactory* factory, const VekSurface* surface, VekSurParam& param,
                                        VekSurParam& adjusted, VekSurLimits* limits, double tolerance,
                                        VekSoftwareConfiguration* configuration);
