#include "VekFactoryTools.h"
#include "VekIntersectionPlnPlnCx2.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

VekIntersectionSurSur* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurface* first, const VekSurface* second, VekSkillValue skill) {
  if (VekIsMissing(first, second)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekSurface");
  if (first == second) VekRaiseInput(VekGeoOpeInputError::SameArgument, "Intersection", "VekSurface");
  if (VekReportMissing(factory)) return nullptr;
  if (first->GetBasicSurface()->IsATypeOf(VekPlane::kType) && second->GetBasicSurface()->IsATypeOf(VekPlane::kType))
    return VekFinishOperator(new VekIntersectionPlnPlnCx2(factory, configuration, const_cast<VekSurface*>(first),
                                                          const_cast<VekSurface*>(second)),
                             skill);
  return VekFinishOperator(new VekIntersectionSurSurWithInits(factory, configuration, const_cast<VekSurface*>(first),
                                                              const_cast<VekSurface*>(second)),
                           skill);
}

VekIntersectionSurSur* CreateIntersection(VekGeoFactory* factory, const VekSurface* first, const VekSurface* second,
                                          VekSkillValue skill, unsigned char) {
  return VekCreateIntersection(factory, nullptr, first, second, skill);
}

VekIntersectionSurSurGen* VekCreateIntersectionSurSurGen(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekSurface* first, const VekSurface* second) {
  if (VekReportMissing(factory) || VekReportMissing(first, second)) return nullptr;
  return new VekIntersectionSurSurGen(factory, configuration, const_cast<VekSurface*>(first),
                                      const_cast<VekSurface*>(second));
}
