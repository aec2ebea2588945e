// What the factories of operators answer that do not exist yet: an error with the name of the class that is missing.
// The definitions are weak. As soon as a class comes with its own factory, that one is used; delete the line here then.

#include "VekFactoryTools.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"

// --- DistanceFactories.h

[[gnu::weak]] VekDistanceCrvSur* VekCreateDistance(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                   const VekSurface*, VekDistanceType, VekSkillValue) {
  VekNotBuiltYet("VekDistanceCrvSurCx2");
}
[[gnu::weak]] VekDistanceCrvSur* CreateDistance(VekGeoFactory*, const VekCurve*, const VekSurface*, VekDistanceType,
                                                VekSkillValue) {
  VekNotBuiltYet("VekDistanceCrvSurCx2");
}
[[gnu::weak]] VekDistanceSurSur* VekCreateDistance(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                   const VekSurface*, VekDistanceType, VekSkillValue) {
  VekNotBuiltYet("VekDistanceSurSurCx2");
}
[[gnu::weak]] VekDistanceSurSur* CreateDistance(VekGeoFactory*, const VekSurface*, const VekSurface*, VekDistanceType,
                                                VekSkillValue) {
  VekNotBuiltYet("VekDistanceSurSurCx2");
}
[[gnu::weak]] VekDistanceSurSur* VekCreateDistance(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                   const VekMathPlane&, VekDistanceType, VekSkillValue) {
  VekNotBuiltYet("VekDistanceSurSurCx2");
}
[[gnu::weak]] VekDistanceSurSur* CreateDistance(VekGeoFactory*, const VekSurface*, const VekMathPlane&, VekDistanceType,
                                                VekSkillValue) {
  VekNotBuiltYet("VekDistanceSurSurCx2");
}
[[gnu::weak]] VekDistanceMinCrvCrv* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                         const VekCurve*, VekSkillValue) {
  VekNotBuiltYet("VekDistanceMinCrvCrvCx2");
}
[[gnu::weak]] VekDistanceMinCrvCrv* CreateDistanceMin(VekGeoFactory*, const VekCurve*, const VekCurve*, VekSkillValue) {
  VekNotBuiltYet("VekDistanceMinCrvCrvCx2");
}
[[gnu::weak]] VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurParam&,
                                                     const VekPCurve*, double, VekSkillValue) {
  VekNotBuiltYet("VekInclusionPtPCrvCx2");
}
[[gnu::weak]] VekInclusionPtPCrv* CreateInclusion(VekGeoFactory*, const VekSurParam&, const VekPCurve*, double,
                                                  VekSkillValue) {
  VekNotBuiltYet("VekInclusionPtPCrvCx2");
}
[[gnu::weak]] VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurParam&,
                                                     const VekPCurve*, double, const VekCrvLimits&, VekSkillValue) {
  VekNotBuiltYet("VekInclusionPtPCrvCx2");
}
[[gnu::weak]] VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurParam&,
                                                     const VekEdgeCurve*, const VekPCurve*, double, VekSkillValue) {
  VekNotBuiltYet("VekInclusionPtPCrvCx2");
}
[[gnu::weak]] VekInclusionPtPCrv* CreateInclusion(VekGeoFactory*, const VekSurParam&, const VekEdgeCurve*,
                                                  const VekPCurve*, double, VekSkillValue) {
  VekNotBuiltYet("VekInclusionPtPCrvCx2");
}
[[gnu::weak]] VekPtSur* VekCreateProjPtSurGen(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                              const VekSurface*) {
  VekNotBuiltYet("VekProjPtSurGen");
}
[[gnu::weak]] VekPtSur* VekCreateProjPtSurInDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                const VekSurface*, const VekMathDirection&) {
  VekNotBuiltYet("VekProjPtSurInDir");
}
[[gnu::weak]] VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaCrvCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                       const VekCurve*, const VekCurve*) {
  VekNotBuiltYet("VekDistanceExtremaCrvCrv");
}
[[gnu::weak]] VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaPCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                         const VekPCurve*, const VekPCurve*,
                                                                         const VekMathTransformation2D*) {
  VekNotBuiltYet("VekDistanceExtremaCrvCrv");
}

// --- ComparisonFactories.h

