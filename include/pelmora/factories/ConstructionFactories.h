#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCircleTriRelations;
class VekCornerPCrvPCrv;
class VekCornerPtPCrv;
class VekGeoFactory;
class VekMathInterval;
class VekPConicsComputation;
class VekPCurve;
class VekPointOnSurface;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekTangentLinePCrvPCrv;
class VekTangentLinePtPCrv;
class VekTriTangentPCrv;

// These functions create the operators that construct curves in the parameter plane of a surface.
//
// The caller owns what it gets. A missing factory or surface is a null fault and gives null.

// The operator is unrun: add its relations first.
PELMORA_EXPORT VekCircleTriRelations* VekCreateCircleTriRelations(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekSurLimits&,
                                                                  const VekMathInterval& radiusRange);

// Find corners on the sides of the curves where `indication` lies, or on the given sides: 1 left, -1 right. Missing
// inputs, inputs on different surfaces and a radius that is not positive raise VekGeoOpeInputError.
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCornerPCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                          const VekPCurve*, const VekPointOnSurface* indication,
                                                          double radius, VekSkillValue);
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCornerPCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                          int side1, const VekPCurve*, int side2, double radius,
                                                          VekSkillValue);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCornerPtPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                      const VekPointOnSurface*, const VekPCurve*,
                                                      const VekPointOnSurface* indication, double radius,
                                                      VekSkillValue);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCornerPtPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                      const VekPointOnSurface*, const VekPCurve*, int side,
                                                      double radius, VekSkillValue);
// The same for any radius: there are no corners when it is not positive.
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCorner(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                  const VekPCurve*, const VekPointOnSurface* indication, double radius,
                                                  VekSkillValue);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCorner(VekGeoFactory*, VekSoftwareConfiguration*, const VekPointOnSurface*,
                                                const VekPCurve*, const VekPointOnSurface* indication, double radius,
                                                VekSkillValue);
PELMORA_EXPORT VekCornerPCrvPCrv* CreateCorner(VekGeoFactory*, const VekPCurve*, const VekPCurve*,
                                               const VekPointOnSurface* indication, double radius, VekSkillValue);

// Find lines that touch curves. Missing inputs, and with `checkSupports` those on different surfaces, raise
// VekGeoOpeInputError.
PELMORA_EXPORT VekTangentLinePCrvPCrv* VekCreateTangentLinePCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekPCurve*, const VekPCurve*, VekSkillValue,
                                                                    short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* VekCreateTangentLinePtPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekPointOnSurface*, const VekPCurve*,
                                                                VekSkillValue, short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* CreateTangentLinePtPCrv(VekGeoFactory*, const VekPointOnSurface*, const VekPCurve*,
                                                             VekSkillValue, short checkSupports);

// Constructs a conic by five conditions, which are set before the run. Inputs are not checked.
PELMORA_EXPORT VekPConicsComputation* CreatePConicsComputation(VekGeoFactory*, const VekSurface*);

// Finds circles that touch three curves, on the given sides: 1 left, -1 right. Missing curves, and those on different
// surfaces, raise VekGeoOpeInputError.
PELMORA_EXPORT VekTriTangentPCrv* VekCreateTriTangentPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                          int side1, const VekPCurve*, int side2, const VekPCurve*,
                                                          int side3, VekSkillValue);
