#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;

// Creates the curve of constant u (kind 1) or constant v (any other kind) through a parameter, across the current
// limits of the surface. VekSurLimits::GetEquivalentParam turns its parameters into those of the surface. Returns null
// when the curve would be a point or cannot be created. It belongs to the factory; a caller who needs it only for a
// moment removes it.
PELMORA_EXPORT VekCurve* VekExtractIsoParametricCurve(int kind, const VekSurParam& param, VekSurface* surface,
                                                      VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
