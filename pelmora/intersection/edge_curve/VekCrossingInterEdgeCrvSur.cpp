/*
 * Intersects a bounded part of an edge curve with a surface and reports the results for the curves
 * behind the edge as well. RunOperator intersects the edge curve as a whole, then hands isolated
 * solutions to AddCrossing, which solves again on the member curves, and common parts to
 * AddStretch. The per-curve results of a crossing run parallel to curves_, which the constructor
 * fills once. Results are read through two cursors that stand before the first entry after a run,
 * so NextPoint or NextCurve has to come before the getters.
 */
#include "pelmora/intersection/VekCrossingInterEdgeCrvSur.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekFootOnSurface.h"
#include "VekMathIntervalND.h"
#include "VekMeetingSystem.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekResultCursor.h"
#include "VekToleranceOf.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

// The geometry is kept by pointer and nothing is computed yet. The tolerance starts as the
// resolution that belongs to the factory, until SetTolerance replaces it.
VekCrossingInterEdgeCrvSur::VekCrossingInterEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start,
                                                       VekPointOnEdgeCurve* end, VekSurface* surface,
                                                       const VekSurLimits& limits)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edgeCurve_(edgeCurve),
      ends_{start, end},
      surface_(surface),
      limits_(limits),
      tolerance_(VekToleranceOf(factory).Resolution()) {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  // A null edge curve leaves curves_ empty instead of being iterated; RunOperator then reports it
  // as missing and returns 0.
  if (!VekIsGiven(edgeCurve)) return;
  // The order found here is the index into onSurface and onCurves of a crossing, and also the
  // order in which a record stores them.
  VekEdgeCurveIterator members(edgeCurve);
  while (VekCurve* const curve = members.Next()) curves_.push_back(curve);
}

VEK_CLASS_RECORD(VekCrossingInterEdgeCrvSur, VekGeoOperator)

void VekCrossingInterEdgeCrvSur::SetTolerance(double tolerance) {
  // The factory's maximum resolution is an upper bound: with a maximum of 0.1, a request for 0.5
  // gives 0.1. Without a factory the value is taken as it is.
  tolerance_ = GetFactory() ? std::min(tolerance, GetFactory()->GetMaxResolution()) : tolerance;
}

// Returns 0 when an input is missing and 1 after a run. Old results are dropped before the inputs
// are checked, so a failed call does not leave those of an earlier one.
int VekCrossingInterEdgeCrvSur::RunOperator() {
  crossings_.clear(), stretches_.clear();
  currentCrossing_ = currentStretch_ = -1;
  isMixed_ = isTotal_ = false;
  if (VekReportMissing(GetFactory(), surface_, edgeCurve_, ends_[0], ends_[1])) return 0;
  VekCrvParam range[2];
  for (int i = 0; i < 2; ++i) ends_[i]->GetParam(range[i]);
  double tolerance = tolerance_;
  // With a single curve there are no two curves that could lie apart, so the gap is computed only
  // from two on.
  if (usesGap_ && curves_.size() > 1) {
    const int level = GetOzmLevel(configuration_.Get(), "VekCrossingInterEdgeCrvSur::RunOperator");
    // Below this level the quality operator gets no configuration, though the gap is still
    // computed.
    const bool tells = level >= VekOzmVersionLevel_AllOzm_DeploySoftwareConfig_VekEdgeCurveQuality;
    VekEdgeCurveQuality quality(GetFactory(), tells ? configuration_.Get() : nullptr, edgeCurve_, ends_[0], ends_[1], 0,
                                nullptr);
    // The gap can only widen the tolerance: 0.001 with a gap of 0.02 gives 0.02. The result stays
    // local; tolerance_ is unchanged and still decides in AddCrossing and AddStretch whether
    // something lies at an end.
    tolerance = std::max(tolerance, quality.ComputeGlobalMaxGap(nullptr, nullptr, 0));
  }
  // Created without being run, since the limits, the tolerance and the options below must be set
  // before Run.
  const std::unique_ptr<VekIntersectionCrvSur> meeting(VekCreateIntersection(
      GetFactory(), configuration_.Get(), static_cast<const VekCurve*>(edgeCurve_), surface_, VekSkillUnrun));
  meeting->SetCurveLimits(VekCrvLimits(range[0], range[1], 1));
  meeting->SetSurfaceLimits(limits_);
  meeting->SetTolerance(tolerance);
  meeting->SetExpensiveSurface();
  if (!findsAllConfusions_) meeting->UnsetConfusionBetweenZeros();
  meeting->SetBorderSolutions(findsBorders_);
  meeting->SetNoPointAtConfusionExtremity(1);
  if (treatsMixed_) meeting->SetMixedSolutionsTreatment();
  meeting->Run();
  isMixed_ = meeting->IsMixedSolution();
  try {
    for (meeting->BeginningPoint(); meeting->NextPoint();) AddCrossing(*meeting, tolerance);
  } catch (...) {  // some crossings would look like all of them
    // Points created for this run are removed from the factory again. A crossing may also hold one
    // of the given ends, which belongs to the input and must stay.
    for (const Crossing& crossing : crossings_)
      if (crossing.point != ends_[0] && crossing.point != ends_[1]) GetFactory()->Remove(crossing.point);
    crossings_.clear();
    throw;
  }
  for (meeting->BeginningCurve(); meeting->NextCurve();) AddStretch(*meeting);
  return 1;
}

