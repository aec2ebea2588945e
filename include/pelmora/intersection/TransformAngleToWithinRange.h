#pragma once

#include "PelmoraExport.h"

class VekCone;
class VekSoftwareConfiguration;
class VekSphere;
class VekSurLimits;
class VekTolerance;

// Adds whole turns to an angle to bring it into the range, or as little above it as possible when a range of less than
// a turn misses it. An angle within the tolerance of a bound becomes that bound. Returns whether it changed.
PELMORA_EXPORT bool TransformAngleToWithinRange(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                                double low, double high, double& angle);
// The range of longitudes of limits, or of the surface's own.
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
