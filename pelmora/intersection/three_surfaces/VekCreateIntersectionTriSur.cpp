/*
 * Makes the operator that finds the points common to three surfaces and passes it, with the
 * caller's skill, to VekFinishOperator. The closed form is chosen when all three basic surfaces
 * are planes; two planes and a cylinder already need the general search. The shorter maker calls
 * the longer one with a null configuration.
 */
#include <algorithm>

#include "VekFactoryTools.h"
#include "VekIntersectionTriSurCx2.h"
#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekIntersectionTriSur* VekCreateIntersectionTriSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* first, const VekSurface* second,
                                                   const VekSurface* third, VekSkillValue skill) {
  // A missing surface raises an input error, whereas a missing factory ends in a null result.
  if (VekIsMissing(first, second, third))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekSurface");
  if (VekReportMissing(factory)) return nullptr;
  VekSurface* const surfaces[3] = {const_cast<VekSurface*>(first), const_cast<VekSurface*>(second),
                                   const_cast<VekSurface*>(third)};
  // VekIntersectionTriSurCx2 casts the basic surfaces to VekPlane without a test of its own.
  const bool arePlanes = std::all_of(surfaces, surfaces + 3, [](const VekSurface* surface) {
    return surface->GetBasicSurface()->IsATypeOf(VekPlane::kType);
  });
  VekIntersectionTriSur* const op =
      arePlanes ? new VekIntersectionTriSurCx2(factory, configuration, surfaces[0], surfaces[1], surfaces[2])
                : new VekIntersectionTriSurImp(factory, configuration, surfaces[0], surfaces[1], surfaces[2]);
  return VekFinishOperator(op, skill);
}

VekIntersectionTriSur* CreateIntersectionTriSur(VekGeoFactory* factory, const VekSurface* first,
                                                const VekSurface* second, const VekSurface* third,
                                                VekSkillValue skill) {
  return VekCreateIntersectionTriSur(factory, nullptr, first, second, third, skill);
}
