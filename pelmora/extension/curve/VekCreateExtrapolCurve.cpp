/*
 * Builds an extrapolation operator for a curve and passes it with a skill to VekFinishOperator;
 * the second function first turns a curve side into a signed direction.
 */
#include "VekFactoryTools.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/factories/ExtensionFactories.h"

VekExtrapolCurve* CreateExtrapolation(VekGeoFactory* factory, const VekCurve* curve, const VekCrvParam& from,
                                      double length, VekSkillValue skill, short direction,
                                      VekSoftwareConfiguration* configuration) {
  return VekFinishOperator(
      new VekExtrapolCurve(factory, const_cast<VekCurve*>(curve), from, length, direction, configuration), skill);
}

VekExtrapolCurve* VekCreateExtrapolation(VekGeoFactory* factory, const VekCurve* curve, const VekCrvParam& from,
                                         double length, VekCrvSide side, VekSoftwareConfiguration* configuration) {
  // The high side becomes 1 and any other side -1, so the operator's direction 0, which lets it
  // choose the nearer end itself, cannot arise from here.
  return CreateExtrapolation(factory, curve, from, length, VekSkillUnrun, side == VekCrvSideHigh ? 1 : -1,
                             configuration);
}
