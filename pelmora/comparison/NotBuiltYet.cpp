// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/ComparisonFactories.h"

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
