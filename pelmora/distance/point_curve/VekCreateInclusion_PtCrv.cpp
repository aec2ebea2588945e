/*
 * Builds the operators that test a point against a curve within a tolerance. Each way ends in a
 * VekInclusionPtCrvImp handed to VekFinishOperator with the skill value. The forms differ in their
 * answer to missing input: some report it, others just return null. Those without a configuration
 * pass null in its place and otherwise behave like the overload they call.
 */
#include "VekFactoryTools.h"
#include "VekPoint.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/factories/DistanceFactories.h"

VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekMathPoint& point, const VekCurve* curve, double tolerance,
                                      VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator(new VekInclusionPtCrvImp(factory, configuration, point, curve, tolerance), skill);
}

// The same as the form above, except that the caller's limits are handed to the operator as well.
VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekMathPoint& point, const VekCurve* curve, double tolerance,
                                      const VekCrvLimits& limits, VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator(new VekInclusionPtCrvImp(factory, configuration, point, curve, tolerance, limits), skill);
}

// The next two return null for a missing curve or point without a fault, because callers try with what they have.

VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekMathPoint& point, const VekEdgeCurve* edgeCurve, const VekCurve* curve,
                                      double tolerance, VekSkillValue skill) {
  // The curve alone decides here. Factory and edgeCurve reach the operator untested, so they are
  // the caller's to check.
  if (VekIsMissing(curve)) return nullptr;
  return VekFinishOperator(new VekInclusionPtCrvImp(factory, configuration, point, edgeCurve, curve, tolerance), skill);
}

VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekPoint* point, const VekCurve* curve, double tolerance,
                                      VekSkillValue skill) {
  // The point must be tested before GetMathPoint is called on it; the factory is not tested.
  if (VekIsMissing(curve, point)) return nullptr;
  return VekFinishOperator(new VekInclusionPtCrvImp(factory, configuration, point->GetMathPoint(), curve, tolerance),
                           skill);
}

VekInclusionPtCrv* CreateInclusion(VekGeoFactory* factory, const VekMathPoint& point, const VekEdgeCurve* edgeCurve,
                                   const VekCurve* curve, double tolerance, VekSkillValue skill) {
  // Inherits the quiet null for a missing curve from the overload it calls.
  return VekCreateInclusion(factory, nullptr, point, edgeCurve, curve, tolerance, skill);
}

VekInclusionPtCrv* CreateInclusion(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                   double tolerance, VekSkillValue skill) {
  // Passes the point on as a pointer, so that a missing one is caught by the overload and not
  // dereferenced here.
  return VekCreateInclusion(factory, nullptr, point, curve, tolerance, skill);
}