// Turns one solution on the edge curve into a crossing with a place and a parameter for each
// member curve. It creates a new point on the edge curve, reuses a given end, or records nothing
// if a touching solution proves too far from a curve.
void VekCrossingInterEdgeCrvSur::AddCrossing(const VekIntersectionCrvSur& meeting, double tolerance) {
  constexpr double kFlattest = 100;  // tolerances that a crossing may lie aside on another curve
  const VekTolerance& model = GetModelTolerance();
  const VekCrvParam onEdge = meeting.GetCurveParam();
  const VekSurParam place = meeting.GetSurfaceParam();
  const VekMathPoint point = surface_->EvalPoint(place);
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  Crossing crossing;
  crossing.sign = meeting.GetPointSign();
  // Where the edge only touches the surface no curve has a crossing of its own, and each stays within the gap of the
  // edge. When one does not, the surface passes beside the edge.
  const bool isTouching = crossing.sign == VekIntersectionSignUnknown;
  // With a tolerance and a resolution of 0.001 each, reach is 0.002. A touching solution may then
  // lie 0.002 away, a real crossing up to 0.1, because at a flat angle a small gap between curves
  // moves the crossing far along the surface.
  const double reach = tolerance + model.Resolution(), farthest = isTouching ? reach : kFlattest * tolerance;
  std::vector<VekCurve*> solved;
  std::vector<VekCrvParam> params;
  VekPointOnEdgeCurve* end = nullptr;
  for (VekCurve* const curve : curves_) {
    VekCrvParam at, range[2];
    // The parameter on the edge curve is carried over to this member curve, where it serves as the
    // start value for the solver.
    edgeCurve_->GetEquivalentParam(onEdge, edgeCurve_, curve, at);
    for (int i = 0; i < 2; ++i) ends_[i]->GetParam(curve, range[i]);
    // The three unknowns are u and v on the surface and the parameter on the curve, each bounded
    // by the surface limits or by the two ends.
    VekMathIntervalND domain(3);
    for (int k = 0; k < 2; ++k) domain.SetMin(k, low[k]), domain.SetMax(k, high[k]);
    // A member curve may run against the edge curve, so the bounds are sorted first: ends at 8 and
    // 3 give the interval from 3 to 8.
    domain.SetInterval(
        2, VekMathInterval(std::min(range[0], range[1]).GetParam(), std::max(range[0], range[1]).GetParam()));
    double x[3] = {place.GetParamU(), place.GetParamV(), at.GetParam()};
    // The solver can converge to another crossing of the same curve, so a solution counts only if
    // it lies near the point found for the whole edge.
    const bool isSolved = VekMeetingSystem(configuration_.Get(), *surface_, *curve, model).Solve(domain, x) &&
                          surface_->EvalPoint(surface_->CreateParam(x[0], x[1])).DistanceTo(point) <= farthest;
    // A rejected attempt may have changed x, so u and v go back to the place found for the edge.
    // The third value needs no reset, as at is used instead of it.
    if (!isSolved) place.GetParams(x[0], x[1]);
    // Leaving here drops the whole crossing. No point has been created yet, so there is nothing to
    // remove from the factory.
    if (!isSolved && isTouching &&
        VekFootOnSurface(configuration_.Get(), *surface_, curve->EvalPoint(at), model, low, high, x) > reach)
      return;
    // Stored for unsolved curves too, with the fallback values; otherwise the indices would no
    // longer agree with curves_.
    crossing.onSurface.push_back(surface_->CreateParam(x[0], x[1]));
    crossing.onCurves.push_back(isSolved ? curve->CreateParam(x[2]) : at);
    if (!isSolved) continue;
    solved.push_back(curve), params.push_back(crossing.onCurves.back());
    // This test uses tolerance_ and not the widened tolerance. A match on a later curve replaces
    // an earlier one, and a curve without a match leaves end as it was.
    for (int i = 1; i >= 0 && adjustsEnds_; --i)  // the start goes before the end
      if (VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), params.back(), range[i], curve, tolerance_,
                                       0))
        end = ends_[i];
  }
  // No member curve has a crossing of its own, so the point is defined by the parameter on the
  // edge curve alone.
  if (solved.empty()) {
    crossing.point = GetFactory()->CreatePointOnEdgeCurve(edgeCurve_, onEdge, edgeCurve_);
  } else if (end) {
    // The given end is reused and nothing is created, which is why the cleanup in RunOperator
    // compares with ends_.
    crossing.point = end;
  } else {
    TakeReference(solved, params);
    crossing.point =
        GetFactory()->CreatePointOnEdgeCurve(static_cast<int>(solved.size()), solved.data(), params.data(), edgeCurve_);
  }
  crossings_.push_back(std::move(crossing));
}

