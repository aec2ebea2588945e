#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCloneAndMovePCurve;
class VekCrvLimits;
class VekGeoFactory;
class VekMathSetOfPointsND;
class VekPCurve;
class VekQuinticInterpolation;
class VekSoftwareConfiguration;
class VekSurface;

// Public factories of the platform for operators that are implemented in the library above it. They call the builder
// that this library registered; without one they report a null fault and return null.
PELMORA_EXPORT VekCloneAndMovePCurve* VekCreateCloneAndMovePCurve(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  VekPCurve* curve, const VekCrvLimits& limits,
                                                                  VekSurface* target, double tolerance);
PELMORA_EXPORT VekQuinticInterpolation* VekCreateCrvQuinticInterpolation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathSetOfPointsND* points,
    const double* params, VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2, const int* flags, VekSkillValue runNow);
