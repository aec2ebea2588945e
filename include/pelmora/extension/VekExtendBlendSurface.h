#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;

// Lengthens a blend along its track by rolling on, from a parameter at or near one of its ends to from + length: a
// negative length goes on beyond the low end. The parameter is v on a cylinder, which runs along its axis, else u.
// Answers 1 when the surface has grown. Where the blend cannot go on, it stays as it was.
PELMORA_EXPORT int VekExtendBlendSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface, double from, double length);