// Where the reference curve is an edge curve itself, the point is reported for it, too.
void VekCrossingInterEdgeCrvSur::TakeReference(std::vector<VekCurve*>& curves, std::vector<VekCrvParam>& params) const {
  const int level = GetOzmLevel(configuration_.Get(), "");
  VekCurve* const reference = edgeCurve_->GetRefCurve();
  // Below this level the lists stay as they are, so older configurations keep their results.
  if (level < VekOzmVersionLevel_RefCrvInCrossingInter || !reference->IsATypeOf(VekEdgeCurve::kType)) return;
  // Edge curves can be nested, so the reference is followed down until it is a curve of another
  // type.
  const VekCurve* inner = reference;
  while (inner->IsATypeOf(VekEdgeCurve::kType)) inner = static_cast<const VekEdgeCurve*>(inner)->GetRefCurve();
  const auto found = std::ranges::find(curves, inner);
  // The innermost curve must be among the solved ones, since its parameter is the source for the
  // conversion, and the reference must not be listed twice. Example: for curves A and B and a
  // reference E built on A, params[0] is converted from A to E and the list becomes A, B, E.
  if (found == curves.end() || std::ranges::find(curves, reference) != curves.end()) return;
  VekCrvParam param;
  // A result other than 0 means that there is no equivalent parameter, and both lists stay
  // unchanged.
  if (edgeCurve_->GetEquivalentParam(params[static_cast<size_t>(found - curves.begin())], inner, reference, param) != 0)
    return;
  curves.push_back(reference), params.push_back(param);
}

// Records a part of the edge curve that lies on the surface, with its limits as points on the new
// edge curve, as points on the given one and as places on the surface.
void VekCrossingInterEdgeCrvSur::AddStretch(VekIntersectionCrvSur& meeting) {
  Stretch stretch;
  stretch.edgeCurve = meeting.GetEdgeCurve();
  stretch.onSurface = meeting.GetPCurve();
  if (!stretch.edgeCurve) return;
  if (!stretch.onSurface) return VekOzmnull();
  // Assumed true until one of the two limits turns out not to lie at a given end.
  isTotal_ = true;
  const VekCrvParam params[2] = {stretch.edgeCurve->GetStartLimit(), stretch.edgeCurve->GetEndLimit()};
  const VekTolerance& tolerance = GetModelTolerance();
  for (int i = 0; i < 2; ++i) {
    stretch.ends[i] = GetFactory()->CreatePointOnEdgeCurve(stretch.edgeCurve, params[i], stretch.edgeCurve);
    // The limit is expressed on the given edge curve. If the equivalent parameter cannot be had,
    // the 3D point is inverted on that curve instead.
    VekCrvParam onEdge, onSurface;
    // The edge curve that was given, or the curve behind it, belongs to the new one.
    if (stretch.edgeCurve == edgeCurve_)
      onEdge = params[i];
    else if (stretch.edgeCurve->GetEquivalentParam(params[i], stretch.edgeCurve, edgeCurve_, onEdge) != 0)
      edgeCurve_->InvertPoint(stretch.edgeCurve->EvalPoint(params[i]), onEdge);
    const VekMathPoint point = edgeCurve_->EvalPoint(onEdge);
    bool isAtEnd = false;
    for (VekPointOnEdgeCurve* const end : ends_) {
      VekCrvParam param;
      end->GetParam(param);
      // The margin grows with the parameter: for onEdge 9, a scale of 1 and a relative epsilon of
      // 0.01 it is (9 + 1) * 0.01 = 0.1.
      const bool isSame =
          std::fabs(param - onEdge) <= (std::fabs(onEdge.GetParam()) + tolerance.Scale()) * tolerance.RelativeEpsilon();
      // Only an equal parameter makes a given end the related point, and the start wins if both
      // ends match.
      if (isSame && !stretch.related[i]) stretch.related[i] = end;
      // Being at an end is the wider test: nearness in space within tolerance_ is enough. Such a
      // limit keeps the stretch total but still gets a related point of its own below, unless a
      // parameter matched.
      isAtEnd = isAtEnd || isSame || point.DistanceTo(edgeCurve_->EvalPoint(param)) <= tolerance_;
    }
    if (!stretch.related[i]) stretch.related[i] = GetFactory()->CreatePointOnEdgeCurve(edgeCurve_, onEdge, edgeCurve_);
    if (!isAtEnd) isTotal_ = false;
    // The way to the surface goes through the curve on it: first the limit's parameter on that
    // curve, then u and v at this parameter.
    stretch.edgeCurve->GetEquivalentParam(params[i], stretch.edgeCurve, stretch.onSurface, onSurface);
    stretch.onSurface->GetSurParam(onSurface, stretch.places[i]);
  }
  stretches_.push_back(stretch);
}

