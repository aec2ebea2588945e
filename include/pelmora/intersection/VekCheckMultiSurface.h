#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMultiSurface;
class VekSoftwareConfiguration;

// Returns whether a grid of surfaces is sound: each cell is as wide as its column and its row, and its surface passes
// the advanced check there (VekCheckSurface). The first surface that fails is named on the standard trace output.
PELMORA_EXPORT bool VekCheckMultiSurface(VekMultiSurface* multiSurface, VekGeoFactory* factory,
                                         VekSoftwareConfiguration* configuration);
