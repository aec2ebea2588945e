// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/CharacteristicFactories.h"

[[gnu::weak]] VekReflectCurve* CreateReflectCurve(VekGeoFactory*, const VekSurface*, const VekMathDirection&, double,
                                                  VekSkillValue) {
  VekNotBuiltYet("VekReflectCurveCx2");
}
