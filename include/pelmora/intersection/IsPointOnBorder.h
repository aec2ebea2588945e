#pragma once

#include "PelmoraExport.h"

class VekMathIntervalND;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// Whether a point lies on a border of the domain within `tolerance`, a length of parameters. `sides` receives for each
// coordinate 1 on the high border, -1 on the low one, 0 inside. Only older levels use the surfaces, as
// VekBorderTolerance does; `factor` has no effect.
PELMORA_EXPORT bool IsPointOnBorder(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                    const double* point, int* sides, double tolerance, double factor,
                                    VekSurface* const* surfaces);
// The tolerance of older levels for unknown `k` of (u1, v1, u2, v2): (|x| + extra) * factor, with |x| at most the width
// of the domain; on cones and spheres, when the pair of surfaces is given, an angle's share of it.
PELMORA_EXPORT double VekBorderTolerance(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                         const double* point, double factor, double extra, VekSurface* const* surfaces,
                                         int k);

// Where the point lies on a border, sets those of the four values of a step to 0 that would leave the domain by a tiny
// length. Returns the number of values, 4.
PELMORA_EXPORT int ClampStepAtBorders(const VekMathIntervalND& domain, const double* point,
                                      const VekTolerance& tolerance, double* step);
PELMORA_EXPORT int ClampStepAtBorders(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                      const double* point, const VekTolerance& tolerance, double* step);
