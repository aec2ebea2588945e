#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;

// Lengthens a blend along its spine by rolling on, from a value of u at or near one of its ends to fromU + length: a
// negative length goes on beyond the low end. Answers 1 when the surface has grown. Blends define it; until they are
// there it raises an error.
PELMORA_EXPORT int VekExtendBlendSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface, double fromU, double length);
