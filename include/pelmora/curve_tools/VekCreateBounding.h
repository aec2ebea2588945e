#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekSurface;
class VekSurLimits;

// Geometry that marks the limits of a curve or surface for whoever looks at a model. It stays in the factory.

// A slim cone with its apex on the curve. Sense 1: it opens against the curve's direction, -1: along it. Null where the
// curve stands still.
PELMORA_EXPORT void CreateBoundingCone(VekGeoFactory* factory, VekCurve* curve, const VekCrvParam& param, double length,
                                       int sense, VekGeometry*& cone);
// A cone at each end, opening away from the limited curve.
PELMORA_EXPORT void CreateBoundingOnCurve(VekGeoFactory* factory, VekCurve* curve, const VekCrvLimits& limits,
                                          VekGeometry*& start, VekGeometry*& end);
// The four sides, as lines of the parameter plane towards higher parameters.
PELMORA_EXPORT void CreateBoundingOnSurf(VekGeoFactory* factory, VekSurface* surface, const VekSurLimits& limits,
                                         VekGeometry*& lowU, VekGeometry*& highU, VekGeometry*& lowV,
                                         VekGeometry*& highV);
