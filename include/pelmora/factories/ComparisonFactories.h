#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"
#include "pelmora/comparison/PCurveDataElement.h"

class VekCompareContext;
class VekCompareGeometryOpe;
class VekConfusionCrvCrv;
class VekConfusionEdgeCurveSur;
class VekConfusionPropagationCrvCrv;
class VekConfusionPtOnCrvPtOnCrv;
class VekConfusionPtOnPCrvPtOnPCrv;
class VekConfusionPtOnSurPtOnSur;
class VekConfusionSurSur;
class VekConnectCheckerInterfaceOfCurveSurface;
class VekConnectCheckerInterfaceOfCurves;
class VekConnectCheckerInterfaceOfSurfaces;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekIdenticalSurSur;
class VekMathBox;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekSurfaceClosure;
class VekThinLoopDetector;
class VekTryConfusionCrvCrv;

// These functions create the operators that find out whether two geometries are the same, or how they meet.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; an error of that run is
// passed on, and the operator deleted. A missing input is a null fault and gives null; parameters and points of other
// geometry raise VekGeoOpeInputError. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                      const VekCurve*, double tolerance, const VekCrvParam& start1,
                                                      const VekCrvParam& end1, const VekCrvParam& start2,
                                                      const VekCrvParam& end2, const VekEdgeCurve* = nullptr,
                                                      const VekEdgeCurve* = nullptr);
PELMORA_EXPORT VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekPointOnCurve*,
                                                      const VekPointOnCurve*, const VekPointOnCurve*,
                                                      const VekPointOnCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionCrvCrv* CreateConfusion(VekGeoFactory*, const VekPointOnCurve*, const VekPointOnCurve*,
                                                   const VekPointOnCurve*, const VekPointOnCurve*, double tolerance,
                                                   VekSkillValue);
PELMORA_EXPORT VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*,
                                                      const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
                                                      const VekCurve*, const VekPointOnEdgeCurve*,
                                                      const VekPointOnEdgeCurve*, const VekCurve*, double tolerance,
                                                      VekSkillValue);
PELMORA_EXPORT VekConfusionCrvCrv* CreateConfusion(VekGeoFactory*, const VekPointOnEdgeCurve*,
                                                   const VekPointOnEdgeCurve*, const VekCurve*,
                                                   const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
                                                   const VekCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekCrvParam&, const VekCrvParam&, const VekCurve*,
                                                              double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory*, const VekCrvParam&, const VekCrvParam&,
                                                           const VekCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekPointOnCurve*, const VekPointOnCurve*,
                                                              double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory*, const VekPointOnCurve*,
                                                           const VekPointOnCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
                                                              const VekCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory*, const VekPointOnEdgeCurve*,
                                                           const VekPointOnEdgeCurve*, const VekCurve*,
                                                           double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekSurParam&, const VekSurParam&, const VekSurface*,
                                                              double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* CreateConfusion(VekGeoFactory*, const VekSurParam&, const VekSurParam&,
                                                           const VekSurface*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekPointOnSurface*, const VekPointOnSurface*,
                                                              double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* CreateConfusion(VekGeoFactory*, const VekPointOnSurface*,
                                                           const VekPointOnSurface*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionSurSur* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                      const VekSurface*, const VekRawCollint& loopSizes,
                                                      const VekListPtrVekPCurve&, const VekListPtrVekPCurve&,
                                                      const VekListPtrVekEdgeCurve&, const VekListPtrVekCrvLimits&,
                                                      double tolerance, VekSkillValue);

PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                         const VekCrvParam&, const VekCrvParam&,
                                                                         const VekPCurve*, double tolerance);
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                         const VekPointOnCurve*, const VekPointOnCurve*,
                                                                         double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory*, const VekPointOnCurve*,
                                                                      const VekPointOnCurve*, double tolerance,
                                                                      VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                         const VekPointOnEdgeCurve*,
                                                                         const VekPointOnEdgeCurve*, const VekPCurve*,
                                                                         double tolerance, VekSkillValue);
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory*, const VekPointOnEdgeCurve*,
                                                                      const VekPointOnEdgeCurve*, const VekPCurve*,
                                                                      double tolerance, VekSkillValue);

PELMORA_EXPORT VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekCrvParam&, const VekCrvParam&,
                                                                            const VekCurve*, const VekCrvParam&,
                                                                            const VekCrvParam&, const VekCurve*,
                                                                            double tolerance);
PELMORA_EXPORT VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekCurve*,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekCurve*, double tolerance);

PELMORA_EXPORT VekConfusionEdgeCurveSur* VekCreateConfusionEdgeCurveSur(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekCurve*, const VekCurve*, const VekSurface*, const VekSurLimits&,
    const VekSurParam* const start[2], const VekSurParam* const end[2]);

PELMORA_EXPORT VekTryConfusionCrvCrv* VekCreateTryConfusionCrvCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve*, const VekCrvLimits&, const VekCurve*,
                                                                  const VekCrvLimits&, double tolerance);

// The operator is unrun. It is created even without a factory or with an invalid loop; its run then reports the
// fault.
PELMORA_EXPORT VekThinLoopDetector* VekCreateThinLoopDetector(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              double tolerance, const VekListValPCurveDataElement&);

PELMORA_EXPORT VekIdenticalSurSur* VekCreateIdentical(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                      const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIdenticalSurSur* CreateIdentical(VekGeoFactory*, const VekSurface*, const VekSurface*, VekSkillValue);

// The operator is unrun. A null input is reported (VekOzmnull); the operator then finds nothing closed.
PELMORA_EXPORT VekSurfaceClosure* VekCreateSurfaceClosure(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*);

PELMORA_EXPORT VekConnectCheckerInterfaceOfCurveSurface* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekSurface*, const VekSurLimits&);
PELMORA_EXPORT VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                           const VekCurve*, const VekCrvLimits&, int o1,
                                                                           const VekCurve*, const VekCrvLimits&, int o2,
                                                                           const VekCrvParam&, const VekCrvParam&);
PELMORA_EXPORT VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, int o1, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
    int o2, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*);
PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekSurface*, const VekSurface*,
    const VekSurLimits&, const VekSurLimits&, const VekMathBox*, const VekMathBox*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekPCurve*, const VekPCurve*, int, int, int, int);
PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekSurface*, const VekSurface*,
    const VekSurLimits&, const VekSurLimits&, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekPCurve*,
    const VekPCurve*, int, int, unsigned char edgeType);
PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekSurface*, const VekSurface*,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekPCurve*, const VekPCurve*, int, int);

PELMORA_EXPORT VekCompareGeometryOpe* CreateVekCompareGeometry(VekGeoFactory*, VekCompareContext*);
