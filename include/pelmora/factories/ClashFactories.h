#pragma once

#include "PelmoraExport.h"

class VekClash2D;
class VekGeoFactory;
class VekSoftwareConfiguration;

// Creates an operator without bodies. The caller deletes it. Without a factory, the default resolution applies.
PELMORA_EXPORT VekClash2D* CreateVekClash2D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                            double tolerance);