[[gnu::weak]] VekConfusionSurSur* VekCreateConfusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                     const VekSurface*, const VekRawCollint&,
                                                     const VekListPtrVekPCurve&, const VekListPtrVekPCurve&,
                                                     const VekListPtrVekEdgeCurve&, const VekListPtrVekCrvLimits&,
                                                     double, VekSkillValue) {
  VekNotBuiltYet("VekConfusionSurSurImp");
}
[[gnu::weak]] VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekCrvParam&, const VekCrvParam&,
                                                                        const VekPCurve*, double) {
  VekNotBuiltYet("VekConfusionPtOnPCrvPtOnPCrvCx2");
}
[[gnu::weak]] VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekPointOnCurve*, const VekPointOnCurve*,
                                                                        double, VekSkillValue) {
  VekNotBuiltYet("VekConfusionPtOnPCrvPtOnPCrvCx2");
}
[[gnu::weak]] VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory*, const VekPointOnCurve*,
                                                                     const VekPointOnCurve*, double, VekSkillValue) {
  VekNotBuiltYet("VekConfusionPtOnPCrvPtOnPCrvCx2");
}
[[gnu::weak]] VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekPointOnEdgeCurve*,
                                                                        const VekPointOnEdgeCurve*, const VekPCurve*,
                                                                        double, VekSkillValue) {
  VekNotBuiltYet("VekConfusionPtOnPCrvPtOnPCrvCx2");
}
[[gnu::weak]] VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory*, const VekPointOnEdgeCurve*,
                                                                     const VekPointOnEdgeCurve*, const VekPCurve*,
                                                                     double, VekSkillValue) {
  VekNotBuiltYet("VekConfusionPtOnPCrvPtOnPCrvCx2");
}
[[gnu::weak]] VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                           const VekCrvParam&, const VekCrvParam&,
                                                                           const VekCurve*, const VekCrvParam&,
                                                                           const VekCrvParam&, const VekCurve*,
                                                                           double) {
  VekNotBuiltYet("VekConfusionPropagationCrvCrv");
}
[[gnu::weak]] VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekCurve*,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekCurve*, double) {
  VekNotBuiltYet("VekConfusionPropagationCrvCrv");
}
[[gnu::weak]] VekConfusionEdgeCurveSur* VekCreateConfusionEdgeCurveSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                       const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                                       const VekPointOnEdgeCurve*, const VekCurve*,
                                                                       const VekCurve*, const VekSurface*,
                                                                       const VekSurLimits&, const VekSurParam* const*,
                                                                       const VekSurParam* const[2]) {
  VekNotBuiltYet("VekConfusionEdgeCurveSur");
}
[[gnu::weak]] VekIdenticalSurSur* VekCreateIdentical(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                     const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIdenticalSurSurCx2");
}
[[gnu::weak]] VekIdenticalSurSur* CreateIdentical(VekGeoFactory*, const VekSurface*, const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIdenticalSurSurCx2");
}
[[gnu::weak]] VekConnectCheckerInterfaceOfCurveSurface* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekSurface*, const VekSurLimits&) {
  VekNotBuiltYet("VekConnectCheckerInterfaceOfCurveSurface");
}
[[gnu::weak]] VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                          const VekCurve*, const VekCrvLimits&, int,
                                                                          const VekCurve*, const VekCrvLimits&, int,
                                                                          const VekCrvParam&, const VekCrvParam&) {
  VekNotBuiltYet("VekConnectCheckerInterfaceOfCurves");
}
[[gnu::weak]] VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, int, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, int,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*) {
  VekNotBuiltYet("VekConnectCheckerInterfaceOfCurves");
}
[[gnu::weak]] VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekSurface*, const VekSurface*,
    const VekSurLimits&, const VekSurLimits&, const VekMathBox*, const VekMathBox*, const VekPointOnEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekPCurve*, const VekPCurve*, int, int, int, int) {
  VekNotBuiltYet("VekConnectCheckerInterfaceOfSurfaces");
}
[[gnu::weak]] VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekSurface*, const VekSurface*,
    const VekSurLimits&, const VekSurLimits&, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekPCurve*,
    const VekPCurve*, int, int, unsigned char) {
  VekNotBuiltYet("VekConnectCheckerInterfaceOfSurfaces");
}
[[gnu::weak]] VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekSurface*, const VekSurface*,
    const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekPCurve*, const VekPCurve*, int, int) {
  VekNotBuiltYet("VekConnectCheckerInterfaceOfSurfaces");
}
[[gnu::weak]] VekCompareGeometryOpe* CreateVekCompareGeometry(VekGeoFactory*, VekCompareContext*) {
  VekNotBuiltYet("VekCompareGeometryOpe");
}

