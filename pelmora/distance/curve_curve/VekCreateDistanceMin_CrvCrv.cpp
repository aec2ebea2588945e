/*
 * Makes the operator for the least distance between two curves. The entry points differ in where
 * the configuration comes from and in whether the curves are first turned into their native
 * interface; each ends in the VekCreateDistanceMin that takes a configuration. That one refuses
 * missing arguments with a null result and lets the skill decide how the new operator is finished.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoUtility.h"

VekDistanceMinCrvCrv* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCurve* curve1, const VekCurve* curve2, VekSkillValue skill) {
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return VekFinishOperator(
      new VekDistanceMinCrvCrvCx2(factory, configuration, const_cast<VekCurve*>(curve1), const_cast<VekCurve*>(curve2)),
      skill);
}

// Without a configuration the operator does not try to settle a small gap by an intersection.
VekDistanceMinCrvCrv* CreateDistanceMin(VekGeoFactory* factory, const VekCurve* curve1, const VekCurve* curve2,
                                        VekSkillValue skill) {
  return VekCreateDistanceMin(factory, nullptr, curve1, curve2, skill);
}

// Callers of this function give no configuration, and get the newest rules.
VekDistanceMinCrvCrv* CreateDistanceMinCrvCrvVORNE(VekGeoFactory* factory, const VekCurve* curve1,
                                                   const VekCurve* curve2, VekSkillValue skill) {
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  const VekConfigurationRef newest(made);
  // The reference from the creation may go only after newest holds its own, else the configuration
  // would be lost before the operator is made.
  VekSoftwareConfigurationRelease(made, nullptr);
  return VekCreateDistanceMin(factory, made, VekGeoUtility::VekOzmNativeInterfaceImpl(curve1),
                              VekGeoUtility::VekOzmNativeInterfaceImpl(curve2), skill);
}

VekDistanceMinCrvCrv* VekCreateDistanceMinCrvCrvVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekCurve* curve1, const VekCurve* curve2,
                                                      VekSkillValue skill) {
  return VekCreateDistanceMin(factory, configuration, VekGeoUtility::VekOzmNativeInterfaceImpl(curve1),
                              VekGeoUtility::VekOzmNativeInterfaceImpl(curve2), skill);
}
