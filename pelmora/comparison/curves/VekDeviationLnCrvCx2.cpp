/*
 * Finds the greatest distance between a curve, within limits, and a line. RunOperator stores the
 * square of that distance with the parameter where it occurs, and GetDistance takes the root on
 * demand. CheckDeviation evaluates the curve again at the stored parameter and compares squares
 * through IsSameDeviation, so it needs a finished run.
 */
#include "pelmora/comparison/VekDeviationLnCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekFarthestPlace.h"
#include "VekLocked.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekDeviationLnCrv, VekGeoOperator)

VekDeviationLnCrvCx2::VekDeviationLnCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathLine& line, VekCurve* curve)
    : VekDeviationLnCrv(factory), line_(line), curve_(curve), configuration_(configuration) {
  if (curve) curve->GetLimits(limits_);
}

// After a run without a result deviation_ is -1; the clamp turns that into 0 instead of NaN, so 0
// alone does not prove that a distance was found.
double VekDeviationLnCrvCx2::GetDistance() const { return std::sqrt(std::max(deviation_, 0.)); }

int VekDeviationLnCrvCx2::RunOperator() {
  // Set first, so that an early return or an interrupted search leaves a value that CheckDeviation
  // refuses.
  deviation_ = -1;
  if (VekReportMissing(curve_) || limits_.IsEmpty()) return 0;
  VekRequireFinite(*this, "VekCrvLimits", limits_, line_.GetOrigin());
  const VekLocked<const VekCurve> lock(curve_);
  const VekTolerance& tolerance = GetModelTolerance();
  const VekFarthestPlace farthest = VekFarthestPlace::Find(
      *curve_, limits_, tolerance, configuration_.Get(), [&](const VekMathFunctionX* const* xyz) {
        CheckInterrupt();
        return std::make_unique<VekFunctionSquareDistLnCrv>(configuration_.Get(), xyz, line_.GetOrigin(),
                                                            line_.GetDirection(), tolerance);
      });
  deviation_ = farthest.square;
  param_ = farthest.param;
  return 0;
}

bool VekDeviationLnCrvCx2::IsSameDeviation(double reference, double other) const {
  // The margin grows with the reference, and SquareScale keeps some margin even for a reference of
  // 0, as when the curve lies on the line.
  const VekTolerance& tolerance = GetModelTolerance();
  // Both are squares of lengths.
  return std::fabs(reference - other) <= (reference + tolerance.SquareScale()) * tolerance.LengthFactor();
}

bool VekDeviationLnCrvCx2::CheckDeviation() const {
  return deviation_ >= 0 && !VekReportMissing(curve_) &&
         IsSameDeviation(deviation_, line_.SquareDistanceTo(curve_->EvalPoint(param_)));
}

VekDeviationLnCrv* VekCreateDeviationLnCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathLine& line, const VekCurve* curve, VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator<VekDeviationLnCrv>(
      new VekDeviationLnCrvCx2(factory, configuration, line, const_cast<VekCurve*>(curve)), skill);
}

VekDeviationLnCrv* CreateDeviationLnCrv(VekGeoFactory* factory, const VekMathLine& line, const VekCurve* curve,
                                        VekSkillValue skill) {
  // Nothing is refused here: without a curve the operator is still made, and its run ends with
  // deviation_ at -1.
  return VekFinishOperator<VekDeviationLnCrv>(
      new VekDeviationLnCrvCx2(factory, nullptr, line, const_cast<VekCurve*>(VekGivenOrNull(curve))), skill);
}