// --- Results

bool VekCrossingInterEdgeCrvSur::NextPoint() { return VekGoOn(currentCrossing_, static_cast<int>(crossings_.size())); }

bool VekCrossingInterEdgeCrvSur::NextCurve() { return VekGoOn(currentStretch_, GetNumberOfCurves()); }

// Shared by the point getters. The name passed in tells which getter was called without a current
// crossing, and NextPoint is the call that has to come first.
const VekCrossingInterEdgeCrvSur::Crossing& VekCrossingInterEdgeCrvSur::GetCrossing(const char* method) const {
  return VekGetCurrent(crossings_, currentCrossing_, "NextPoint", method);
}

// The stretch itself is not used; the call is made for the cursor check inside GetStretch.
void VekCrossingInterEdgeCrvSur::CheckIndexConfusion(const char* methodName) const { GetStretch(methodName); }

const VekCrossingInterEdgeCrvSur::Stretch& VekCrossingInterEdgeCrvSur::GetStretch(const char* method) const {
  return VekGetCurrent(stretches_, currentStretch_, "NextConfusion", method);
}

VekPointOnEdgeCurve* VekCrossingInterEdgeCrvSur::GetPointOnEdgeCurve() const {
  return GetCrossing("GetPointOnEdgeCurve").point;
}

VekIntersectionSign VekCrossingInterEdgeCrvSur::GetSignature() const {
  return static_cast<VekIntersectionSign>(GetCrossing("GetSignature").sign);
}

// For a curve that is not in curves_ both outputs keep the values they had on entry. The curve
// parameter is optional and may be null.
void VekCrossingInterEdgeCrvSur::GetSurParam(const VekCurve* curve, VekSurParam& onSurface,
                                             VekCrvParam* onCurve) const {
  const Crossing& crossing = GetCrossing("GetSurParam");
  const auto i = static_cast<size_t>(std::ranges::find(curves_, curve) - curves_.begin());
  if (i == curves_.size()) return;
  onSurface = crossing.onSurface[i];
  if (onCurve) *onCurve = crossing.onCurves[i];
}

VekPCurve* VekCrossingInterEdgeCrvSur::GetPCurve() const { return GetStretch("GetPCurve").onSurface; }

// These two points lie on the new edge curve that is returned; GetRelatedInit gives their
// counterparts on the edge curve that was given.
VekEdgeCurve* VekCrossingInterEdgeCrvSur::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const {
  const Stretch& stretch = GetStretch("GetEdgeCurve");
  start = stretch.ends[0], end = stretch.ends[1];
  return stretch.edgeCurve;
}

void VekCrossingInterEdgeCrvSur::GetExtremitiesOnSurface(VekSurParam& start, VekSurParam& end) const {
  const Stretch& stretch = GetStretch("GetExtremitiesOnSurface");
  start = stretch.places[0], end = stretch.places[1];
}

void VekCrossingInterEdgeCrvSur::GetRelatedInit(const VekPointOnEdgeCurve*& start,
                                                const VekPointOnEdgeCurve*& end) const {
  const Stretch& stretch = GetStretch("GetRelatedInit");
  start = stretch.related[0], end = stretch.related[1];
}

// Returns a new operator that the caller has to delete, or null if the factory, the edge curve or
// the surface is missing. The two ends are not checked here but in RunOperator. The casts are
// needed because the operator keeps pointers to non-const geometry.
VekCrossingInterEdgeCrvSur* VekCreateCrossingInterEdgeCrvSur(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekEdgeCurve* edgeCurve,
                                                             const VekPointOnEdgeCurve* start,
                                                             const VekPointOnEdgeCurve* end, const VekSurface* surface,
                                                             const VekSurLimits& limits) {
  if (VekReportMissing(factory, edgeCurve, surface)) return nullptr;
  return new VekCrossingInterEdgeCrvSur(factory, configuration, const_cast<VekEdgeCurve*>(edgeCurve),
                                        const_cast<VekPointOnEdgeCurve*>(start), const_cast<VekPointOnEdgeCurve*>(end),
                                        const_cast<VekSurface*>(surface), limits);
}
