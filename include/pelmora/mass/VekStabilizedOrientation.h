#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// A sense for a curve that does not depend on how it came about: 1 when it runs with a fixed direction of space, -1
// when against it, 0 when that can't be told. Returns 0, or 1 for a missing curve.
PELMORA_EXPORT int GetStabilizedOrientation(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                            const VekCrvLimits& limits, int& orientation,
                                            const VekTolerance& tolerance);
PELMORA_EXPORT int GetStabilizedOrientation(const VekCurve* curve, const VekCrvLimits& limits, int& orientation,
                                            const VekTolerance& tolerance);
