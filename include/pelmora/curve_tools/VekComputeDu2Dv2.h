#pragma once

#include "PelmoraExport.h"

class VekMathFunctionXY;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;
class VekTolerance;

// The fourth derivative of a surface, twice in u and twice in v. It is exact for every kind of surface, so the shifts a
// and b of the difference below change nothing here.
PELMORA_EXPORT void VekComputeDu2Dv2(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                     const VekSurParam* param, VekMathVector& result, int a, int b);
PELMORA_EXPORT void VekComputeDu2Dv2(const VekSurface* surface, const VekSurParam* param, VekMathVector& result, int a,
                                     int b);

// The same derivative of any function, measured by a difference. Its centre lies a steps along x and b along y from the
// point: a way to stay off a border. A step is 1e-4 at scale 1.
PELMORA_EXPORT void VekComputeGenDu2Dv2(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* function,
                                        const double* x, const double* y, double& result, int a, int b,
                                        const VekTolerance& tolerance);
