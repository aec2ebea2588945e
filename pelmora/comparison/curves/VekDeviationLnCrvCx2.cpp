#include "pelmora/comparison/VekDeviationLnCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionX.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekSearchAttributes.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekLockedCurves.h"

VekDeviationLnCrvCx2::VekDeviationLnCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathLine& line, VekCurve* curve)
    : VekDeviationLnCrv(factory), line_(line), curve_(curve), configuration_(configuration) {
  if (curve) curve->GetLimits(limits_);
}

double VekDeviationLnCrvCx2::GetDistance() const { return std::sqrt(std::max(deviation_, 0.)); }

int VekDeviationLnCrvCx2::RunOperator() {
  deviation_ = -1;
  if (VekReportMissing(curve_) || limits_.IsEmpty()) return 0;
  const VekLockedCurves lock(curve_, this);
  const VekTolerance& tolerance = VekToleranceOf(GetFactory());
  VekMathAttrString best(AttrFunctionXAbsoluteExtremum);
  VekSearchAttributes search(tolerance, 2);
  search.list.AddAttribute(best);
  double low, high;
  int firstArc, lastArc;
  limits_.GetLocalExtremities(low, high, firstArc, lastArc);
  for (int arc = firstArc; arc <= lastArc; ++arc) {
    CheckInterrupt(arc - firstArc, lastArc - firstArc + 1);
    VekCrvLimits span;
    curve_->GetInternalArcLimits(arc, span);
    const double from = arc == firstArc ? low : span.GetLow().GetLocalParam();
    const double to = arc == lastArc ? high : span.GetHigh().GetLocalParam();
    const VekMathFunctionX* xyz[3];
    curve_->GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
    const VekFunctionSquareDistLnCrv distance(configuration_.Get(), xyz, line_.GetOrigin(), line_.GetDirection(),
                                              tolerance);
    const auto take = [&](double local) {
      const double value = distance.Eval(local);
      if (value <= deviation_) return;
      deviation_ = value;
      curve_->CreateParam(local, arc, param_);
    };
    VekMathSetOfPointsND maxima(1);
    const VekMathDiagnostic end =
        MaximizeFunctionX(distance, VekMathInterval(from, to), maxima, &search.list, configuration_.Get());
    take(end != VekMathNoConvergence && maxima.GetNumberOfPoints() > 0 ? maxima[0][0] : from);
  }
  return 0;
}

bool VekDeviationLnCrvCx2::IsSameDeviation(double reference, double other) const {
  const VekTolerance& tolerance = VekToleranceOf(GetFactory());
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
  return VekFinishOperator<VekDeviationLnCrv>(
      new VekDeviationLnCrvCx2(factory, nullptr, line, const_cast<VekCurve*>(VekGivenOrNull(curve))), skill);
}
