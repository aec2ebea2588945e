#pragma once

class VekMathIntervalND;
class VekPoint;
class VekSurface;

// The parameters of a point on a surface, and the range in which the surface may be followed: to the unknowns `at` and
// the next one of a system.
bool VekStartOnSurface(const VekPoint& point, const VekSurface& surface, int at, double* x, VekMathIntervalND& box);
