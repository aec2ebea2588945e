#include "VekFactoryTools.h"
#include "VekIntersectionPlnPlnCx2.h"
#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"

// Two planes are intersected in closed form; any other surface by the general engine, which also tells what is wrong
// with the operands.
VekIntersectionSurSur* VekCreateIntersectionPlnSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekPlane* plane, const VekSurface* surface,
                                                   VekSkillValue skill) {
  if (VekIsMissing(plane, surface) || plane == surface || !surface->GetBasicSurface()->IsATypeOf(VekPlane::kType))
    return VekCreateIntersection(factory, configuration, plane, surface, skill);
  if (VekReportMissing(factory)) return nullptr;
  return VekFinishOperator(new VekIntersectionPlnPlnCx2(factory, configuration, const_cast<VekPlane*>(plane),
                                                        const_cast<VekSurface*>(surface)),
                           skill);
}

VekIntersectionSurSur* CreateIntersectionPlnSur(VekGeoFactory* factory, const VekPlane* plane,
                                                const VekSurface* surface, VekSkillValue skill) {
  return VekCreateIntersectionPlnSur(factory, nullptr, plane, surface, skill);
}
