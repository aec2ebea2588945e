// What the factories of operators answer that do not exist yet: an error with the name of the class that is missing.
// The definitions are weak. As soon as a class comes with its own factory, that one is used; delete the line here then.

#include "VekFactoryTools.h"
#include "pelmora/factories/ApproximationFactories.h"

[[gnu::weak]] VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekSurface*, const VekSurLimits&, double,
                                                             VekSkillValue) {
  VekNotBuiltYet("VekFrFApproxSurfaceCx2");
}
[[gnu::weak]] VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekMathFunctionXY*, const VekMathFunctionXY*,
                                                             const VekMathFunctionXY*, const VekMathInterval&,
                                                             const VekMathInterval&, double, VekSkillValue) {
  VekNotBuiltYet("VekFrFApproxSurfaceCx2");
}
[[gnu::weak]] VekFrFMultiCurveApprox* VekCreateMultiCurveApprox(VekGeoFactory*, VekSoftwareConfiguration*, double,
                                                                const VekListPtrVekCurve&,
                                                                const VekListPtrVekCrvLimits&,
                                                                const VekListPtrVekMathCurveFunction&,
                                                                const VekRawColldouble&, VekSkillValue) {
  VekNotBuiltYet("VekFrFMultiCurveApproxCx6");
}
[[gnu::weak]] VekRegularApproxAndCuttingCurve* VekCreateApproxAndCuttingCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                              const VekCurve*, const VekCrvLimits&, int,
                                                                              int, double) {
  VekNotBuiltYet("VekRegularApproxAndCuttingCurve");
}
[[gnu::weak]] VekRegularApproxAndCuttingSurface* VekCreateApproxAndCuttingSurface(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekSurLimits&, int, int, double) {
  VekNotBuiltYet("VekRegularApproxAndCuttingSurface");
}
[[gnu::weak]] VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration*, VekFrFNurbsMultiForm*, int,
                                                               const double*, int, const double*, const VekTolerance&) {
  VekNotBuiltYet("VekBreakPCurveImport");
}
[[gnu::weak]] VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration*, const VekPCurve*,
                                                               VekSurfaceImport*) {
  VekNotBuiltYet("VekBreakPCurveImport");
}
[[gnu::weak]] VekMathNurbsCurveTools* VekCreateMathNurbsCurveTools(const VekKnotVector&, int, const VekMathSetOfPoints&,
                                                                   MathNurbsDimension, const double*) {
  VekNotBuiltYet("VekMathNurbsCurveToolsImp");
}
[[gnu::weak]] VekMathNurbsSurfaceTools* VekCreateMathNurbsSurfaceTools(const VekKnotVector&, const VekKnotVector&, int,
                                                                       const VekMathGridOfPoints&, const double*) {
  VekNotBuiltYet("VekMathNurbsSurfaceToolsImp");
}
[[gnu::weak]] VekNurbsCurveTools* VekCreateNurbsCurveTools(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*) {
  VekNotBuiltYet("VekNurbsCurveTools");
}
[[gnu::weak]] VekNurbsSurfaceTools* VekCreateNurbsSurfaceTools(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekSurface*) {
  VekNotBuiltYet("VekNurbsSurfaceTools");
}
[[gnu::weak]] VekQuinticInterpolation* VekPrivCreateCrvQuinticInterpolation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekMathSetOfPointsND*, const double*,
                                                                            VekMathSetOfPointsND*,
                                                                            VekMathSetOfPointsND*, const int*, int) {
  VekNotBuiltYet("VekQuinticInterpolation");
}
