/*
 * Creates the operator that compares two surfaces for confusion within the given tolerance,
 * passing loop sizes, curves, edges and limits straight through. Nothing is allocated until the
 * inputs have been checked, and a missing factory or surface yields null.
 */
#include "VekFactoryTools.h"
#include "VekReportIf.h"
#include "pelmora/comparison/VekConfusionSurSurImp.h"
#include "pelmora/factories/ComparisonFactories.h"

VekConfusionSurSur* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurface* surface1, const VekSurface* surface2,
                                       const VekRawCollint& loopSizes, const VekListPtrVekPCurve& pcurves1,
                                       const VekListPtrVekPCurve& pcurves2, const VekListPtrVekEdgeCurve& edges,
                                       const VekListPtrVekCrvLimits& limits, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, surface1, surface2)) return nullptr;
  // Unlike the factories for identical surfaces, this one insists on a configuration.
  if (VekReportIf(!configuration)) return nullptr;
  return VekFinishOperator(new VekConfusionSurSurImp(factory, configuration, surface1, surface2, loopSizes, pcurves1,
                                                     pcurves2, edges, limits, tolerance),
                           skill);
}
