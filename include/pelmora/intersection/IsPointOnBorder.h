#pragma once

#include "PelmoraExport.h"

class VekMathIntervalND;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// Which coordinates of a point lie on a border of the domain within a length of parameters: 1 on the high one, -1 on
// the low one, 0 inside, one value for each coordinate. True when there is any. Only older levels look at the surfaces,
// as VekBorderTolerance does; none needs the scale factor.
PELMORA_EXPORT bool IsPointOnBorder(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                    const double* point, int* sides, double tolerance, double factor,
                                    VekSurface* const* surfaces);
// How near to a border unknown k of (u1, v1, u2, v2) lies on it in that older sense: (|x| + extra) * factor, with |x|
// at most the width of the domain; on cones and spheres, when the pair of surfaces is given, an angle's share of it.
PELMORA_EXPORT double VekBorderTolerance(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                         const double* point, double factor, double extra, VekSurface* const* surfaces,
                                         int k);

// Takes from a step of four unknowns what would lead out of the domain by next to nothing, at a border on which the
// point lies.
PELMORA_EXPORT void ClampStepAtBorders(const VekMathIntervalND& domain, const double* point,
                                       const VekTolerance& tolerance, double* step);
PELMORA_EXPORT void ClampStepAtBorders(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                       const double* point, const VekTolerance& tolerance, double* step);
