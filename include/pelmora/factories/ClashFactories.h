#pragma once

#include "PelmoraExport.h"

class VekClash2D;
class VekGeoFactory;
class VekSoftwareConfiguration;

// The caller owns the operator. The factory may be null: the tolerance is then the default one.
PELMORA_EXPORT VekClash2D* CreateVekClash2D(VekGeoFactory*, VekSoftwareConfiguration*, double tolerance);
