/*
 * Makes the operators for the distance between a curve and a surface. All entries end in the
 * VekCreateDistance below, which returns null when the factory, the curve or the surface is
 * missing, and otherwise builds the operator and finishes it with the given skill. Entries without
 * a configuration pass null for it.
 */
#include "VekDistanceCrvSurCx2.h"
#include "VekFactoryTools.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekGeoUtility.h"

VekDistanceCrvSur* VekCreateDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekCurve* curve, const VekSurface* surface, VekDistanceType type,
                                     VekSkillValue skill) {
  if (VekReportMissing(factory, curve, surface)) return nullptr;
  return VekFinishOperator(new VekDistanceCrvSurCx2(factory, configuration, curve, surface, type), skill);
}

VekDistanceCrvSur* CreateDistance(VekGeoFactory* factory, const VekCurve* curve, const VekSurface* surface,
                                  VekDistanceType type, VekSkillValue skill) {
  return VekCreateDistance(factory, nullptr, curve, surface, type, skill);
}

VekDistanceCrvSur* CreateDistanceCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve, const VekSurface* surface,
                                             VekDistanceType type, VekSkillValue skill) {
  return CreateDistance(factory, curve, surface, type, skill);
}

VekDistanceCrvSur* VekCreateDistanceCrvSurVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekCurve* curve, const VekSurface* surface, VekDistanceType type,
                                                VekSkillValue skill) {
  // The curve goes through VekOzmNativeInterfaceImpl first, so the test for missing input sees
  // what that returns, not the pointer given here.
  return VekCreateDistance(factory, configuration, VekGeoUtility::VekOzmNativeInterfaceImpl(curve), surface, type,
                           skill);
}
