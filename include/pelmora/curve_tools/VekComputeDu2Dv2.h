#pragma once

#include "PelmoraExport.h"

class VekMathFunctionXY;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;
class VekTolerance;

// Computes the fourth derivative of a surface, twice in u and twice in v. The result is exact for every kind of
// surface; `a` and `b` are ignored.
PELMORA_EXPORT void VekComputeDu2Dv2(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                     const VekSurParam* param, VekMathVector& result, int a, int b);
PELMORA_EXPORT void VekComputeDu2Dv2(const VekSurface* surface, const VekSurParam* param, VekMathVector& result, int a,
                                     int b);

// Computes the same derivative of any function by a finite difference. The centre of the difference is moved by `a`
// steps along x and `b` steps along y, which keeps it inside the domain near a border. A step is 1e-4 at scale 1.
PELMORA_EXPORT void VekComputeGenDu2Dv2(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* function,
                                        const double* x, const double* y, double& result, int a, int b,
                                        const VekTolerance& tolerance);
