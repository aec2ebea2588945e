#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCrvLength;
class VekCrvLengths;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekCurveCurvilinearParameterization;
class VekCurveUserParameterization;
class VekGeoFactory;
class VekMassProperties1D;
class VekMathFunctionX;
class VekPointOnCurve;
class VekSoftwareConfiguration;

// These functions create the operators that measure curves. Faces and bodies are measured by VekMassProperties3D, which
// needs no factory.
//
// The caller deletes what these functions return. Operators without a `skill` have not run: call Run() before you read
// their results. A null curve is reported (VekOzmnull), and the function returns null.

PELMORA_EXPORT VekCrvLengths* VekCreateVekCrvLengths(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                     VekSkillValue skill);
PELMORA_EXPORT VekCrvLengths* CreateVekCrvLengths(const VekCurve* curve, VekSkillValue skill);
PELMORA_EXPORT VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                const VekCrvParam& start, const VekCrvParam& end, double tolerance);
PELMORA_EXPORT VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration* configuration, const VekPointOnCurve* first,
                                                const VekPointOnCurve* second, double tolerance);

PELMORA_EXPORT VekMathFunctionX* VekCreateNormDerivFunction(VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve);

PELMORA_EXPORT VekCurveCurvilinearParameterization* VekCreateCurveCurvilinearParameterization(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvLimits& limits,
    double tolerance);

PELMORA_EXPORT VekCurveUserParameterization* VekCreateCurveUserParameterization(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvLimits& limits,
    VekMathFunctionX* function, double tolerance);

PELMORA_EXPORT VekMassProperties1D* CreateMassProperties1DVORNE(const VekCurve* curve);
