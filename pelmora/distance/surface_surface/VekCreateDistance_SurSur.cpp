/*
 * Builds operators for the distance between two surfaces, or between a surface and a plane. The
 * two functions that take a configuration do the work: they report missing arguments, construct
 * the operator and hand it to VekFinishOperator together with the skill value. The others forward
 * to them, directly or through one another.
 */
#include "VekDistanceSurSurCx2.h"
#include "VekFactoryTools.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/FrameworkFactories.h"

VekDistanceSurSur* VekCreateDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekSurface* first, const VekSurface* second, VekDistanceType type,
                                     VekSkillValue skill) {
  // Checked before the operator is constructed, so a missing factory or surface gives null and
  // nothing has to be cleaned up.
  if (VekReportMissing(factory, first, second)) return nullptr;
  return VekFinishOperator(new VekDistanceSurSurCx2(factory, configuration, first, second, type), skill);
}

VekDistanceSurSur* CreateDistance(VekGeoFactory* factory, const VekSurface* first, const VekSurface* second,
                                  VekDistanceType type, VekSkillValue skill) {
  return VekCreateDistance(factory, nullptr, first, second, type, skill);
}

VekDistanceSurSur* VekCreateDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekSurface* surface, const VekMathPlane& plane, VekDistanceType type,
                                     VekSkillValue skill) {
  // Only the factory and the surface can be missing here; the plane comes by reference.
  if (VekReportMissing(factory, surface)) return nullptr;
  return VekFinishOperator(new VekDistanceSurSurCx2(factory, configuration, surface, plane, type), skill);
}

VekDistanceSurSur* CreateDistance(VekGeoFactory* factory, const VekSurface* surface, const VekMathPlane& plane,
                                  VekDistanceType type, VekSkillValue skill) {
  // Null stands for no configuration; the checks are left to the function called.
  return VekCreateDistance(factory, nullptr, surface, plane, type, skill);
}

VekDistanceSurSur* CreateDistanceSurSurVORNE(VekGeoFactory* factory, const VekSurface* first, const VekSurface* second,
                                             VekDistanceType type, VekSkillValue skill) {
  // Goes through the overload without a configuration, so it ends in the same construction with a
  // null one.
  return CreateDistance(factory, first, second, type, skill);
}

VekDistanceSurSur* VekCreateDistanceSurSurVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekSurface* first, const VekSurface* second, VekDistanceType type,
                                                VekSkillValue skill) {
  return VekCreateDistance(factory, configuration, first, second, type, skill);
}
