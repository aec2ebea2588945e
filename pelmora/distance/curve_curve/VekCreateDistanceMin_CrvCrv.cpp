#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"

VekDistanceMinCrvCrv* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCurve* curve1, const VekCurve* curve2, VekSkillValue skill) {
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return VekFinishOperator(
      new VekDistanceMinCrvCrvCx2(factory, configuration, const_cast<VekCurve*>(curve1), const_cast<VekCurve*>(curve2)),
      skill);
}

VekDistanceMinCrvCrv* CreateDistanceMin(VekGeoFactory* factory, const VekCurve* curve1, const VekCurve* curve2,
                                        VekSkillValue skill) {
  return VekCreateDistanceMin(factory, nullptr, curve1, curve2, skill);
}
