#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"
#include "pelmora/factories/DistanceFactories.h"

class VekCanonicalProjectionCrvSur;
class VekCouplingProjectionOnSurface;
class VekCrvLimits;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekLayDownCrvSur;
class VekListOfProjectionCrvSur;
class VekMathDirection;
class VekMathFunctionX;
class VekMathPlane;
class VekMathPoint;
class VekMultiSurface;
class VekPCurve;
class VekPoint;
class VekPointOnEdgeCurve;
class VekProjCrvSurSystem;
class VekProjectionCrvSur;
class VekProjectionPtCrv;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekTolerance;

// These functions create the operators that project points and curves, and the equations behind them.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; if that run raises an
// error, the function deletes the operator and passes the error on. A null direction stands for an orthogonal
// projection. A null input raises VekGeoOpeInputError in VekCreateProjection; the other functions report it
// (VekOzmnull) and return null. Functions without a configuration follow the oldest rules.

// Along a direction, places on both sides of the input are found. Null limits stand for the current ones.
PELMORA_EXPORT VekProjectionPtCrv* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekPoint* point, const VekCurve* curve,
                                                       const VekMathDirection* direction, VekSkillValue skill);
PELMORA_EXPORT VekProjectionPtCrv* CreateProjection(VekGeoFactory* factory, const VekPoint* point,
                                                    const VekCurve* curve, const VekMathDirection* direction,
                                                    VekSkillValue skill);
PELMORA_EXPORT VekProjectionPtCrv* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekMathPoint& point, const VekCurve* curve,
                                                       const VekCrvLimits& limits,
                                                       const VekMathDirection* direction = nullptr,
                                                       VekSkillValue skill = VekSkillUnrun);
PELMORA_EXPORT VekProjectionCrvSur* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekCurve* curve, const VekCrvLimits* onCurve,
                                                        const VekSurface* surface, const VekSurLimits* onSurface,
                                                        const VekMathDirection* direction, VekSkillValue skill);
PELMORA_EXPORT VekProjectionCrvSur* CreateProjection(VekGeoFactory* factory, const VekCurve* curve,
                                                     const VekCrvLimits* onCurve, const VekSurface* surface,
                                                     const VekSurLimits* onSurface, const VekMathDirection* direction,
                                                     VekSkillValue skill);
PELMORA_EXPORT VekListOfProjectionCrvSur* VekCreateProjection(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekListPtrVekCurve* curves,
                                                              const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                                                              const VekMathDirection* direction, VekSkillValue skill);
PELMORA_EXPORT VekListOfProjectionCrvSur* CreateProjection(VekGeoFactory* factory, const VekListPtrVekCurve* curves,
                                                           const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                                                           const VekMathDirection* direction, VekSkillValue skill);

PELMORA_EXPORT VekCanonicalProjectionCrvSur* VekCreateCanonicalProjection(VekGeoFactory* factory,
                                                                          VekSoftwareConfiguration* configuration,
                                                                          const VekCurve* curve,
                                                                          const VekMathPlane& plane);
PELMORA_EXPORT VekCanonicalProjectionCrvSur* VekCreateCanonicalProjection(VekGeoFactory* factory,
                                                                          VekSoftwareConfiguration* configuration,
                                                                          const VekCurve* curve,
                                                                          const VekSurface* target);

PELMORA_EXPORT VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekCurve* curve, const VekCrvLimits& onCurve,
                                                        const VekSurface* surface, const VekSurLimits& onSurface,
                                                        VekSkillValue skill);
PELMORA_EXPORT VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory* factory, const VekCurve* curve,
                                                     const VekCrvLimits& onCurve, const VekSurface* surface,
                                                     const VekSurLimits& onSurface, VekSkillValue skill);
PELMORA_EXPORT VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekListPtrVekCurve* curves, VekMultiSurface* surfaces,
                                                        VekSkillValue skill);
PELMORA_EXPORT VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory* factory, const VekListPtrVekCurve* curves,
                                                     VekMultiSurface* surfaces, VekSkillValue skill);

PELMORA_EXPORT VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* point1, const VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point2,
    const VekEdgeCurve* third, const VekPointOnEdgeCurve* onThird1, const VekPCurve* border1,
    const VekPointOnEdgeCurve* onThird2, const VekPCurve* border2, short mode, const VekMathDirection* direction);
PELMORA_EXPORT VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* point1, const VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point2,
    const VekSurface* surface, const VekSurParam* onSurface1, const VekSurParam* onSurface2,
    const VekMathDirection* direction);

PELMORA_EXPORT VekProjCrvSurSystem* VekCreateProjCrvSurSystem(VekSoftwareConfiguration* configuration,
                                                              const VekSurface* surface, const VekCurve* curve);

PELMORA_EXPORT VekProjCrvSurSystem* VekCreateDirProjCrvSurSystem(VekSoftwareConfiguration* configuration,
                                                                 const double direction[3], const VekSurface* surface,
                                                                 const VekCurve* curve);

PELMORA_EXPORT VekMathFunctionX* VekCreateCurveTangentDotFunction(const VekCurve* curve, const double direction[3]);

PELMORA_EXPORT VekMathFunctionX* VekCreateEquationProjectionPtCrv(VekSoftwareConfiguration* configuration,
                                                                  const VekTolerance& tolerance, const double point[3],
                                                                  const VekCurve* curve, int arc);
