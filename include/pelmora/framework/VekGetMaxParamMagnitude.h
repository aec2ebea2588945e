#pragma once

class VekSurface;
class VekSurLimits;

// Returns the largest knot of the geometry from which an extruded surface is made, at least the model scale. For most
// other surfaces, returns that scale. `depth`: other than 0 includes underlying geometry and supports, and the radius
// and origin of a cylinder. `limits`: without effect.
double VekGetMaxParamMagnitude(const VekSurface* surface, const VekSurLimits& limits, int depth);
