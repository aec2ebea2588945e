// What the makers of this family answer for operators that do not exist yet: an error with the name of the class.
// The definitions are weak: delete the line of a class when its own maker comes.

#include "VekFactoryTools.h"
#include "pelmora/factories/AnalysisFactories.h"

[[gnu::weak]] VekLocalAnalysis1D* VekCreateLocalAnalysis(VekSoftwareConfiguration*, const VekCurve*,
                                                         const VekCrvParam&) {
  VekNotBuiltYet("VekLocalAnalysis1D");
}
[[gnu::weak]] VekLocalAnalysis1D* VekCreateLocalAnalysis(const VekLocalAnalysis1D*) {
  VekNotBuiltYet("VekLocalAnalysis1D");
}
[[gnu::weak]] VekLocalAnalysis2D* VekCreateLocalAnalysis(VekSoftwareConfiguration*, const VekSurface*,
                                                         const VekSurParam&) {
  VekNotBuiltYet("VekLocalAnalysis2D");
}
[[gnu::weak]] VekLocalAnalysis2D* VekCreateLocalAnalysis(const VekLocalAnalysis2D*) {
  VekNotBuiltYet("VekLocalAnalysis2D");
}
[[gnu::weak]] VekLocalComparison2D* VekCreateLocalComparison2D(VekSoftwareConfiguration*, const VekSurface*,
                                                               const VekSurface*, const VekSurParam&) {
  VekNotBuiltYet("VekLocalComparison2D");
}
[[gnu::weak]] VekCleanedLocalAnalysis2D* CreateCleanedLocalAnalysis2D(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekSurface*, double) {
  VekNotBuiltYet("VekCleanedLocalAnalysis2D");
}
[[gnu::weak]] VekCheckCurve* VekCreateCheckCurve(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*) {
  VekNotBuiltYet("VekCheckCurve");
}
[[gnu::weak]] VekCheckSurface* VekCreateCheckSurface(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*) {
  VekNotBuiltYet("VekCheckSurface");
}
[[gnu::weak]] VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekCurve*, const VekCrvLimits&) {
  VekNotBuiltYet("VekMaxCurveCurvature");
}
[[gnu::weak]] VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekPCurve*, const VekCrvLimits&, short) {
  VekNotBuiltYet("VekMaxCurveCurvature");
}
[[gnu::weak]] VekPCrvPatchAnalysis* VekCreatePCrvPatchAnalysis(VekSoftwareConfiguration*, const VekPCurve&,
                                                               const VekCrvLimits&) {
  VekNotBuiltYet("VekPCrvPatchAnalysis");
}
[[gnu::weak]] VekSurNormal* VekCreateVekSurNormal(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*) {
  VekNotBuiltYet("VekSurNormal");
}
[[gnu::weak]] VekEdgeCurveSharpnessCut* VekCreateEdgeSharpnessCut(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                                  const VekPointOnEdgeCurve*, short, const VekPCurve*,
                                                                  const VekSurface*, short, const VekPCurve*,
                                                                  const VekSurface*, short) {
  VekNotBuiltYet("VekEdgeCurveSharpnessCut");
}
[[gnu::weak]] VekConcatenateEdgeCurves* VekCreateConcatenateEdgeCurves(VekGeoFactory*, VekSoftwareConfiguration*) {
  VekNotBuiltYet("VekConcatenateEdgeCurves");
}
[[gnu::weak]] VekSurfaceCurvatureFunction* CreateSurfaceCurvatureFunction(const VekMathFunctionXY*,
                                                                          const VekMathFunctionXY*,
                                                                          const VekMathFunctionXY*, const VekTolerance&,
                                                                          VekCurvatureType) {
  VekNotBuiltYet("VekSurfaceCurvatureFunction");
}
[[gnu::weak]] VekSurfaceCurvatureFunctionFast* CreateSurfaceCurvatureFunctionFast(const VekMathFunctionXY*,
                                                                                  const VekMathFunctionXY*,
                                                                                  const VekMathFunctionXY*,
                                                                                  const VekTolerance&,
                                                                                  VekCurvatureType) {
  VekNotBuiltYet("VekSurfaceCurvatureFunctionFast");
}
[[gnu::weak]] VekMathFunctionX* CreateTabulatedCylCurvatureFunction(const VekCurve*, const VekMathDirection&) {
  VekNotBuiltYet("VekTabulatedCylCurvatureFunction");
}
