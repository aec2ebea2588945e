#pragma once

class VekSurface;
class VekSurLimits;

// The largest knot of the geometry that an extruded surface is made of, and at least the model scale; that scale alone
// for most other surfaces. With a depth other than 0 the underlying surface is asked, supports are asked in the same
// way, and a cylinder counts by its radius and origin. The limits do not matter.
double VekGetMaxParamMagnitude(const VekSurface* surface, const VekSurLimits& limits, int depth);