// --- ProjectionFactories.h

[[gnu::weak]] VekProjectionPtCrv* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                      const VekCurve*, const VekMathDirection*, VekSkillValue) {
  VekNotBuiltYet("VekProjectionPtCrvCx2");
}
[[gnu::weak]] VekProjectionPtCrv* CreateProjection(VekGeoFactory*, const VekPoint*, const VekCurve*,
                                                   const VekMathDirection*, VekSkillValue) {
  VekNotBuiltYet("VekProjectionPtCrvCx2");
}
[[gnu::weak]] VekProjectionPtCrv* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                      const VekCurve*, const VekCrvLimits&, const VekMathDirection*,
                                                      VekSkillValue) {
  VekNotBuiltYet("VekProjectionPtCrvCx2");
}
[[gnu::weak]] VekProjectionCrvSur* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                       const VekCrvLimits*, const VekSurface*, const VekSurLimits*,
                                                       const VekMathDirection*, VekSkillValue) {
  VekNotBuiltYet("VekProjectionCrvSur");
}
[[gnu::weak]] VekProjectionCrvSur* CreateProjection(VekGeoFactory*, const VekCurve*, const VekCrvLimits*,
                                                    const VekSurface*, const VekSurLimits*, const VekMathDirection*,
                                                    VekSkillValue) {
  VekNotBuiltYet("VekProjectionCrvSur");
}
[[gnu::weak]] VekListOfProjectionCrvSur* VekCreateProjection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekListPtrVekCurve*, const VekListPtrVekSurface*,
                                                             int, int, const VekMathDirection*, VekSkillValue) {
  VekNotBuiltYet("VekListOfProjectionCrvSurCx2");
}
[[gnu::weak]] VekListOfProjectionCrvSur* CreateProjection(VekGeoFactory*, const VekListPtrVekCurve*,
                                                          const VekListPtrVekSurface*, int, int,
                                                          const VekMathDirection*, VekSkillValue) {
  VekNotBuiltYet("VekListOfProjectionCrvSurCx2");
}
[[gnu::weak]] VekProjectionInDirectionPtSur* VekCreateProjectionInDirectionPtSur(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathVector*, const VekMathSetOfPoints*, const VekSurface*) {
  VekNotBuiltYet("VekProjectionInDirectionPtSurCx2");
}
[[gnu::weak]] VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                       const VekCrvLimits&, const VekSurface*, const VekSurLimits&,
                                                       VekSkillValue) {
  VekNotBuiltYet("VekLayDownCrvSurCx2");
}
[[gnu::weak]] VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory*, const VekCurve*, const VekCrvLimits&,
                                                    const VekSurface*, const VekSurLimits&, VekSkillValue) {
  VekNotBuiltYet("VekLayDownCrvSurCx2");
}
[[gnu::weak]] VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                       const VekListPtrVekCurve*, VekMultiSurface*, VekSkillValue) {
  VekNotBuiltYet("VekLayDownCrvSurCx2");
}
[[gnu::weak]] VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory*, const VekListPtrVekCurve*, VekMultiSurface*,
                                                    VekSkillValue) {
  VekNotBuiltYet("VekLayDownCrvSurCx2");
}
[[gnu::weak]] VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekPCurve*,
    const VekPointOnEdgeCurve*, const VekPCurve*, short, const VekMathDirection*) {
  VekNotBuiltYet("VekCouplingProjectionOnSurface");
}
[[gnu::weak]] VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekEdgeCurve*,
    const VekPointOnEdgeCurve*, const VekSurface*, const VekSurParam*, const VekSurParam*, const VekMathDirection*) {
  VekNotBuiltYet("VekCouplingProjectionOnSurface");
}
[[gnu::weak]] VekProjectionInDirectionPtSur* CreateProjectionInDirectionPtSur(VekGeoFactory*, const VekMathVector*,
                                                                              const VekMathSetOfPoints*,
                                                                              const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekProjectionInDirectionPtSur");
}
[[gnu::weak]] VekProjCrvSurSystem* VekCreateProjCrvSurSystem(VekSoftwareConfiguration*, const VekSurface*,
                                                             const VekCurve*) {
  VekNotBuiltYet("VekProjCrvSurSystem");
}
[[gnu::weak]] VekProjCrvSurSystem* VekCreateDirProjCrvSurSystem(VekSoftwareConfiguration*, const double[3],
                                                                const VekSurface*, const VekCurve*) {
  VekNotBuiltYet("VekProjCrvSurSystem");
}
[[gnu::weak]] VekMathFunctionX* VekCreateCurveTangentDotFunction(const VekCurve*, const double[3]) {
  VekNotBuiltYet("VekMathFunctionX");
}

