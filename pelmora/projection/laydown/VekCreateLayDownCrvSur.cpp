
/*
 * Creates the operators that lay curves down on surfaces, for one curve and one surface or for
 * lists of them. Each form without a configuration makes a fresh one and calls the form that takes
 * it. There the input is checked before anything is constructed, and null is returned where some
 * is missing; otherwise VekFinishOperator gets the new operator together with the skill.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMultiSurface.h"
#include "VekSurface.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekLayDownCrvSurCx2.h"

namespace {

// The forms without configuration run the newest rules here.
VekConfigurationRef MakeNewestRules() {
  // `kept` takes hold of the configuration before the pointer from its creation is released; the
  // other order could leave nothing to hold.
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  VekConfigurationRef kept(made);
  VekSoftwareConfigurationRelease(made, nullptr);
  return kept;
}

}  // namespace

VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekCurve* curve, const VekCrvLimits& onCurve, const VekSurface* surface,
                                         const VekSurLimits& onSurface, VekSkillValue skill) {
  if (VekReportMissing(factory, curve, surface)) return nullptr;
  return VekFinishOperator(new VekLayDownCrvSurCx2(factory, configuration, const_cast<VekCurve*>(curve), onCurve,
                                                   const_cast<VekSurface*>(surface), onSurface),
                           skill);
}

VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory* factory, const VekCurve* curve, const VekCrvLimits& onCurve,
                                      const VekSurface* surface, const VekSurLimits& onSurface, VekSkillValue skill) {
  // The temporary reference lives until the end of this statement, so it holds the configuration
  // during the whole call, but no longer.
  return VekCreateLayDownCrvSur(factory, MakeNewestRules().Get(), curve, onCurve, surface, onSurface, skill);
}

VekLayDownCrvSur* VekCreateLayDownCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekListPtrVekCurve* curves, VekMultiSurface* surfaces,
                                         VekSkillValue skill) {
  if (VekReportMissing(factory) || !curves || !surfaces) {
    // Reached with a factory only if a list is null: a null factory is left to VekReportMissing.
    if (factory) VekOzmnull();
    return nullptr;
  }
  return VekFinishOperator(new VekLayDownCrvSurCx2(factory, configuration, curves, surfaces), skill);
}

VekLayDownCrvSur* CreateLayDownCrvSur(VekGeoFactory* factory, const VekListPtrVekCurve* curves,
                                      VekMultiSurface* surfaces, VekSkillValue skill) {
  return VekCreateLayDownCrvSur(factory, MakeNewestRules().Get(), curves, surfaces, skill);
}
