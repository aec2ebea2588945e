/*
 * Creates the operator that computes on a pair of curves, through two entry points that differ in
 * how they treat their input. The first reports a missing factory or curve and returns null; the
 * second puts the curves through VekGivenOrNull, uses no configuration and passes the skill value
 * to VekFinishOperator.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "pelmora/comparison/VekEdgeCurveComputationCx2.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekEdgeCurveComputation* VekCreateEdgeCurveComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekCurve* curve1, const VekCurve* curve2) {
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return new VekEdgeCurveComputationCx2(factory, configuration, const_cast<VekCurve*>(curve1),
                                        const_cast<VekCurve*>(curve2));
}

VekEdgeCurveComputation* CreateEdgeCurveComputation(VekGeoFactory* factory, const VekCurve* curve1,
                                                    const VekCurve* curve2, VekSkillValue skill) {
  return VekFinishOperator<VekEdgeCurveComputation>(
      new VekEdgeCurveComputationCx2(factory, nullptr, const_cast<VekCurve*>(VekGivenOrNull(curve1)),
                                     const_cast<VekCurve*>(VekGivenOrNull(curve2))),
      skill);
}
