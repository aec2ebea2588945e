#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCrvLengths;
class VekCrvLimits;
class VekCurve;
class VekCurveCurvilinearParameterization;
class VekCurveUserParameterization;
class VekGeoFactory;
class VekMassProperties1D;
class VekMathFunctionX;
class VekSoftwareConfiguration;

// These functions create the operators that measure curves. Faces and bodies are measured by VekMassProperties3D, which
// needs no factory.
//
// The caller deletes what these functions return. A null curve is reported (VekOzmnull), and the function returns null.

PELMORA_EXPORT VekCrvLengths* VekCreateVekCrvLengths(VekSoftwareConfiguration*, const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekCrvLengths* CreateVekCrvLengths(const VekCurve*, VekSkillValue);

PELMORA_EXPORT VekMathFunctionX* VekCreateNormDerivFunction(VekSoftwareConfiguration*, const VekCurve*);

PELMORA_EXPORT VekCurveCurvilinearParameterization* VekCreateCurveCurvilinearParameterization(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*, const VekCrvLimits&, double tolerance);

PELMORA_EXPORT VekCurveUserParameterization* VekCreateCurveUserParameterization(VekGeoFactory*,
                                                                                VekSoftwareConfiguration*,
                                                                                const VekCurve*, const VekCrvLimits&,
                                                                                VekMathFunctionX*, double tolerance);

PELMORA_EXPORT VekMassProperties1D* CreateMassProperties1DVORNE(const VekCurve*);
