// What the makers of this family answer for operators that do not exist yet: an error with the name of the class.
// The definitions are weak: delete the line of a class when its own maker comes.

#include "VekFactoryTools.h"
#include "pelmora/factories/MassFactories.h"

[[gnu::weak]] VekCurveCurvilinearParameterization* VekCreateCurveCurvilinearParameterization(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*, const VekCrvLimits&, double) {
  VekNotBuiltYet("VekCurveCurvilinearParameterization");
}
[[gnu::weak]] VekCurveUserParameterization* VekCreateCurveUserParameterization(VekGeoFactory*,
                                                                               VekSoftwareConfiguration*,
                                                                               const VekCurve*, const VekCrvLimits&,
                                                                               VekMathFunctionX*, double) {
  VekNotBuiltYet("VekCurveUserParameterization");
}
