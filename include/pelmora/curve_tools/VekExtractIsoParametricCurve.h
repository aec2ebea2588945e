#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;

// A new curve of constant u (kind 1) or constant v (any other kind) through the parameter, across the current limits of
// the surface; VekSurLimits::GetEquivalentParam leads from its parameters to those of the surface. Null when it would
// shrink to a point or the surface can not make it. It belongs to the factory; the caller removes it when it is not
// part of a result.
PELMORA_EXPORT VekCurve* VekExtractIsoParametricCurve(int kind, const VekSurParam& param, VekSurface* surface,
                                                      VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
