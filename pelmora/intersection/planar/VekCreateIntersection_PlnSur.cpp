#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"

// The general maker chooses by the kinds of the surfaces, and tells what is wrong with them.
VekIntersectionSurSur* VekCreateIntersectionPlnSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekPlane* plane, const VekSurface* surface,
                                                   VekSkillValue skill) {
  return VekCreateIntersection(factory, configuration, plane, surface, skill);
}

VekIntersectionSurSur* CreateIntersectionPlnSur(VekGeoFactory* factory, const VekPlane* plane,
                                                const VekSurface* surface, VekSkillValue skill) {
  return VekCreateIntersectionPlnSur(factory, nullptr, plane, surface, skill);
}
