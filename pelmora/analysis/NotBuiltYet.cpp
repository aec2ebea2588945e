// What the makers of this family answer for operators that do not exist yet: an error with the name of the class.
// The definitions are weak: delete the line of a class when its own maker comes.

#include "VekFactoryTools.h"
#include "pelmora/factories/AnalysisFactories.h"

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
