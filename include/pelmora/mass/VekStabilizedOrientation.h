#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// Finds an orientation of a curve that does not depend on how the curve was made. `orientation`: 1 when it runs along a
// fixed direction of space, -1 against it, 0 uncertain. Returns 1 without a curve.
PELMORA_EXPORT int GetStabilizedOrientation(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                            const VekCrvLimits& limits, int& orientation,
                                            const VekTolerance& tolerance);
PELMORA_EXPORT int GetStabilizedOrientation(const VekCurve* curve, const VekCrvLimits& limits, int& orientation,
                                            const VekTolerance& tolerance);
