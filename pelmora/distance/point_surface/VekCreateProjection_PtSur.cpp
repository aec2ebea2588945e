/*
 * Builds the operators that project a point on a surface, along a direction or without one. All
 * forms go through the first, and so share its input check.
 */
#include "VekFactoryTools.h"
#include "VekPoint.h"
#include "pelmora/distance/VekProjectionPtSurImp.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekProjectionPtSur* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekPoint* point, const VekSurface* surface,
                                        const VekMathDirection* direction, VekSkillValue skill) {
  // Missing inputs raise an error here instead of returning null. If both are missing, the error
  // names the surface. The factory is not tested.
  if (VekIsMissing(point, surface))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekProjectionPtSur",
                  VekIsMissing(surface) ? "VekSurface" : "VekPoint");
  return VekFinishOperator(new VekProjectionPtSurImp(factory, configuration, point, surface, direction), skill);
}

VekProjectionPtSur* CreateProjection(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                     const VekMathDirection* direction, VekSkillValue skill) {
  // The null configuration is the only difference from the form above, so this one raises the same
  // errors.
  return VekCreateProjection(factory, nullptr, point, surface, direction, skill);
}

VekProjectionPtSur* CreateProjectionPtSurVORNE(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                               const VekMathDirection* direction, VekSkillValue skill) {
  return VekCreateProjection(factory, nullptr, point, surface, direction, skill);
}
