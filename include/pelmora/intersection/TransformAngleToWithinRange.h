#pragma once

#include "PelmoraExport.h"

class VekCone;
class VekSoftwareConfiguration;
class VekSphere;
class VekSurLimits;
class VekTolerance;

// Adds whole turns to an angle to bring it into a range. When that is impossible, it ends less than a turn beyond the
// other bound. An angle that comes within the tolerance of a bound becomes that bound. Returns whether it has changed.
PELMORA_EXPORT bool TransformAngleToWithinRange(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                                double low, double high, double& angle);
// The same for the range of longitudes of a surface, within given limits or its own.
PELMORA_EXPORT bool TransformAngleToWithinConeRange(VekSoftwareConfiguration* configuration,
                                                    const VekTolerance& tolerance, VekCone* cone,
                                                    const VekSurLimits& limits, double& angle);
PELMORA_EXPORT bool TransformAngleToWithinConeRange(VekSoftwareConfiguration* configuration,
                                                    const VekTolerance& tolerance, VekCone* cone, double& angle);
PELMORA_EXPORT bool TransformAngleToWithinSphereRange(VekSoftwareConfiguration* configuration,
                                                      const VekTolerance& tolerance, VekSphere* sphere,
                                                      const VekSurLimits& limits, double& angle);
PELMORA_EXPORT bool TransformAngleToWithinSphereRange(VekSoftwareConfiguration* configuration,
                                                      const VekTolerance& tolerance, VekSphere* sphere, double& angle);