// --- IntersectionFactories.h
[[gnu::weak]] VekIntersectionEdgeCrvEdgeCrv* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                   const VekEdgeCurve*, const VekEdgeCurve*,
                                                                   VekSkillValue) {
  VekNotBuiltYet("VekIntersectionEdgeCrvEdgeCrv");
}
[[gnu::weak]] VekAutoIntersectionPCrv* VekCreateAutoIntersectionPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekPCurve*, const VekCrvLimits&) {
  VekNotBuiltYet("VekAutoIntersectionPCrv");
}
[[gnu::weak]] VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekEdgeCurve*, const VekCurve* const*, int,
                                                               const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionEdgeCrvSur");
}
[[gnu::weak]] VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                               const VekPointOnEdgeCurve*, const VekCurve* const*, int,
                                                               const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionEdgeCrvSur");
}
[[gnu::weak]] VekCrossingInterEdgeCrvSur* VekCreateCrossingInterEdgeCrvSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                           const VekEdgeCurve*,
                                                                           const VekPointOnEdgeCurve*,
                                                                           const VekPointOnEdgeCurve*,
                                                                           const VekSurface*, const VekSurLimits&) {
  VekNotBuiltYet("VekCrossingInterEdgeCrvSur");
}
[[gnu::weak]] VekReportEdgeCrvSur* VekCreateReportCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                                         const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
                                                         const VekPCurve*, const VekPCurve*, const VekSurface*,
                                                         const VekPointOnEdgeCurve*, const VekSurParam&, double) {
  VekNotBuiltYet("VekReportEdgeCrvSur");
}
[[gnu::weak]] VekIntersectionVertexSur* VekCreateIntersectionVertexSur(VekGeoFactory*, VekSoftwareConfiguration*, int,
                                                                       const VekSurface* const*, const VekSurParam*,
                                                                       const VekSurface*) {
  VekNotBuiltYet("VekIntersectionVertexSur");
}
[[gnu::weak]] VekIntersectionVertexSur* CreateIntersection(VekGeoFactory*, int, const VekSurface* const*,
                                                           const VekSurParam*, const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionVertexSur");
}
[[gnu::weak]] VekIntersectionSurSur* VekCreateIntersectionPlnSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                 const VekPlane*, const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionSurSur");
}
[[gnu::weak]] VekIntersectionSurSur* CreateIntersectionPlnSur(VekGeoFactory*, const VekPlane*, const VekSurface*,
                                                              VekSkillValue) {
  VekNotBuiltYet("VekIntersectionSurSur");
}
[[gnu::weak]] VekIntersectionSurSur* VekCreateIntersectionWithInits(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekSurface*, const VekSurface*,
                                                                    VekSkillValue) {
  VekNotBuiltYet("VekIntersectionSurSur");
}
[[gnu::weak]] VekIntersectionSurSur* CreateIntersectionWithInits(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                                 VekSkillValue) {
  VekNotBuiltYet("VekIntersectionSurSur");
}
[[gnu::weak]] VekIntersectionTriSur* VekCreateIntersectionTriSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                 const VekSurface*, const VekSurface*,
                                                                 const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionTriSurImp");
}
[[gnu::weak]] VekIntersectionTriSur* CreateIntersectionTriSur(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                              const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionTriSurImp");
}
[[gnu::weak]] VekIntersectionSurSurWithInits* VekCreateIntersectionSurSurWithInits(VekGeoFactory*,
                                                                                   VekSoftwareConfiguration*,
                                                                                   const VekSurface*,
                                                                                   const VekSurface*) {
  VekNotBuiltYet("VekIntersectionSurSurWithInits");
}
[[gnu::weak]] VekIntersectionSurSurTg* VekCreateIntersectionSurSurTg(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekSurface*, const VekSurface*,
                                                                     const VekPCurve*, const VekPCurve*,
                                                                     const VekSurLimits&, const VekSurLimits&,
                                                                     const VekCrvLimits&, const VekCrvLimits&, short) {
  VekNotBuiltYet("VekIntersectionSurSurTg");
}
[[gnu::weak]] VekTangentSurSurSingular* VekCreateTangentSurSurSingular(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                       const VekSurface*, const VekSurParam&,
                                                                       const VekSurface*, const VekSurParam&) {
  VekNotBuiltYet("VekTangentSurSurSingular");
}
[[gnu::weak]] VekIntersectionMultiSurface* VekCreateIntersectionMultiSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                             VekMultiSurface*, VekMultiSurface*,
                                                                             unsigned char, unsigned char) {
  VekNotBuiltYet("VekIntersectionMultiSurface");
}
[[gnu::weak]] VekCubicMultiSurfaceIntersectionCurve* VekCreateCubicMultiSurfaceIntersectionCurve(
    VekGeoFactory*, VekSoftwareConfiguration*, VekMultiSurface*, VekMultiSurface*) {
  VekNotBuiltYet("VekCubicMultiSurfaceIntersectionCurve");
}
[[gnu::weak]] VekIntCurveReducer* VekCreateIntCurveReducer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekIntCurve*, int, const VekMathInterval*,
                                                           VekSkillValue) {
  VekNotBuiltYet("VekIntCurveReducer");
}
[[gnu::weak]] VekGeoOctreeSolver* VekCreateGeoOctreeSolver(VekGeoFactory*, VekSoftwareConfiguration*, VekBody*) {
  VekNotBuiltYet("VekGeoOctreeSolver");
}
[[gnu::weak]] VekPGMGeoBox* VekCreateGeoBox(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathBox&,
                                            VekPGMGeoFace**, int) {
  VekNotBuiltYet("VekPGMGeoBox");
}
[[gnu::weak]] VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                         const VekEdgeCurve*, const VekCrvParam&, short,
                                                         VekSkillValue) {
  VekNotBuiltYet("VekHomotopyCrvSurCx2");
}
[[gnu::weak]] VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                         double, double, const VekEdgeCurve*, const VekSurface*,
                                                         const VekSurface*, int, int, double, double, const VekPoint*,
                                                         VekSkillValue) {
  VekNotBuiltYet("VekHomotopyCrvSurCx2");
}
[[gnu::weak]] VekHomotopyCrvSur* CreateHomotopyCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                      double, double, const VekEdgeCurve*, const VekSurface*,
                                                      const VekSurface*, int, int, double, double, const VekPoint*,
                                                      VekSkillValue) {
  VekNotBuiltYet("VekHomotopyCrvSurCx2");
}
[[gnu::weak]] VekHomotopy3Sur* VekCreateHomotopy3Sur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                     double, double, const VekSurface*, double, double,
                                                     const VekSurface*, double, double, const VekPoint*,
                                                     VekSkillValue) {
  VekNotBuiltYet("VekHomotopy3SurCx2");
}
[[gnu::weak]] VekHomotopy3Sur* CreateHomotopy3Sur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, double,
                                                  double, const VekSurface*, double, double, const VekSurface*, double,
                                                  double, const VekPoint*, VekSkillValue) {
  VekNotBuiltYet("VekHomotopy3SurCx2");
}

