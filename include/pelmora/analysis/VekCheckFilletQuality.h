#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;

// Measures how well a fillet meets its supports along the two borders that run along it: the largest and the mean
// distance, and the same for the angle between the normals, in radians. Adds the elapsed time and the processor time,
// in seconds, to `time`. Always returns 0. After an error, values that were not measured are 0, and no time is added.
PELMORA_EXPORT int VekCheckFilletQuality(VekGeoFactory* factory, VekSurface* support1, VekSurface* support2,
                                         VekSurface* fillet, double distance[2], double angle[2], double time[2],
                                         VekSoftwareConfiguration* configuration);
