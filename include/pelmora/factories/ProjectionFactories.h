#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"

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
class VekMathSetOfPoints;
class VekMathVector;
class VekMultiSurface;
class VekPCurve;
class VekPoint;
class VekPointOnEdgeCurve;
class VekProjCrvSurSystem;
class VekProjectionCrvSur;
class VekProjectionInDirectionPtSur;
class VekProjectionPtCrv;
class VekProjectionPtSur;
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
PELMORA_EXPORT VekProjectionPtCrv* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                       const VekCurve*, const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtCrv* CreateProjection(VekGeoFactory*, const VekPoint*, const VekCurve*,
                                                    const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtCrv* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                       const VekCurve*, const VekCrvLimits&,
                                                       const VekMathDirection* = nullptr,
                                                       VekSkillValue = VekSkillUnrun);
PELMORA_EXPORT VekProjectionPtSur* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                       const VekSurface*, const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtSur* CreateProjection(VekGeoFactory*, const VekPoint*, const VekSurface*,
                                                    const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionCrvSur* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                        const VekCrvLimits*, const VekSurface*, const VekSurLimits*,
                                                        const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionCrvSur* CreateProjection(VekGeoFactory*, const VekCurve*, const VekCrvLimits*,
                                                     const VekSurface*, const VekSurLimits*, const VekMathDirection*,
                                                     VekSkillValue);
PELMORA_EXPORT VekListOfProjectionCrvSur* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekListPtrVekCurve*, const VekListPtrVekSurface*,
                                                              int nbU, int nbV, const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekListOfProjectionCrvSur* CreateProjection(VekGeoFactory*, const VekListPtrVekCurve*,
                                                           const VekListPtrVekSurface*, int nbU, int nbV,
                                                           const VekMathDirection*, VekSkillValue);

PELMORA_EXPORT VekProjectionInDirectionPtSur* VekCreateProjectionInDirectionPtSur(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathVector*, const VekMathSetOfPoints*, const VekSurface*);

PELMORA_EXPORT VekCanonicalProjectionCrvSur* VekCreateCanonicalProjection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                          const VekCurve*, const VekMathPlane&);
PELMORA_EXPORT VekCanonicalProjectionCrvSur* VekCreateCanonicalProjection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                          const VekCurve*, const VekSurface*);

PELMORA_EXPORT VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                        const VekCrvLimits&, const VekSurface*, const VekSurLimits&,
                                                        VekSkillValue);
PELMORA_EXPORT VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory*, const VekCurve*, const VekCrvLimits&,
                                                     const VekSurface*, const VekSurLimits&, VekSkillValue);
PELMORA_EXPORT VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                        const VekListPtrVekCurve*, VekMultiSurface*, VekSkillValue);
PELMORA_EXPORT VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory*, const VekListPtrVekCurve*, VekMultiSurface*,
                                                     VekSkillValue);

PELMORA_EXPORT VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekEdgeCurve* third, const VekPointOnEdgeCurve* border1, const VekPCurve*,
    const VekPointOnEdgeCurve* border2, const VekPCurve*, short mode, const VekMathDirection*);
PELMORA_EXPORT VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekSurface*, const VekSurParam*, const VekSurParam*, const VekMathDirection*);

PELMORA_EXPORT VekProjectionInDirectionPtSur* CreateProjectionInDirectionPtSur(VekGeoFactory*, const VekMathVector*,
                                                                               const VekMathSetOfPoints*,
                                                                               const VekSurface*, VekSkillValue);

PELMORA_EXPORT VekProjCrvSurSystem* VekCreateProjCrvSurSystem(VekSoftwareConfiguration*, const VekSurface*,
                                                              const VekCurve*);

PELMORA_EXPORT VekProjCrvSurSystem* VekCreateDirProjCrvSurSystem(VekSoftwareConfiguration*, const double direction[3],
                                                                 const VekSurface*, const VekCurve*);

PELMORA_EXPORT VekMathFunctionX* VekCreateCurveTangentDotFunction(const VekCurve*, const double direction[3]);

PELMORA_EXPORT VekMathFunctionX* VekCreateEquationProjectionPtCrv(VekSoftwareConfiguration*, const VekTolerance&,
                                                                  const double point[3], const VekCurve*, int arc);
