#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMultiSurface;
class VekSoftwareConfiguration;

// Whether a grid of surfaces is sound: each cell is as wide as its column and its row, and its surface passes the
// advanced check on the cell. The first surface that does not is named on the standard trace output.
PELMORA_EXPORT bool VekCheckMultiSurface(VekMultiSurface* multiSurface, VekGeoFactory* factory,
                                         VekSoftwareConfiguration* configuration);
