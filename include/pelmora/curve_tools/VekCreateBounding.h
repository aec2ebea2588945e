#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekSurface;
class VekSurLimits;

// These functions create geometry that shows the limits of a curve or surface in a picture. It stays.

// Creates a slim cone with its apex on the curve. `sense`: with 1 it opens against the direction of the curve, with -1
// along it. Null where the derivative of the curve vanishes.
PELMORA_EXPORT void CreateBoundingCone(VekGeoFactory* factory, VekCurve* curve, const VekCrvParam& param, double length,
                                       int sense, VekGeometry*& cone);
// Creates a cone at each end, which opens away from the limited curve.
PELMORA_EXPORT void CreateBoundingOnCurve(VekGeoFactory* factory, VekCurve* curve, const VekCrvLimits& limits,
                                          VekGeometry*& start, VekGeometry*& end);
// Creates the four sides as lines in the parameter plane, which run towards higher parameters.
PELMORA_EXPORT void CreateBoundingOnSurf(VekGeoFactory* factory, VekSurface* surface, const VekSurLimits& limits,
                                         VekGeometry*& lowU, VekGeometry*& highU, VekGeometry*& lowV,
                                         VekGeometry*& highV);