// --- CivilFactories.h

[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint&,
                                                const VekMathPoint&, double, const VekMathVector&, VekMathPlane&,
                                                Vek2DCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathVector2D&, double, double,
                                                VekCivilCurveType, VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathPoint2D&, VekCivilCurveType,
                                                VekMathPoint2D&, double&, double&, VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&, double,
                                                VekCivilCurve_CircleCircleTransition, double, VekCivilCurveType,
                                                VekMathPoint2D&, VekMathInterval&, double&, VekCivilCurveEvaluator*&,
                                                uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&, double,
                                                VekCivilCurveType, VekMathPoint2D&, VekMathInterval&, double&,
                                                VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&, double,
                                                VekCivilCurveType, const VekCivilCurveEvaluator*, VekMathPoint2D&,
                                                VekMathInterval&, double&, VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                const VekCivilCurveEvaluator*, VekCivilCurveType,
                                                const VekCivilCurveParam&, VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                const VekCivilCurveEvaluator*, VekCivilCurveType,
                                                const VekCivilCurveParam&, const VekCivilCurveParam&,
                                                VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                VekCivilCurveType, const VekCivilCurveParam&,
                                                VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                VekCivilCurveType, const VekCivilCurveParam&, const VekCivilCurveParam&,
                                                VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathPoint2D&, double,
                                                VekCivilCurveType, VekMathPoint2D&, double&, double&,
                                                VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathVector2D&, VekCivilCurveType,
                                                VekCivilCurveEvaluator*&, const double*, const double*, const double*,
                                                const double*, const double*, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] long VekCreateCivilCurveEvaluatorFromEnd(const VekTolerance&, VekSoftwareConfiguration*,
                                                       const VekMathPoint2D&, const VekMathVector2D&,
                                                       const VekMathVector2D&, double, double, VekCivilCurveType,
                                                       VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
[[gnu::weak]] VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekBasis2DCurveEvaluator*, const VekSurface*) {
  VekNotBuiltYet("VekApproxCivilCurveImp");
}
[[gnu::weak]] VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekCivilCurveEvaluator*, const VekSurface*) {
  VekNotBuiltYet("VekApproxCivilCurveImp");
}
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, const VekMathVector2D&,
                                                           const VekMathPoint2D&, const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, const VekMathVector2D&,
                                                           const VekMathPoint2D&, double, const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, const VekMathVector2D&,
                                                           const VekMathVector2D&, const VekSurface*, const double*,
                                                           const double*, const double*, const double*, const double*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, double,
                                                           VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                           double, const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, double,
                                                           VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                           double, VekCivilCurve_CircleCircleTransition, double,
                                                           const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
