#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"

class VekConicsAsNurbsComputation;
class VekConvertCurveToCanonic;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekCurveToCanonic;
class VekEdgeCurve;
class VekGeoFactory;
class VekMathPlane;
class VekMathPoint;
class VekMathSetOfPoints;
class VekMathSetOfPointsND;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekProfileRecognizer;
class VekSetOfPointsToCanonic;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekSurfaceRecognizer;
class VekSurfaceToCanonic;

// These functions create the operators that find out what a curve, a surface or a set of points really is.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; if that run raises an
// error, the function deletes the operator and passes the error on. A null geometry is reported (VekOzmnull), and the
// function returns null. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration, int count,
                                                          const VekCurve* const* curves, const VekCrvParam* starts,
                                                          const VekCrvParam* ends, const VekSurface* support);
PELMORA_EXPORT VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekCurve* curve, const VekCrvLimits& limits,
                                                          const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekCurveToCanonic* CreateCurveToCanonic(VekGeoFactory* factory, const VekCurve* curve,
                                                       const VekCrvLimits& limits, const VekSurface* support,
                                                       VekSkillValue skill);
PELMORA_EXPORT VekCurveToCanonic* VekCreateCurveToCanonic(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekCurveToCanonic* CreateCurveToCanonic(VekGeoFactory* factory, const VekEdgeCurve* edgeCurve,
                                                       const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                       const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, const VekCurve* const* curves,
    const VekCrvParam* starts, const VekCrvParam* ends, const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory, int count,
                                                                        const VekCurve* const* curves,
                                                                        const VekCrvParam* starts,
                                                                        const VekCrvParam* ends,
                                                                        const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory,
                                                                        VekSoftwareConfiguration* configuration,
                                                                        const VekCurve* curve,
                                                                        const VekCrvLimits& limits,
                                                                        const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory, const VekCurve* curve,
                                                                        const VekCrvLimits& limits,
                                                                        const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekSurface* support, VekSkillValue skill);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory,
                                                                        const VekEdgeCurve* edgeCurve,
                                                                        const VekPointOnEdgeCurve* start,
                                                                        const VekPointOnEdgeCurve* end,
                                                                        const VekSurface* support, VekSkillValue skill);
// Create it unrun, and request the kinds to look for: with VekSkillRunNow it finds planes only.
PELMORA_EXPORT VekSurfaceToCanonic* VekCreateSurfaceToCanonic(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekSurface* surface, double tolerance,
                                                              VekSkillValue skill);
PELMORA_EXPORT VekSurfaceToCanonic* CreateSurfaceToCanonic(VekGeoFactory* factory, const VekSurface* surface,
                                                           double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekSurfaceToCanonic* VekCreateSurfaceToCanonic(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekListPtrVekSurface* surfaces, double tolerance,
                                                              VekSkillValue skill);
PELMORA_EXPORT VekSetOfPointsToCanonic* VekCreateSetOfPointsToCanonic(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration,
                                                                      const VekMathPoint* points, int count,
                                                                      double tolerance, unsigned form,
                                                                      VekSkillValue skill);
PELMORA_EXPORT VekSetOfPointsToCanonic* CreateSetOfPointsToCanonic(VekGeoFactory* factory, const VekMathPoint* points,
                                                                   int count, double tolerance, unsigned form,
                                                                   VekSkillValue skill);
PELMORA_EXPORT VekSetOfPointsToCanonic* VekCreateSetOfPointsToCanonic(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration,
                                                                      const VekMathSetOfPoints* points,
                                                                      double tolerance, unsigned form,
                                                                      VekSkillValue skill);
PELMORA_EXPORT VekSetOfPointsToCanonic* CreateSetOfPointsToCanonic(VekGeoFactory* factory,
                                                                   const VekMathSetOfPoints* points, double tolerance,
                                                                   unsigned form, VekSkillValue skill);
// The lists hold the borders of the face in their order round it, its traces on the neighbouring faces, and the edge
// curves between them.
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    VekListPtrVekPCurve& borders, VekListPtrVekPCurve& traces, VekListPtrVekEdgeCurve& edges,
    VekListPtrVekCrvLimits& borderLimits, const VekSurLimits* limits, double tolerance, double angularTolerance);
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    VekListPtrVekPCurve& borders, VekListPtrVekCrvLimits& borderLimits, VekListPtrVekPCurve& traces,
    VekListPtrVekCrvLimits& traceLimits, VekListPtrVekEdgeCurve& edges, VekListPtrVekCrvLimits& edgeLimits,
    const VekSurLimits* limits, double tolerance, double angularTolerance);
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    VekListPtrVekPCurve& borders, VekRawCollint& unused, VekListPtrVekPCurve& traces, VekListPtrVekEdgeCurve& edges,
    VekListPtrVekCrvLimits& borderLimits, const VekSurLimits* edgeLimits, double tolerance, double angularTolerance);
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface, int count,
    const VekPCurve* const* curves, const VekCrvLimits* curveLimits, const VekSurLimits* limits, double tolerance,
    double angularTolerance);
PELMORA_EXPORT VekProfileRecognizer* CreateProfileRecognizer(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekMathSetOfPointsND* points);

PELMORA_EXPORT VekConicsAsNurbsComputation* VekCreateConicsAsNurbsComputation(VekGeoFactory* factory,
                                                                              VekSoftwareConfiguration* configuration,
                                                                              const VekMathPlane& plane);
