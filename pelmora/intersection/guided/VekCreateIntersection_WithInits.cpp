/*
 * Makes an intersection operator for two surfaces in two layers. The inner one allocates it, or
 * answers nullptr when the factory or a surface is missing; the outer one reports a missing
 * surface as an input error and finishes the operator with the skill.
 */
#include "VekFactoryTools.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

VekIntersectionSurSur* VekCreateIntersectionWithInits(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurface* first, const VekSurface* second,
                                                      VekSkillValue skill) {
  // Has to come first: the inner function answers a missing surface with nullptr, as it does a
  // missing factory, and the caller could not tell them apart.
  if (VekIsMissing(first, second)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekSurface");
  VekIntersectionSurSurWithInits* const made =
      VekCreateIntersectionSurSurWithInits(factory, configuration, first, second);
  return made ? VekFinishOperator(made, skill) : nullptr;
}

VekIntersectionSurSur* CreateIntersectionWithInits(VekGeoFactory* factory, const VekSurface* first,
                                                   const VekSurface* second, VekSkillValue skill) {
  // The operator is then made with nullptr as its configuration.
  return VekCreateIntersectionWithInits(factory, nullptr, first, second, skill);
}

VekIntersectionSurSurWithInits* VekCreateIntersectionSurSurWithInits(VekGeoFactory* factory,
                                                                     VekSoftwareConfiguration* configuration,
                                                                     const VekSurface* first,
                                                                     const VekSurface* second) {
  if (VekReportMissing(factory) || VekReportMissing(first, second)) return nullptr;
  return new VekIntersectionSurSurWithInits(factory, configuration, const_cast<VekSurface*>(first),
                                            const_cast<VekSurface*>(second));
}
