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

// Makers of the operators that construct curves in the parameter plane of a surface.
//
// The caller owns what it gets. A missing factory or surface is a null fault and gives null.

// Unrun: its relations are still to be added.
PELMORA_EXPORT VekCircleTriRelations* VekCreateCircleTriRelations(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekSurLimits&,
                                                                  const VekMathInterval& radiusRange);

// Corners, on the sides of the curves where the indicated place lies, or on those given: 1 left, -1 right. Missing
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

// Lines that touch curves. Missing inputs, and with `checkSupports` those on different surfaces, raise
// VekGeoOpeInputError.
PELMORA_EXPORT VekTangentLinePCrvPCrv* VekCreateTangentLinePCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekPCurve*, const VekPCurve*, VekSkillValue,
                                                                    short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* VekCreateTangentLinePtPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekPointOnSurface*, const VekPCurve*,
                                                                VekSkillValue, short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* CreateTangentLinePtPCrv(VekGeoFactory*, const VekPointOnSurface*, const VekPCurve*,
                                                             VekSkillValue, short checkSupports);

// A conic by five conditions, which are given before the run. Nothing is checked.
PELMORA_EXPORT VekPConicsComputation* CreatePConicsComputation(VekGeoFactory*, const VekSurface*);

// Circles that touch three curves, on the sides given: 1 left, -1 right. Missing curves, and those on different
// surfaces, raise VekGeoOpeInputError.
PELMORA_EXPORT VekTriTangentPCrv* VekCreateTriTangentPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                          int side1, const VekPCurve*, int side2, const VekPCurve*,
                                                          int side3, VekSkillValue);
