/*
 * Creates the operators that intersect two curves on one surface, taken whole, between limits or
 * between points on their edges. The overloads of VekCreateIntersection first raise an input error
 * for missing arguments or different surfaces. The overload for points then goes on to
 * VekCreateIntersectionNoCheck, which turns the points into limits. In the end, VekFinishOperator
 * receives the new operator together with the skill.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

namespace {

// The type is the name that the error reports for the missing argument.
template <class Input>
void Require(const Input* input, const char* type) {
  if (VekIsMissing(input)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersectionPCrvPCrv", type);
}

void CheckPCurves(const VekGeoFactory* factory, const VekPCurve* curve1, const VekPCurve* curve2) {
  // These tests must come first, as the curves are used right below. Surfaces are compared by
  // address, so two separate surface objects of equal shape are refused.
  Require(factory, "VekGeoFactory"), Require(curve1, "VekPCurve"), Require(curve2, "VekPCurve");
  if (curve1->GetSurface() != curve2->GetSurface())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPCurve", "VekSurface");
}

}  // namespace

VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekPCurve* curve1, const VekPCurve* curve2, VekSkillValue skill) {
  // Checked before the operator is created, so an input error leaves no operator behind.
  CheckPCurves(factory, curve1, curve2);
  return VekFinishOperator(new VekIntersectionPCrvPCrv(factory, configuration, curve1, curve2), skill);
}

VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekPCurve* curve1, const VekCrvLimits& limits1,
                                               const VekPCurve* curve2, const VekCrvLimits& limits2,
                                               VekSkillValue skill) {
  CheckPCurves(factory, curve1, curve2);
  return VekFinishOperator(new VekIntersectionPCrvPCrv(factory, configuration, curve1, limits1, curve2, limits2),
                           skill);
}

VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1,
                                               const VekPCurve* curve1, const VekPointOnEdgeCurve* start2,
                                               const VekPointOnEdgeCurve* end2, const VekPCurve* curve2,
                                               VekSkillValue skill) {
  CheckPCurves(factory, curve1, curve2);
  // Only presence is tested here; whether a point belongs to its curve shows later, when its
  // parameter is asked for.
  for (const VekPointOnEdgeCurve* point : {start1, end1, start2, end2}) Require(point, "VekPointOnEdgeCurve");
  return VekCreateIntersectionNoCheck(factory, configuration, start1, end1, curve1, start2, end2, curve2, skill);
}

VekIntersectionPCrvPCrv* VekCreateIntersectionNoCheck(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekPointOnEdgeCurve* start1,
                                                      const VekPointOnEdgeCurve* end1, const VekPCurve* curve1,
                                                      const VekPointOnEdgeCurve* start2,
                                                      const VekPointOnEdgeCurve* end2, const VekPCurve* curve2,
                                                      VekSkillValue skill) {
  // Here a missing argument gives a null result instead of an input error. The surfaces of the
  // curves are not compared on this path, so a direct caller must make sure that they are the
  // same.
  if (VekReportMissing(factory, curve1, curve2, start1, end1, start2, end2)) return nullptr;
  const VekPointOnEdgeCurve* points[2][2] = {{start1, end1}, {start2, end2}};
  const VekPCurve* curves[2] = {curve1, curve2};
  VekCrvLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    VekCrvParam ends[2];
    // A point that has no parameter on its curve cannot bound it, so the whole request is refused
    // before an operator exists.
    for (int k = 0; k < 2; ++k)
      if (!points[i][k]->GetParam(curves[i], ends[k]))
        VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPointOnEdgeCurve", "VekPCurve");
    // The operator receives the points of each curve in rising order of parameter. If the start
    // lies at 7 and the end at 3, they change places, and points[i][0] is the one at 3.
    if (ends[1] < ends[0]) std::swap(points[i][0], points[i][1]);
    limits[i] = VekCrvLimits(ends[0], ends[1], 1);
  }
  // The edge curve of each side comes from its given start point, whether or not the points were
  // exchanged above.
  return VekFinishOperator(new VekIntersectionPCrvPCrv(factory, configuration, start1->GetEdgeCurve(), curve1,
                                                       limits[0], start2->GetEdgeCurve(), curve2, limits[1],
                                                       points[0][0], points[0][1], points[1][0], points[1][1]),
                           skill);
}
