/*
 * Builds the operator that intersects two curves, for callers with or without a configuration. Two
 * of the entry points lead to the first, which refuses missing curves, passes both through their
 * native interface and hands the new operator with the skill value to a common finishing step.
 * They differ in the configuration they pass on: null, or one made for the call.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

VekIntersectionCrvCrv* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekCurve* curve1, const VekCurve* curve2, VekSkillValue skill) {
  // Stands before the conversions, so that neither of them gets a null curve.
  if (VekIsMissing(curve1, curve2)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekCurve");
  return VekFinishOperator(
      new VekIntersectionCrvCrvCx2(factory, configuration, VekGeoUtility::VekOzmNativeInterfaceImpl(curve1),
                                   VekGeoUtility::VekOzmNativeInterfaceImpl(curve2)),
      skill);
}

VekIntersectionCrvCrv* CreateIntersection(VekGeoFactory* factory, const VekCurve* curve1, const VekCurve* curve2,
                                          VekSkillValue skill) {
  return VekCreateIntersection(factory, nullptr, curve1, curve2, skill);
}

// Callers of this function give no configuration, and get the newest rules.
VekIntersectionCrvCrv* CreateIntersectionCrvCrvVORNE(VekGeoFactory* factory, const VekCurve* curve1,
                                                     const VekCurve* curve2, VekSkillValue skill) {
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  // Holds the configuration before the creator's own hold is released: `made` is still used in the
  // call below.
  const VekConfigurationRef newest(made);
  VekSoftwareConfigurationRelease(made, nullptr);
  return VekCreateIntersection(factory, made, curve1, curve2, skill);
}
