#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"

class VekConvertCurveToCanonic;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekCurveToCanonic;
class VekEdgeCurve;
class VekGeoFactory;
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

PELMORA_EXPORT VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory*, VekSoftwareConfiguration*, int count,
                                                          const VekCurve* const* curves, const VekCrvParam* starts,
                                                          const VekCrvParam* ends, const VekSurface* support);
PELMORA_EXPORT VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                          const VekCrvLimits&, const VekSurface* support,
                                                          VekSkillValue);
PELMORA_EXPORT VekCurveToCanonic* CreateCurveToCanonic(VekGeoFactory*, const VekCurve*, const VekCrvLimits&,
                                                       const VekSurface* support, VekSkillValue);
PELMORA_EXPORT VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                          const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                          const VekPointOnEdgeCurve*, const VekSurface* support,
                                                          VekSkillValue);
PELMORA_EXPORT VekCurveToCanonic* CreateCurveToCanonic(VekGeoFactory*, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                       const VekPointOnEdgeCurve*, const VekSurface* support,
                                                       VekSkillValue);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        int count, const VekCurve* const*,
                                                                        const VekCrvParam*, const VekCrvParam*,
                                                                        const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory*, int count,
                                                                        const VekCurve* const*, const VekCrvParam*,
                                                                        const VekCrvParam*, const VekSurface*,
                                                                        VekSkillValue);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekCurve*, const VekCrvLimits&,
                                                                        const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory*, const VekCurve*,
                                                                        const VekCrvLimits&, const VekSurface*,
                                                                        VekSkillValue);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                                        const VekPointOnEdgeCurve*, const VekSurface*,
                                                                        VekSkillValue);
PELMORA_EXPORT VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory*, const VekEdgeCurve*,
                                                                        const VekPointOnEdgeCurve*,
                                                                        const VekPointOnEdgeCurve*, const VekSurface*,
                                                                        VekSkillValue);
// Create it unrun, and request the kinds to look for: with VekSkillRunNow it finds planes only.
PELMORA_EXPORT VekSurfaceToCanonic* VekCreateSurfaceToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekSurface*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekSurfaceToCanonic* CreateSurfaceToCanonic(VekGeoFactory*, const VekSurface*, double tolerance,
                                                           VekSkillValue);
PELMORA_EXPORT VekSurfaceToCanonic* VekCreateSurfaceToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekListPtrVekSurface*, double tolerance,
                                                              VekSkillValue);
PELMORA_EXPORT VekSetOfPointsToCanonic* VekCreateSetOfPointsToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekMathPoint*, int count, double tolerance,
                                                                      unsigned form, VekSkillValue);
PELMORA_EXPORT VekSetOfPointsToCanonic* CreateSetOfPointsToCanonic(VekGeoFactory*, const VekMathPoint*, int count,
                                                                   double tolerance, unsigned form, VekSkillValue);
PELMORA_EXPORT VekSetOfPointsToCanonic* VekCreateSetOfPointsToCanonic(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekMathSetOfPoints*, double tolerance,
                                                                      unsigned form, VekSkillValue);
PELMORA_EXPORT VekSetOfPointsToCanonic* CreateSetOfPointsToCanonic(VekGeoFactory*, const VekMathSetOfPoints*,
                                                                   double tolerance, unsigned form, VekSkillValue);
// The lists hold the borders of the face, its traces on the neighbouring faces, and the edge curves between them.
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekSurface*, VekListPtrVekPCurve&,
                                                             VekListPtrVekPCurve&, VekListPtrVekEdgeCurve&,
                                                             VekListPtrVekCrvLimits&, const VekSurLimits*,
                                                             double tolerance, double angularTolerance);
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekSurface*, VekListPtrVekPCurve&,
                                                             VekListPtrVekCrvLimits&, VekListPtrVekPCurve&,
                                                             VekListPtrVekCrvLimits&, VekListPtrVekEdgeCurve&,
                                                             VekListPtrVekCrvLimits&, const VekSurLimits*,
                                                             double tolerance, double angularTolerance);
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekSurface*, VekListPtrVekPCurve&,
                                                             VekRawCollint& unused, VekListPtrVekPCurve&,
                                                             VekListPtrVekEdgeCurve&, VekListPtrVekCrvLimits&,
                                                             const VekSurLimits*, double tolerance,
                                                             double angularTolerance);
PELMORA_EXPORT VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekSurface*, int count, const VekPCurve* const*,
                                                             const VekCrvLimits*, const VekSurLimits*, double tolerance,
                                                             double angularTolerance);
PELMORA_EXPORT VekProfileRecognizer* CreateProfileRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekMathSetOfPointsND*);
