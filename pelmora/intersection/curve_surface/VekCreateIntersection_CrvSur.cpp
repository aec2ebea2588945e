/*
 * Builds the operator that intersects a curve with a surface. The two public functions pass a null
 * configuration to VekCreateIntersection, which checks its inputs, constructs the operator on the
 * native forms of curve and surface, and lets VekFinishOperator apply the skill.
 */
#include "VekFactoryTools.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

VekIntersectionCrvSur* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekCurve* curve, const VekSurface* surface, VekSkillValue skill) {
  const auto require = [](const auto* input, const char* type) {
    if (VekIsMissing(input)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersectionCrvSur", type);
  };
  // The comma operator keeps this order, so with several inputs missing the curve is reported
  // first. The checks stand before the conversions below, which work on both pointers.
  require(curve, "VekCurve"), require(surface, "VekSurface"), require(factory, "VekGeoFactory");
  return VekFinishOperator(
      new VekIntersectionCrvSurCx2(factory, configuration, VekGeoUtility::VekOzmNativeInterfaceImpl(curve),
                                   VekGeoUtility::VekOzmNativeInterfaceImpl(surface)),
      skill);
}

VekIntersectionCrvSur* CreateIntersection(VekGeoFactory* factory, const VekCurve* curve, const VekSurface* surface,
                                          VekSkillValue skill) {
  return VekCreateIntersection(factory, nullptr, curve, surface, skill);
}

VekIntersectionCrvSur* CreateIntersectionCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                     const VekSurface* surface, VekSkillValue skill) {
  return VekCreateIntersection(factory, nullptr, curve, surface, skill);
}
