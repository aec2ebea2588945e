// What the factories of operators answer that do not exist yet: an error with the name of the class that is missing.
// The definitions are weak. As soon as a class comes with its own factory, that one is used; delete the line here then.

#include "VekFactoryTools.h"
#include "pelmora/factories/ExtensionFactories.h"

[[gnu::weak]] VekExtrapolSurfaces* VekCreateExtrapolSurfaces(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekSurface*, const VekSurLimits*, const VekSurface*,
                                                             const VekSurLimits*) {
  VekNotBuiltYet("VekExtrapolSurfaces");
}
[[gnu::weak]] VekExtrapolSurfaces* CreateExtrapolSurfaces(VekGeoFactory*, const VekSurface*, const VekSurLimits*,
                                                          const VekSurface*, const VekSurLimits*, VekSkillValue) {
  VekNotBuiltYet("VekExtrapolSurfaces");
}
[[gnu::weak]] VekContextualSurfaceExtrapol* VekCreateContextualSurfaceExtrapol(VekGeoFactory*,
                                                                               VekSoftwareConfiguration*) {
  VekNotBuiltYet("VekContextualSurfaceExtrapol");
}
[[gnu::weak]] VekContextualSurfaceExtrapol* CreateContextualSurfaceExtrapol(VekGeoFactory*, VekSoftwareConfiguration*) {
  VekNotBuiltYet("VekContextualSurfaceExtrapol");
}
