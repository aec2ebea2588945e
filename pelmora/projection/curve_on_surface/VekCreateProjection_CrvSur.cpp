/*
 * Chooses and builds the operator that projects a curve on a surface. The entry points without a
 * configuration end in VekCreateProjection, which checks the input, fills in missing limits and
 * picks the class by the level of the configuration. VekFinishOperator then gets the new operator
 * together with the requested skill.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekOzmVersionLevels.h"
#include "VekSurface.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/projection/VekProjectionCrvSurCx2.h"

VekProjectionCrvSur* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekCurve* curve, const VekCrvLimits* onCurve, const VekSurface* surface,
                                         const VekSurLimits* onSurface, const VekMathDirection* direction,
                                         VekSkillValue skill) {
  // Both are dereferenced further down. If both are missing, the surface is the one named.
  if (VekIsMissing(curve, surface))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekProjectionCrvSur",
                  VekIsMissing(surface) ? "VekSurface" : "VekCurve");
  auto* const native = const_cast<VekCurve*>(VekGeoUtility::VekOzmNativeInterfaceImpl(curve));
  auto* const onto = const_cast<VekSurface*>(surface);
  // Default limits come from the native curve, because that is the one the operator gets.
  const VekCrvLimits crvLimits = onCurve ? *onCurve : native->GetLimits();
  const VekSurLimits surLimits = onSurface ? *onSurface : surface->GetLimits();
  const short level = GetOzmLevel(configuration, "VekCreateProjection");
  // The level needed for the general operator depends on whether a direction is given, so one
  // configuration can lead to different classes for the two kinds of projection.
  if (level >= (direction ? VekOzmVersionLevel_NewDirectionnalProjection : VekOzmVersionLevel_NewProjectionCrvSur))
    return VekFinishOperator(
        new VekProjectionCrvSurGen(factory, configuration, onto, surLimits, native, crvLimits, direction), skill);
  return VekFinishOperator(new VekProjectionCrvSurCx2(factory, nullptr, onto, surLimits, native, crvLimits, direction),
                           skill);
}

VekProjectionCrvSur* CreateProjection(VekGeoFactory* factory, const VekCurve* curve, const VekCrvLimits* onCurve,
                                      const VekSurface* surface, const VekSurLimits* onSurface,
                                      const VekMathDirection* direction, VekSkillValue skill) {
  return VekCreateProjection(factory, nullptr, curve, onCurve, surface, onSurface, direction, skill);
}

// Callers of this function give no configuration, and get the newest rules.
VekProjectionCrvSur* CreateProjectionCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                 const VekCrvLimits* onCurve, const VekSurface* surface,
                                                 const VekSurLimits* onSurface, const VekMathDirection* direction,
                                                 VekSkillValue skill) {
  // `newest` must be built before the release, since `made` is still used in the call below.
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  const VekConfigurationRef newest(made);
  VekSoftwareConfigurationRelease(made, nullptr);
  return VekCreateProjection(factory, made, curve, onCurve, surface, onSurface, direction, skill);
}
