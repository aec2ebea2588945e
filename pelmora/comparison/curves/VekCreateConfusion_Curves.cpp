/*
 * Builds the operators that compare two curve stretches; every form ends in a
 * VekConfusionCrvCrvCx2. The forms that take points go through one of the two Make helpers, which
 * also pass the new operator and the skill to VekFinishOperator, while the form that takes
 * parameters returns the operator directly. Points on edge curves are first turned into parameters
 * of the given curves, so these points and curves must be checked for null before Make is called.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// Hands the points on as they are, without a check of its own.
VekConfusionCrvCrv* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnCurve* start1,
                         const VekPointOnCurve* end1, const VekPointOnCurve* start2, const VekPointOnCurve* end2,
                         double tolerance, VekSkillValue skill) {
  return VekFinishOperator(new VekConfusionCrvCrvCx2(factory, configuration, start1, end1, start2, end2, tolerance),
                           skill);
}

// The curve has to be named because the point is asked for its parameter on just this curve. A
// point that has none there raises an input error instead of returning an unset parameter.
VekCrvParam GetParamOn(const VekCurve* curve, const VekPointOnEdgeCurve* point) {
  VekCrvParam param;
  if (!point->GetParam(curve, param))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPointOnEdgeCurve", "VekCurve");
  return param;
}

// The end points contribute nothing but their parameters; the edge curves come from the start
// points. All parameters are found before the constructor runs, so a point that does not fit its
// curve stops the creation.
VekConfusionCrvCrv* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                         const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1, const VekCurve* curve1,
                         const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2, const VekCurve* curve2,
                         double tolerance, VekSkillValue skill) {
  return VekFinishOperator(
      new VekConfusionCrvCrvCx2(factory, configuration, curve1, curve2, tolerance, GetParamOn(curve1, start1),
                                GetParamOn(curve1, end1), GetParamOn(curve2, start2), GetParamOn(curve2, end2),
                                start1->GetEdgeCurve(), start2->GetEdgeCurve()),
      skill);
}

}  // namespace

// Takes no skill: the caller gets the operator unfinished and drives it, as RunGeneral does with
// FillParamMapping and Propagate. The edge curves are left out of the null check, so they may be
// absent.
VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekCurve* curve1, const VekCurve* curve2, double tolerance,
                                       const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                                       const VekCrvParam& end2, const VekEdgeCurve* edgeCurve1,
                                       const VekEdgeCurve* edgeCurve2) {
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return new VekConfusionCrvCrvCx2(factory, configuration, curve1, curve2, tolerance, start1, end1, start2, end2,
                                   edgeCurve1, edgeCurve2);
}

VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekPointOnCurve* start1, const VekPointOnCurve* end1,
                                       const VekPointOnCurve* start2, const VekPointOnCurve* end2, double tolerance,
                                       VekSkillValue skill) {
  // With a configuration given, a missing factory or point ends in null before an operator exists.
  if (VekReportMissing(factory, start1, end1, start2, end2)) return nullptr;
  return Make(factory, configuration, start1, end1, start2, end2, tolerance, skill);
}

// The forms without configuration need no factory, either. Then the default tolerance is used.

VekConfusionCrvCrv* CreateConfusion(VekGeoFactory* factory, const VekPointOnCurve* start1, const VekPointOnCurve* end1,
                                    const VekPointOnCurve* start2, const VekPointOnCurve* end2, double tolerance,
                                    VekSkillValue skill) {
  // Has no early return for missing points: each goes through VekGivenOrNull on its way to Make.
  return Make(factory, nullptr, VekGivenOrNull(start1), VekGivenOrNull(end1), VekGivenOrNull(start2),
              VekGivenOrNull(end2), tolerance, skill);
}

VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1,
                                       const VekCurve* curve1, const VekPointOnEdgeCurve* start2,
                                       const VekPointOnEdgeCurve* end2, const VekCurve* curve2, double tolerance,
                                       VekSkillValue skill) {
  // Must come before Make, which calls methods on all four points and reads the edge curves from
  // the start points.
  if (VekReportMissing(factory, start1, end1, start2, end2, curve1, curve2)) return nullptr;
  return Make(factory, configuration, start1, end1, curve1, start2, end2, curve2, tolerance, skill);
}

VekConfusionCrvCrv* CreateConfusion(VekGeoFactory* factory, const VekPointOnEdgeCurve* start1,
                                    const VekPointOnEdgeCurve* end1, const VekCurve* curve1,
                                    const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2,
                                    const VekCurve* curve2, double tolerance, VekSkillValue skill) {
  // The factory is left out of this check and passed on as it is, but points and curves remain
  // required, since the parameters are computed from them at once.
  if (VekReportMissing(start1, end1, start2, end2, curve1, curve2)) return nullptr;
  return Make(factory, nullptr, start1, end1, curve1, start2, end2, curve2, tolerance, skill);
}
