#pragma once

#include "PelmoraExport.h"
#include "VekIsoParameter.h"

class VekGeoFactory;
class VekMathPoint;
class VekSoftwareConfiguration;
class VekSurParam;
class VekSurface;

// Returns whether two points lie on a surface's line of constant u or v through `param`; false without such a line.
PELMORA_EXPORT bool ArePointsOnIsopar(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      VekSurface* surface, VekIsoParameter iso, const VekSurParam& param,
                                      const VekMathPoint& first, const VekMathPoint& second, const double& tolerance);
