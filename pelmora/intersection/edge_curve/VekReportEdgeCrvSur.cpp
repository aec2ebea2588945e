/*
 * Carries a point from the first curve of an edge curve to the place where the second curve meets
 * the surface. Run maps the parameter across, solves for the meeting from the caller's guess, and
 * keeps either the place or, when curves are wanted, a curve that the base class follows from
 * there. found_ records which of the two it was, and the getters use it to choose between the
 * place stored here and the base class's current curve, so they make sense only after Run.
 */
#include "pelmora/intersection/VekReportEdgeCrvSur.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekMapX.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoTools.h"

VekReportEdgeCrvSur::VekReportEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                         const VekPointOnEdgeCurve* end, VekPCurve* curve1, VekPCurve* curve2,
                                         VekSurface* surface, VekPointOnEdgeCurve* initial, const VekSurParam& guess,
                                         double tolerance)
    : VekIntersectionEdgeCrvSur(factory, configuration, edgeCurve, start, end, curve1, curve2, surface),
      initial_(initial),
      tolerance_(tolerance),
      guess_(guess) {}

VEK_CLASS_RECORD(VekReportEdgeCrvSur, VekIntersectionEdgeCrvSur)

int VekReportEdgeCrvSur::Run() {
  found_ = kNothing;
  output_ = nullptr;
  if (VekReportMissing(factory_, edgeCurve_, surface_, curves_[0], curves_[1], initial_)) return 0;
  Init();
  if (VekReportIf(!maps_[0] || !maps_[1])) return 0;
  VekCrvParam onFirst;
  initial_->GetParam(curves_[0], onFirst);
  // maps_[0] leads from the first curve to the second and maps_[1] back again, as the gap below
  // needs it.
  const VekCrvParam from = curves_[1]->CreateParam(maps_[0]->Eval(onFirst.GetParam()));
  double x[3] = {guess_.GetParamU(), guess_.GetParamV(), from.GetParam()};
  VekMathIntervalND domain(3);
  double low[2], high[2];
  surfaceLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) domain.SetMin(k, low[k]), domain.SetMax(k, high[k]);
  // The span may run backwards when the curves have opposite directions: {5, 2} becomes the
  // interval from 2 to 5.
  domain.SetInterval(2, VekMathInterval(std::min(spans_[1][0], spans_[1][1]), std::max(spans_[1][0], spans_[1][1])));
  // Run returns 0 here as it does on success. That nothing was found shows only in found_, which
  // is still kNothing.
  if (!SolveMeeting(1, domain, x)) return 0;
  onSurface_ = surface_->CreateParam(x[0], x[1]);
  const VekCrvParam to = curves_[1]->CreateParam(x[2]);
  // The gap is measured where the solution lies, from the second curve to the mapped point of the
  // first, and counts as one resolution at least.
  const double gap = std::max(
      VekToleranceOf(factory_).Resolution(),
      curves_[1]->EvalPoint(to).DistanceTo(curves_[0]->EvalPoint(curves_[0]->CreateParam(maps_[1]->Eval(x[2])))));
  // If the old and the new place are confused within the gap and tolerance_, no point is made.
  // output_ then stays null although found_ says kPlace, and no curve is followed.
  if (!VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), from, to, curves_[1], gap + tolerance_, 1))
    output_ = factory_->CreatePointOnEdgeCurve(curves_[1], to, edgeCurve_);
  found_ = kPlace;
  if (output_ && makesCurves_) FollowFromOutput();
  // Comes after the search because that may change found_: once a curve has been followed,
  // initial_ is left as it was.
  if (found_ == kPlace && completesPoint_) initial_->SetParam(curves_[1], to);
  return 0;
}

// The point is temporary, and is removed whether the search ends or throws.
void VekReportEdgeCrvSur::FollowFromOutput() {
  const auto remove = [this](VekPointOnEdgeCurve* point) {
    ForgetPoint(point);
    factory_->Remove(point);
  };
  // output_ is emptied before the search starts, so it never points to the removed point. The base
  // class is made to forget the point before the factory removes it.
  const std::unique_ptr<VekPointOnEdgeCurve, decltype(remove)> start(std::exchange(output_, nullptr), remove);
  found_ = kNothing;
  SetAdditionnalInit(start.get(), onSurface_, VekToleranceOf(factory_), curves_[1]);
  SetDontFindOtherInit();
  RunWithoutInit(VekToleranceOf(factory_));
  found_ = NextCurve() ? kCurve : kPlace;
}

// For a curve, the answer is its last extremity, and the first is dropped.
void VekReportEdgeCrvSur::GetSurParam(VekSurParam& onSurface) {
  VekSurParam first;
  if (found_ == kPlace)
    onSurface = onSurface_;
  else
    GetExtremitiesOnSurface(first, onSurface);
}

VekIntersectionSign VekReportEdgeCrvSur::GetSignature() {
  VekIntersectionSign first = VekIntersectionSignUnset, last = VekIntersectionSignUnset;
  if (found_ != kPlace) GetSignature(first, last);
  return last;
}

// When curves are made, the point was only a temporary start and is gone after Run, so null is
// returned with a trace.
VekPointOnEdgeCurve* VekReportEdgeCrvSur::GetOuputPointOnEdgeCurve() const {
  if (makesCurves_)
    VekGetDebugTrace() << "Pb, VekReportEdgeCrvSur::GetOuputPointOnEdgeCurve can be only be called\n"
                          "when SetNoMergedCurveCreation has been called\n";
  return makesCurves_ ? nullptr : output_;
}

VekReportEdgeCrvSur* VekCreateReportCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                           const VekPointOnEdgeCurve* end, const VekPCurve* curve1,
                                           const VekPCurve* curve2, const VekSurface* surface,
                                           const VekPointOnEdgeCurve* initial, const VekSurParam& guess,
                                           double tolerance) {
  if (VekReportMissing(factory, edgeCurve)) return nullptr;
  return new VekReportEdgeCrvSur(factory, configuration, const_cast<VekEdgeCurve*>(edgeCurve), VekGivenOrNull(start),
                                 VekGivenOrNull(end), const_cast<VekPCurve*>(VekGivenOrNull(curve1)),
                                 const_cast<VekPCurve*>(VekGivenOrNull(curve2)),
                                 const_cast<VekSurface*>(VekGivenOrNull(surface)),
                                 const_cast<VekPointOnEdgeCurve*>(VekGivenOrNull(initial)), guess, tolerance);
}
