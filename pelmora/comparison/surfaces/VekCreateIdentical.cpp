/*
 * Creates the operator that tests whether two surfaces are identical, or returns null when the
 * factory or a surface is missing. The shorter CreateIdentical passes a null configuration, which
 * is accepted here.
 */
#include "VekFactoryTools.h"
#include "pelmora/comparison/VekIdenticalSurSurCx2.h"
#include "pelmora/factories/ComparisonFactories.h"

VekIdenticalSurSur* VekCreateIdentical(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurface* first, const VekSurface* second, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second)) return nullptr;
  return VekFinishOperator(new VekIdenticalSurSurCx2(factory, configuration, first, second), skill);
}

VekIdenticalSurSur* CreateIdentical(VekGeoFactory* factory, const VekSurface* first, const VekSurface* second,
                                    VekSkillValue skill) {
  return VekCreateIdentical(factory, nullptr, first, second, skill);
}
