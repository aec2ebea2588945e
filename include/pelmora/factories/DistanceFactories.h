#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekDistanceType.h"

class VekCrvLimits;
class VekCurve;
class VekDistanceCrvSur;
class VekDistanceExtremaCrvCrv;
class VekDistanceMinCrvCrv;
class VekDistanceMinPtCrv;
class VekDistanceMinPtSur;
class VekDistanceSurSur;
class VekEdgeCurve;
class VekGeoFactory;
class VekInclusionPtCrv;
class VekInclusionPtPCrv;
class VekInclusionPtSur;
class VekMathDirection;
class VekMathNurbsMultiForm;
class VekMathPlane;
class VekMathPoint;
class VekMathSetOfPoints;
class VekMathTransformation2D;
class VekMathVector;
class VekPCurve;
class VekPoint;
class VekProjectionInDirectionPtSur;
class VekProjectionPtSur;
class VekPtSur;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// These functions create the operators that measure distances to a point, a curve or a surface, and find out whether a
// point lies on one.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; if that run raises an
// error, the function deletes the operator and passes the error on. A null input is reported (VekOzmnull), and the
// function returns null. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekDistanceCrvSur* VekCreateDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekCurve* curve, const VekSurface* surface,
                                                    VekDistanceType type, VekSkillValue skill);
PELMORA_EXPORT VekDistanceCrvSur* CreateDistance(VekGeoFactory* factory, const VekCurve* curve,
                                                 const VekSurface* surface, VekDistanceType type, VekSkillValue skill);
PELMORA_EXPORT VekDistanceSurSur* VekCreateDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekSurface* first, const VekSurface* second,
                                                    VekDistanceType type, VekSkillValue skill);
PELMORA_EXPORT VekDistanceSurSur* CreateDistance(VekGeoFactory* factory, const VekSurface* first,
                                                 const VekSurface* second, VekDistanceType type, VekSkillValue skill);
PELMORA_EXPORT VekDistanceSurSur* VekCreateDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekSurface* surface, const VekMathPlane& plane,
                                                    VekDistanceType type, VekSkillValue skill);
PELMORA_EXPORT VekDistanceSurSur* CreateDistance(VekGeoFactory* factory, const VekSurface* surface,
                                                 const VekMathPlane& plane, VekDistanceType type, VekSkillValue skill);

