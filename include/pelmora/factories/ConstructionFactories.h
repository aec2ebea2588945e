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
PELMORA_EXPORT VekCircleTriRelations* VekCreateCircleTriRelations(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekSurface* surface, const VekSurLimits& limits,
                                                                  const VekMathInterval& radiusRange);

// These operators round a corner by arcs of a given radius. The arcs lie on the side where `indication` lies, or the
// given one: 1 left, -1 right. Null or mismatched inputs raise VekGeoOpeInputError.
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCornerPCrvPCrv(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekPCurve* first, const VekPCurve* second,
                                                          const VekPointOnSurface* indication, double radius,
                                                          VekSkillValue skill);
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCornerPCrvPCrv(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekPCurve* first, int side1, const VekPCurve* second,
                                                          int side2, double radius, VekSkillValue skill);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCornerPtPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekPointOnSurface* point, const VekPCurve* curve,
                                                      const VekPointOnSurface* indication, double radius,
                                                      VekSkillValue skill);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCornerPtPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekPointOnSurface* point, const VekPCurve* curve, int side,
                                                      double radius, VekSkillValue skill);
// The same, but a radius that is not positive raises no error: the operator then finds no corners.
PELMORA_EXPORT VekCornerPCrvPCrv* VekCreateCorner(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                  const VekPCurve* first, const VekPCurve* second,
                                                  const VekPointOnSurface* indication, double radius,
                                                  VekSkillValue skill);
PELMORA_EXPORT VekCornerPtPCrv* VekCreateCorner(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekPointOnSurface* point, const VekPCurve* curve,
                                                const VekPointOnSurface* indication, double radius,
                                                VekSkillValue skill);
PELMORA_EXPORT VekCornerPCrvPCrv* CreateCorner(VekGeoFactory* factory, const VekPCurve* first, const VekPCurve* second,
                                               const VekPointOnSurface* indication, double radius, VekSkillValue skill);

// These operators find straight lines that touch two curves, or one curve through a point. Null inputs raise
// VekGeoOpeInputError, and with `checkSupports` inputs on different surfaces do, too.
PELMORA_EXPORT VekTangentLinePCrvPCrv* VekCreateTangentLinePCrvPCrv(VekGeoFactory* factory,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    const VekPCurve* curve1, const VekPCurve* curve2,
                                                                    VekSkillValue skill, short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* VekCreateTangentLinePtPCrv(VekGeoFactory* factory,
                                                                VekSoftwareConfiguration* configuration,
                                                                const VekPointOnSurface* point, const VekPCurve* curve,
                                                                VekSkillValue skill, short checkSupports);
PELMORA_EXPORT VekTangentLinePtPCrv* CreateTangentLinePtPCrv(VekGeoFactory* factory, const VekPointOnSurface* point,
                                                             const VekPCurve* curve, VekSkillValue skill,
                                                             short checkSupports);

// Constructs a conic from five conditions, which the caller sets before the run. The inputs are not checked.
PELMORA_EXPORT VekPConicsComputation* CreatePConicsComputation(VekGeoFactory* factory, const VekSurface* surface);

// Finds the circles that touch three curves. A side says where the centre lies: 1 left of the curve, -1 right of it.
// Null curves, and curves on different surfaces, raise VekGeoOpeInputError.
PELMORA_EXPORT VekTriTangentPCrv* VekCreateTriTangentPCrv(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekPCurve* curve1, int side1, const VekPCurve* curve2,
                                                          int side2, const VekPCurve* curve3, int side3,
                                                          VekSkillValue skill);
