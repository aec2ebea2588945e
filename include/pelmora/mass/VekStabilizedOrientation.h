#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// Finds an orientation of a curve that does not depend on how the curve was made: 1 when it runs with a fixed direction
// of space, -1 when against it, 0 when neither is certain. Returns 0, or 1 for a missing curve.
PELMORA_EXPORT int GetStabilizedOrientation(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                            const VekCrvLimits& limits, int& orientation,
                                            const VekTolerance& tolerance);
PELMORA_EXPORT int GetStabilizedOrientation(const VekCurve* curve, const VekCrvLimits& limits, int& orientation,
                                            const VekTolerance& tolerance);
