#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// The part of the limits of a surface, round a parameter, on which it does not fold: surfaces of revolution may where
// the profile meets the axis, and extruded circles where the direction touches them. `reduced` (null or four): 1 in the
// first two when it was cut at low and at high u.
PELMORA_EXPORT void ProtectedGetSurfaceValidMaxBox(VekGeoFactory* factory, const VekSurface* surface,
                                                   const VekSurParam& around, VekSurLimits& box, int* reduced,
                                                   unsigned char middle, VekSoftwareConfiguration* configuration,
                                                   const double* tolerance);
