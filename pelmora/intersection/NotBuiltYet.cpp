// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/IntersectionFactories.h"

[[gnu::weak]] VekIntersectionVertexSur* VekCreateIntersectionVertexSur(VekGeoFactory*, VekSoftwareConfiguration*, int,
                                                                       const VekSurface* const*, const VekSurParam*,
                                                                       const VekSurface*) {
  VekNotBuiltYet("VekIntersectionVertexSur");
}
[[gnu::weak]] VekIntersectionVertexSur* CreateIntersection(VekGeoFactory*, int, const VekSurface* const*,
                                                           const VekSurParam*, const VekSurface*, VekSkillValue) {
  VekNotBuiltYet("VekIntersectionVertexSur");
}
