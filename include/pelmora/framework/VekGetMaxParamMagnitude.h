#pragma once

class VekSurface;
class VekSurLimits;

// Returns the largest knot of the geometry that an extruded surface is made of, at least the model scale; for most
// other surfaces, that scale. `depth`: other than 0 includes underlying geometry and supports, and the radius and
// origin of a cylinder. `limits`: without effect.
double VekGetMaxParamMagnitude(const VekSurface* surface, const VekSurLimits& limits, int depth);
