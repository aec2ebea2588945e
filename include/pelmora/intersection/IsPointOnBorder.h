#pragma once

#include "PelmoraExport.h"

class VekMathIntervalND;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// Returns whether a point lies on a border of the domain, within `tolerance` in parameters. `sides`: for each
// coordinate 1 on the high border, -1 on the low one, 0 inside. Only older levels use the surfaces: see
// VekBorderTolerance. `factor` has no effect.
PELMORA_EXPORT bool IsPointOnBorder(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                    const double* point, int* sides, double tolerance, double factor,
                                    VekSurface* const* surfaces);
// Computes the tolerance that older levels use for unknown `k` of (u1, v1, u2, v2): (|x| + extra) * factor, where |x|
// is at most the width of the domain. On cones and spheres it is reduced, if the pair of surfaces is given.
PELMORA_EXPORT double VekBorderTolerance(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                         const double* point, double factor, double extra, VekSurface* const* surfaces,
                                         int k);

// For a point on a border: sets those of the four values of a step to 0 that would leave the domain by a tiny length.
// Always returns 4.
PELMORA_EXPORT int ClampStepAtBorders(const VekMathIntervalND& domain, const double* point,
                                      const VekTolerance& tolerance, double* step);
PELMORA_EXPORT int ClampStepAtBorders(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                      const double* point, const VekTolerance& tolerance, double* step);
