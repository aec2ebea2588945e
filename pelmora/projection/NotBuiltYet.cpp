// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/ProjectionFactories.h"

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
