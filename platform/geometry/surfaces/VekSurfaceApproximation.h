#pragma once

#include "VekNurbsBiparData.h"

class VekSurface;
class VekSurLimits;

// A surface over finite limits as quintic NURBS data with its own parameters, twice continuously differentiable. Planes
// are exact, of degree 1. The grid of knots is refined until samples between them deviate by less than the tolerance;
// when that fails, VekGeoObIntError is raised.
VekNurbsBiparData VekApproximateSurface(const VekSurface& surface, const VekSurLimits& limits, double tolerance);
