#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Finds the part of a surface around a parameter on which it does not fold. Surfaces of revolution can fold where the
// profile meets the axis, extruded circles where the direction is tangent to the circle. `reduced`: null, or four
// values, of which the first two become 1 when the part was cut at low and at high u.
PELMORA_EXPORT void ProtectedGetSurfaceValidMaxBox(VekGeoFactory* factory, const VekSurface* surface,
                                                   const VekSurParam& around, VekSurLimits& box, int* reduced,
                                                   unsigned char middle, VekSoftwareConfiguration* configuration,
                                                   const double* tolerance);
