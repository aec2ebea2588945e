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

PELMORA_EXPORT VekReflectCurve* VekCreateReflectCurve(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                      const VekMathDirection&, double angle, VekSkillValue);
PELMORA_EXPORT VekReflectCurve* CreateReflectCurve(VekGeoFactory*, const VekSurface*, const VekMathDirection&,
                                                   double angle, VekSkillValue);
PELMORA_EXPORT VekReflectCurve* VekCreateReflectCurve(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                      const VekPoint* eye, double angle, VekSkillValue);
PELMORA_EXPORT VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekMathVector&,
                                                                  const VekMathVector&, VekSkillValue);
PELMORA_EXPORT VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekMathVector&,
                                                                  const VekMathVector&,
                                                                  const VekMathSetOfPointsND& starts, VekSkillValue);
PELMORA_EXPORT VekExtractNormalAlongDir* VekCreateNormalAlongDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                 const VekPCurve*, const VekMathDirection&,
                                                                 const VekCrvParam& start, const VekCrvParam& end,
                                                                 VekSkillValue);
PELMORA_EXPORT VekExtractNormalAlongDir* CreateNormalAlongDir(VekGeoFactory*, const VekPCurve*, const VekMathDirection&,
                                                              const VekCrvParam& start, const VekCrvParam& end,
                                                              VekSkillValue);
PELMORA_EXPORT VekExtractNormalAcrossRevolDir* VekCreateNormalAcrossRevolDir(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*, const VekMathPoint& origin, const VekMathDirection&,
    const VekCrvParam& start, const VekCrvParam& end, VekSkillValue);
PELMORA_EXPORT VekExtractNormalAcrossRevolDir* CreateNormalAcrossRevolDir(VekGeoFactory*, const VekPCurve*,
                                                                          const VekMathPoint& origin,
                                                                          const VekMathDirection&,
                                                                          const VekCrvParam& start,
                                                                          const VekCrvParam& end, VekSkillValue);
PELMORA_EXPORT VekExtractTangentAlongDir* VekCreateTangentAlongDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                   const VekCurve*, const VekMathDirection&,
                                                                   const VekPointOnCurve* start,
                                                                   const VekPointOnCurve* end, VekSkillValue);
PELMORA_EXPORT VekExtractTangentAlongDir* CreateTangentAlongDir(VekGeoFactory*, const VekCurve*,
                                                                const VekMathDirection&, const VekPointOnCurve* start,
                                                                const VekPointOnCurve* end, VekSkillValue);
PELMORA_EXPORT VekExtractTangentAcrossRevolDir* VekCreateTangentAcrossRevolDir(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*, const VekMathPoint& origin, const VekMathDirection&,
    const VekPointOnCurve* start, const VekPointOnCurve* end, VekSkillValue);
PELMORA_EXPORT VekExtractTangentAcrossRevolDir* CreateTangentAcrossRevolDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekCurve*, const VekMathPoint& origin,
                                                                            const VekMathDirection&,
                                                                            const VekPointOnCurve* start,
                                                                            const VekPointOnCurve* end, VekSkillValue);
