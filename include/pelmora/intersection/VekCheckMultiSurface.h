#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMultiSurface;
class VekSoftwareConfiguration;

// Whether a grid of surfaces is sound: each cell is as wide as its column and its row, and its surface passes the
// advanced check on the cell. The standard trace output names the first surface that does not.
PELMORA_EXPORT bool VekCheckMultiSurface(VekMultiSurface* multiSurface, VekGeoFactory* factory,
                                         VekSoftwareConfiguration* configuration);
