/*
 * Creates the operator that compares two limited curves under a given tolerance, after checking
 * that the factory and both curves are there.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"

VekTryConfusionCrvCrv* VekCreateTryConfusionCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekCurve* curve1, const VekCrvLimits& limits1,
                                                   const VekCurve* curve2, const VekCrvLimits& limits2,
                                                   double tolerance) {
  // A missing argument yields null instead of an operator, so callers have to test the result.
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return new VekTryConfusionCrvCrv(factory, configuration, const_cast<VekCurve*>(curve1), limits1,
                                   const_cast<VekCurve*>(curve2), limits2, tolerance);
}
