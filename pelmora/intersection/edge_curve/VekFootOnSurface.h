#pragma once

class VekMathPoint;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// Moves uv to where the surface is nearest to a point, as far as it comes nearer from there inside the bounds. Returns
// the distance; infinite when there is no such place.
double VekFootOnSurface(VekSoftwareConfiguration* configuration, const VekSurface& surface, const VekMathPoint& point,
                        const VekTolerance& tolerance, const double low[2], const double high[2], double uv[2]);
