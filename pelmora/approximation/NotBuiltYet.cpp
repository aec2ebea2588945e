// What the factories of operators answer that do not exist yet: an error with the name of the class that is missing.
// The definitions are weak. As soon as a class comes with its own factory, that one is used; delete the line here then.

#include "VekFactoryTools.h"
#include "pelmora/factories/ApproximationFactories.h"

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
[[gnu::weak]] VekQuinticInterpolation* VekPrivCreateCrvQuinticInterpolation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekMathSetOfPointsND*, const double*,
                                                                            VekMathSetOfPointsND*,
                                                                            VekMathSetOfPointsND*, const int*, int) {
  VekNotBuiltYet("VekQuinticInterpolation");
}