PELMORA_EXPORT VekDistanceMinCrvCrv* VekCreateDistanceMin(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekCurve* curve1, const VekCurve* curve2,
                                                          VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinCrvCrv* CreateDistanceMin(VekGeoFactory* factory, const VekCurve* curve1,
                                                       const VekCurve* curve2, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekMathPoint& point, const VekCurve* curve,
                                                         VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory* factory, const VekMathPoint& point,
                                                      const VekCurve* curve, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, const VekPoint* point,
                                                         const VekCurve* curve, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory* factory, const VekPoint* point,
                                                      const VekCurve* curve, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekMathPoint& point, VekMathNurbsMultiForm* multiForm,
                                                         VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory* factory, const VekMathPoint& point,
                                                      VekMathNurbsMultiForm* multiForm, VekSkillValue skill);
// `flag`: 1 when the nearest place may lie on the border of the surface. With 0, tips don't count either, and a point
// may have no nearest place; see the class.
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMin(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekMathPoint& point, const VekSurface* surface,
                                                         unsigned char flag, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtSur* CreateDistanceMin(VekGeoFactory* factory, const VekMathPoint& point,
                                                      const VekSurface* surface, unsigned char flag,
                                                      VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMin(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, const VekPoint* point,
                                                         const VekSurface* surface, unsigned char flag,
                                                         VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtSur* CreateDistanceMin(VekGeoFactory* factory, const VekPoint* point,
                                                      const VekSurface* surface, unsigned char flag,
                                                      VekSkillValue skill);

PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMinLim(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekMathPoint& point, const VekSurface* surface,
                                                            const VekSurLimits* limits, unsigned char flag,
                                                            VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMinLim(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekPoint* point, const VekSurface* surface,
                                                            const VekSurLimits* limits, unsigned char flag,
                                                            VekSkillValue skill);

PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint& point, const VekCurve* curve, double tolerance,
                                                     VekSkillValue skill = VekSkillUnrun);
PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint& point, const VekCurve* curve, double tolerance,
                                                     const VekCrvLimits& limits, VekSkillValue skill = VekSkillUnrun);
PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint& point, const VekEdgeCurve* edgeCurve,
                                                     const VekCurve* curve, double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtCrv* CreateInclusion(VekGeoFactory* factory, const VekMathPoint& point,
                                                  const VekEdgeCurve* edgeCurve, const VekCurve* curve,
                                                  double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekPoint* point, const VekCurve* curve, double tolerance,
                                                     VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtCrv* CreateInclusion(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                                  double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurParam& place, const VekPCurve* curve,
                                                      double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtPCrv* CreateInclusion(VekGeoFactory* factory, const VekSurParam& place,
                                                   const VekPCurve* curve, double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurParam& place, const VekPCurve* curve,
                                                      double tolerance, const VekCrvLimits& limits,
                                                      VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurParam& place, const VekEdgeCurve* edgeCurve,
                                                      const VekPCurve* curve, double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtPCrv* CreateInclusion(VekGeoFactory* factory, const VekSurParam& place,
                                                   const VekEdgeCurve* edgeCurve, const VekPCurve* curve,
                                                   double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtSur* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint& point, const VekSurface* surface,
                                                     double tolerance, unsigned char flag, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtSur* CreateInclusion(VekGeoFactory* factory, const VekMathPoint& point,
                                                  const VekSurface* surface, double tolerance, unsigned char flag,
                                                  VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtSur* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekPoint* point, const VekSurface* surface, double tolerance,
                                                     unsigned char flag, VekSkillValue skill);
PELMORA_EXPORT VekInclusionPtSur* CreateInclusion(VekGeoFactory* factory, const VekPoint* point,
                                                  const VekSurface* surface, double tolerance, unsigned char flag,
                                                  VekSkillValue skill);

PELMORA_EXPORT VekPtSur* VekCreatePtSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekMathPoint& point, const VekSurface* surface, int mode,
                                        int explicitSolver);

// Creates the solver for projections along a direction.
PELMORA_EXPORT VekPtSur* VekCreateProjPtSurInDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint& point, const VekSurface* surface,
                                                 const VekMathDirection& direction);

PELMORA_EXPORT VekPtSur* VekCreatePtSurForInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekMathPoint& point, const VekSurface* surface,
                                                    double tolerance);

PELMORA_EXPORT VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaCrvCrv(VekGeoFactory* factory,
                                                                        VekSoftwareConfiguration* configuration,
                                                                        const VekCurve* curve1, const VekCurve* curve2);

PELMORA_EXPORT VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaPCrvPCrv(VekGeoFactory* factory,
                                                                          VekSoftwareConfiguration* configuration,
                                                                          const VekPCurve* curve1,
                                                                          const VekPCurve* curve2,
                                                                          const VekMathTransformation2D* uv = nullptr);

// Projections of points on surfaces. A missing input raises VekGeoOpeInputError. Along a direction, places on both
// sides of the point are found; VekCreateProjection takes null for an orthogonal projection.
PELMORA_EXPORT VekProjectionPtSur* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekPoint* point, const VekSurface* surface,
                                                       const VekMathDirection* direction, VekSkillValue skill);
PELMORA_EXPORT VekProjectionPtSur* CreateProjection(VekGeoFactory* factory, const VekPoint* point,
                                                    const VekSurface* surface, const VekMathDirection* direction,
                                                    VekSkillValue skill);
PELMORA_EXPORT VekProjectionInDirectionPtSur* VekCreateProjectionInDirectionPtSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathVector* direction,
    const VekMathSetOfPoints* points, const VekSurface* surface);
PELMORA_EXPORT VekProjectionInDirectionPtSur* CreateProjectionInDirectionPtSur(VekGeoFactory* factory,
                                                                               const VekMathVector* direction,
                                                                               const VekMathSetOfPoints* points,
                                                                               const VekSurface* surface,
                                                                               VekSkillValue skill);
