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
// The caller deletes the operator. A null factory or surface is reported (VekOzmnull), and the function returns null.

// The operator is unrun: add its relations, then run it.
PELMORA_EXPORT VekCircleTriRelations* VekCreateCircleTriRelations(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekSurLimits&,
                                                                  const VekMathInterval& radiusRange);

// These operators round a corner by arcs of a given radius. The arcs lie on the side where `indication` lies, or the
// given one: 1 left, -1 right. Null or mismatched inputs raise VekGeoOpeInputError.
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
// The same, but a radius that is not positive raises no error: the operator then finds no corners.
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCorner(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                  const VekPCurve*, const VekPointOnSurface* indication, double radius,
                                                  VekSkillValue);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCorner(VekGeoFactory*, VekSoftwareConfiguration*, const VekPointOnSurface*,
                                                const VekPCurve*, const VekPointOnSurface* indication, double radius,
                                                VekSkillValue);
PELMORA_EXPORT VekCornerPCrvPCrv* CreateCorner(VekGeoFactory*, const VekPCurve*, const VekPCurve*,
                                               const VekPointOnSurface* indication, double radius, VekSkillValue);

// These operators find straight lines that touch two curves, or one curve through a point. Null inputs raise
// VekGeoOpeInputError, and with `checkSupports` inputs on different surfaces do, too.
PELMORA_EXPORT VekTangentLinePCrvPCrv* VekCreateTangentLinePCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekPCurve*, const VekPCurve*, VekSkillValue,
                                                                    short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* VekCreateTangentLinePtPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekPointOnSurface*, const VekPCurve*,
                                                                VekSkillValue, short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* CreateTangentLinePtPCrv(VekGeoFactory*, const VekPointOnSurface*, const VekPCurve*,
                                                             VekSkillValue, short checkSupports);

// Constructs a conic from five conditions, which the caller sets before the run. The inputs are not checked.
PELMORA_EXPORT VekPConicsComputation* CreatePConicsComputation(VekGeoFactory*, const VekSurface*);

// Finds the circles that touch three curves. A side says where the centre lies: 1 left of the curve, -1 right of it.
// Null curves, and curves on different surfaces, raise VekGeoOpeInputError.
PELMORA_EXPORT VekTriTangentPCrv* VekCreateTriTangentPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                          int side1, const VekPCurve*, int side2, const VekPCurve*,
                                                          int side3, VekSkillValue);
