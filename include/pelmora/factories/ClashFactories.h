#pragma once

#include "PelmoraExport.h"

class VekClash2D;
class VekGeoFactory;
class VekSoftwareConfiguration;

// The caller owns the operator. The factory may be null; the default resolution then applies.
PELMORA_EXPORT VekClash2D* CreateVekClash2D(VekGeoFactory*, VekSoftwareConfiguration*, double tolerance);
