#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCrvParam;
class VekCurve;
class VekExtractNormalAcrossRevolDir;
class VekExtractNormalAlongDir;
class VekExtractTangentAcrossRevolDir;
class VekExtractTangentAlongDir;
class VekGeoFactory;
class VekMathDirection;
class VekMathPoint;
class VekMathSetOfPointsND;
class VekMathVector;
class VekPCurve;
class VekPoint;
class VekPointOnCurve;
class VekReflectCurve;
class VekSoftwareConfiguration;
class VekSurface;

// These functions create the operators that find where a normal or a tangent has a given relation to a direction:
// reflect lines of surfaces, characteristic curves of sweeps, and single points of curves.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; if that run raises an
// error, the function deletes the operator and passes the error on. Angles are measured between the normal and the
// light, in radians. The functions for reflect lines and characteristic curves do not check their input; the others
// raise VekGeoOpeInputError for a null one. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekReflectCurve* VekCreateReflectCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurface* surface, const VekMathDirection& light,
                                                      double angle, VekSkillValue skill);
PELMORA_EXPORT VekReflectCurve* CreateReflectCurve(VekGeoFactory* factory, const VekSurface* surface,
                                                   const VekMathDirection& light, double angle, VekSkillValue skill);
PELMORA_EXPORT VekReflectCurve* VekCreateReflectCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurface* surface, const VekPoint* eye, double angle,
                                                      VekSkillValue skill);
PELMORA_EXPORT VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekSurface* surface, const VekMathVector& V1,
                                                                  const VekMathVector& V2, VekSkillValue skill);
PELMORA_EXPORT VekReflectCurve* VekCreateSweepCharacteristicCurve(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface, const VekMathVector& V1,
    const VekMathVector& V2, const VekMathSetOfPointsND& starts, VekSkillValue skill);
PELMORA_EXPORT VekExtractNormalAlongDir* VekCreateNormalAlongDir(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
    const VekMathDirection& direction, const VekCrvParam& start, const VekCrvParam& end, VekSkillValue skill);
PELMORA_EXPORT VekExtractNormalAlongDir* CreateNormalAlongDir(VekGeoFactory* factory, const VekPCurve* curve,
                                                              const VekMathDirection& direction,
                                                              const VekCrvParam& start, const VekCrvParam& end,
                                                              VekSkillValue skill);
PELMORA_EXPORT VekExtractNormalAcrossRevolDir* VekCreateNormalAcrossRevolDir(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve, const VekMathPoint& origin,
    const VekMathDirection& axis, const VekCrvParam& start, const VekCrvParam& end, VekSkillValue skill);
PELMORA_EXPORT VekExtractNormalAcrossRevolDir* CreateNormalAcrossRevolDir(
    VekGeoFactory* factory, const VekPCurve* curve, const VekMathPoint& origin, const VekMathDirection& axis,
    const VekCrvParam& start, const VekCrvParam& end, VekSkillValue skill);
PELMORA_EXPORT VekExtractTangentAlongDir* VekCreateTangentAlongDir(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
    const VekMathDirection& direction, const VekPointOnCurve* start, const VekPointOnCurve* end, VekSkillValue skill);
PELMORA_EXPORT VekExtractTangentAlongDir* CreateTangentAlongDir(VekGeoFactory* factory, const VekCurve* curve,
                                                                const VekMathDirection& direction,
                                                                const VekPointOnCurve* start,
                                                                const VekPointOnCurve* end, VekSkillValue skill);
PELMORA_EXPORT VekExtractTangentAcrossRevolDir* VekCreateTangentAcrossRevolDir(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekMathPoint& origin,
    const VekMathDirection& axis, const VekPointOnCurve* start, const VekPointOnCurve* end, VekSkillValue skill);
PELMORA_EXPORT VekExtractTangentAcrossRevolDir* CreateTangentAcrossRevolDir(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekMathPoint& origin,
    const VekMathDirection& axis, const VekPointOnCurve* start, const VekPointOnCurve* end, VekSkillValue skill);