[[gnu::weak]] VekCivilCurveRecognizer* VekCreateCivilCurveRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekPCurve*) {
  VekNotBuiltYet("VekCivilCurveRecognizerImpl");
}
[[gnu::weak]] VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType, const VekCivilCurveParam&,
                                                                      const VekCivilCurveParam&,
                                                                      const VekCivilCurveParam&) {
  VekNotBuiltYet("VekCivilTransitionInfo");
}
[[gnu::weak]] VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType, double, double, double) {
  VekNotBuiltYet("VekCivilTransitionInfo");
}
[[gnu::weak]] VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType,
                                                                      VekCivilTransitionInfoType, double) {
  VekNotBuiltYet("VekCivilTransitionInfo");
}
[[gnu::weak]] VekComputeCivilTransitionCurves* CreateComputeCivilTransitionCurves(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint2D&, const VekMathVector2D&, const VekMathVector2D&,
    const VekMathPoint2D&, const VekMathVector2D&, const VekMathVector2D&, const VekPGMCivilTransitionInfo*,
    VekCivilCurveType) {
  VekNotBuiltYet("VekComputeCivilTransitionCurvesImpl");
}
[[gnu::weak]] VekUnfoldCreaseCurveToExtrudeProfile* VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathDirection&, const VekMathDirection&, const VekCrvParam&,
    const VekPCurve*, const VekCrvLimits*) {
  VekNotBuiltYet("VekUnfoldCreaseCurveToExtrudeProfileImpl");
}
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                  const VekSurParam*, const VekMathVector*, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                  const VekSurParam*, const VekMathVector*, double, double,
                                                  VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, const VekSurface*, const VekSurParam*,
                                                  const VekMathVector*, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, const VekSurface*, const VekSurParam*,
                                                  const VekMathVector*, double, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
[[gnu::weak]] VekGeodesicOperator* CreateGeodesicCircle(VekGeoFactory*, const VekSurface*, const VekSurParam*, double,
                                                        const VekMathVector*, double, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicCircle");
}
[[gnu::weak]] VekGeodesicOperator* CreateGeodesicParallel(VekGeoFactory*, const VekPCurve*, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicParallel");
}
