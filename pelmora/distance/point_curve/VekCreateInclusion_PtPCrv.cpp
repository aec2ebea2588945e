/*
 * Builds the operators that test a place in surface parameters against a parameter curve within a
 * tolerance. The forms with a configuration report missing input and return null, or construct a
 * VekInclusionPtPCrvCx2 and hand it to VekFinishOperator. The others call them with a null
 * configuration.
 */
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "pelmora/distance/VekInclusionPtPCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"

VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurParam& place, const VekPCurve* curve, double tolerance,
                                       VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  // The address is that of this call's own copy of the tolerance, so it is valid only until the
  // function returns. The operator must not be made to keep the pointer.
  return VekFinishOperator(new VekInclusionPtPCrvCx2(factory, configuration, place, curve, &tolerance), skill);
}

VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurParam& place, const VekPCurve* curve, double tolerance,
                                       const VekCrvLimits& limits, VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator(new VekInclusionPtPCrvCx2(factory, configuration, place, curve, &tolerance, limits), skill);
}

VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurParam& place, const VekEdgeCurve* edgeCurve, const VekPCurve* curve,
                                       double tolerance, VekSkillValue skill) {
  // The edge curve is required here, whereas the form for a point in space passes it on untested.
  if (VekReportMissing(factory, edgeCurve, curve)) return nullptr;
  return VekFinishOperator(new VekInclusionPtPCrvCx2(factory, configuration, place, edgeCurve, curve, &tolerance),
                           skill);
}

VekInclusionPtPCrv* CreateInclusion(VekGeoFactory* factory, const VekSurParam& place, const VekPCurve* curve,
                                    double tolerance, VekSkillValue skill) {
  // The tests of factory and curve, and their reports, come from the overload called.
  return VekCreateInclusion(factory, nullptr, place, curve, tolerance, skill);
}

VekInclusionPtPCrv* CreateInclusion(VekGeoFactory* factory, const VekSurParam& place, const VekEdgeCurve* edgeCurve,
                                    const VekPCurve* curve, double tolerance, VekSkillValue skill) {
  return VekCreateInclusion(factory, nullptr, place, edgeCurve, curve, tolerance, skill);
}
