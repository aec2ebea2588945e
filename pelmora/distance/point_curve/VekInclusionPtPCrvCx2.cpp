/*
 * Finds where a curve on a surface passes within a tolerance of a place on that surface, measured
 * in the u, v plane or, if isInSpace_ is set, in space. RunOperator collects candidates: the
 * limits, the foot on a straight line, or the minima and starts of the arcs. It sorts them along
 * the curve, drops those too far away and keeps the nearest of each stretch that stays within the
 * tolerance. The solutions end up sorted by distance, and the getters read the one under current_,
 * so NextPoint comes first.
 */
#include "pelmora/distance/VekInclusionPtPCrvCx2.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "MinimizeFunctionX.h"
#include "VekEdgeCurve.h"
#include "VekFindArcsNearUV.h"
#include "VekFindPeak.h"
#include "VekGeoFactory.h"
#include "VekInclusionRecord.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekMeasureWay.h"
#include "VekMeetingAttributes.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekEquationDistancePtPCrv.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

VekInclusionPtPCrvCx2::VekInclusionPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurParam& place, const VekPCurve* curve, const double* tolerance)
    : VekInclusionPtPCrv(factory), place_(place), configuration_(configuration) {
  Init(curve, tolerance, curve ? curve->GetLimits() : VekCrvLimits());
}

VekInclusionPtPCrvCx2::VekInclusionPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurParam& place, const VekPCurve* curve, const double* tolerance,
                                             const VekCrvLimits& limits)
    : VekInclusionPtPCrv(factory), place_(place), configuration_(configuration) {
  Init(curve, tolerance, limits);
}

VekInclusionPtPCrvCx2::VekInclusionPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurParam& place, const VekEdgeCurve* edgeCurve,
                                             const VekPCurve* curve, const double* tolerance)
    : VekInclusionPtPCrv(factory), edgeCurve_(edgeCurve), place_(place), configuration_(configuration) {
  Init(curve, tolerance, curve ? curve->GetLimits() : VekCrvLimits());
}

VekInclusionPtPCrvCx2::~VekInclusionPtPCrvCx2() = default;

void VekInclusionPtPCrvCx2::Init(const VekPCurve* curve, const double* tolerance, const VekCrvLimits& limits) {
  curve_ = curve;
  VekInclusionPtPCrvCx2::SetLimits(limits);
  lengthEpsilon_ = GetModelTolerance().Epsg();
  addsEpsilon_ = GetOzmLevel(configuration_.Get(), "VekInclusionPtPCrvCx2::SetTolerance") >=
                 VekOzmVersionLevel_InclusionAndConfusion_AddEpsToTol;
  // A null tolerance stands for the resolution of the model. The call comes last because
  // SetTolerance reads the epsilon and the flag set above.
  VekInclusionPtPCrvCx2::SetTolerance(tolerance ? *tolerance : GetModelTolerance().Resolution());
}

// --- Options and results

void VekInclusionPtPCrvCx2::SetTolerance(double tolerance) {
  // Kept without the epsilon for WriteInput, since a replay adds it again by itself.
  givenTolerance_ = tolerance;
  tolerance_ = tolerance + (addsEpsilon_ ? lengthEpsilon_ : 0);
}

void VekInclusionPtPCrvCx2::SetLimits(const VekCrvLimits& limits) {
  // RunOperator relies on this flag and not on the ends to recognize an empty range.
  hasNoRange_ = limits.IsEmpty();
  limits.GetExtremities(low_, high_);
  // The search and the sorting by parameter both run from low to high, so reversed limits are
  // turned round.
  if (high_ < low_) std::swap(low_, high_);
}

void VekInclusionPtPCrvCx2::SetSurParam(const VekSurParam& place) {
  solutions_.clear();
  current_ = -1;
  // Only the place changes here; inSpace_ follows when the next run evaluates it.
  place_ = place;
}

unsigned char VekInclusionPtPCrvCx2::NextPoint() { return VekGoOn(current_, GetNumberOfPoints()); }

const VekInclusionPtPCrvCx2::Solution* VekInclusionPtPCrvCx2::GetCurrent() const {
  // The solutions are sorted, so cursor 0 is the nearest place.
  if (current_ >= 0 && current_ < static_cast<int>(solutions_.size()))
    return &solutions_[static_cast<size_t>(current_)];
  VekOzmnull();
  return nullptr;
}

void VekInclusionPtPCrvCx2::GetParam(VekCrvParam& param) {
  // Without a current solution the argument of the caller stays untouched.
  if (const Solution* solution = GetCurrent()) param = solution->param;
}

double VekInclusionPtPCrvCx2::GetDistance() {
  const Solution* solution = GetCurrent();
  return solution ? solution->distance : 0;
}

VekPointOnCurve* VekInclusionPtPCrvCx2::GetPointOnCurve() {
  const Solution* solution = GetCurrent();
  if (!solution) return nullptr;
  if (GetFactory()) return GetFactory()->CreatePointOnCurve(solution->param, const_cast<VekPCurve*>(curve_.Get()));
  // Reached only without a factory; GetCurrent has already dealt with a missing solution.
  VekOzmnull();
  return nullptr;
}

VekPointOnEdgeCurve* VekInclusionPtPCrvCx2::GetPointOnEdgeCurve() {
  // Tested before GetCurrent, so asking without an edge curve gives null without passing through
  // VekOzmnull.
  if (!edgeCurve_) return nullptr;
  const Solution* solution = GetCurrent();
  if (!solution) return nullptr;
  return VekInclusionRange{edgeCurve_, curve_, low_, high_}.CreatePointOnEdgeCurve(GetFactory(), solution->param);
}

VekPointPositionOnCurve VekInclusionPtPCrvCx2::GetPointPosition() {
  const Solution* solution = GetCurrent();
  return solution ? VekInclusionRange{edgeCurve_, curve_, low_, high_}.GetPosition(solution->param, lengthEpsilon_)
                  : VekPointPositionOnCurveUnset;
}

int VekInclusionPtPCrvCx2::GetSide() {
  const Solution* solution = GetCurrent();
  // 0 stands for no solution; with one the answer is -1 or 1.
  if (!solution) return 0;
  VekSurParam on;
  VekMathVector2D along;
  curve_->EvalUV(solution->param, VekCrvEvalCommand::EvalUpToFirstDerivative, &on, &along);
  const double u = place_.GetParamU() - on.GetParamU(), v = place_.GetParamV() - on.GetParamV();
  // The cross product of direction and offset. For a curve along u with the place 2 above it in v
  // it is positive, and 2 below it negative. It is taken in the parameter plane even if the
  // distance is measured in space.
  const double across = along.GetX() * v - along.GetY() * u, speed = std::hypot(along.GetX(), along.GetY());
  // The product grows with the speed of the curve, so the bound is scaled by it to remain a
  // length. A place on the curve itself counts as side 1.
  return across < -GetModelTolerance().MinLength() * speed ? -1 : 1;
}

// --- The run

int VekInclusionPtPCrvCx2::RunOperator() {
  solutions_.clear();
  current_ = -1;
  // A missing curve returns 1, whereas an empty range below is a valid run without solutions and
  // returns 0.
  if (VekReportIf(!VekIsGiven(curve_))) return 1;
  VekRequireFinite(*this, "VekSurParam", place_, low_, high_, tolerance_);
  if (hasNoRange_) return 0;
  for (VekCrvParam* const end : {&low_, &high_})  // limits of another curve name its arcs
    if (end->GetReference() != curve_->GetParamReference()) *end = curve_->CreateParam(end->GetParam());
  // Evaluated once per run, after the values were checked, and then shared by the search and the
  // measuring.
  if (isInSpace_) inSpace_ = curve_->GetSurface()->EvalPoint(place_);
  // The limits are candidates from the start: the distance may be least there although its slope
  // is not 0.
  std::vector<VekCrvParam> places = {low_, high_};
  // A line in the parameter plane has a single foot only while distances are taken in that plane.
  // On a curved surface its image may bend, so in space the arcs are searched.
  curve_->IsATypeOf(VekPLine::kType) && !isInSpace_ ? SearchLine(places) : SearchArcs(places);
  // StaysNear takes a place not beyond the last one for the same passage, so the candidates must
  // ascend.
  std::stable_sort(places.begin(), places.end());
  // The nearest place of each passage.
  VekCrvParam last;
  for (const VekCrvParam& place : places) {
    const double distance = Measure(place);
    // Written as a negation so that a NaN distance is dropped too. The test on the surface costs
    // several evaluations and is left to places already near in space.
    if (!(distance <= tolerance_) || (isInSpace_ && !IsNearInPlane(place))) continue;
    if (solutions_.empty() || !StaysNear(last, place))
      solutions_.push_back({place, distance});
    else if (distance < solutions_.back().distance)
      solutions_.back() = {place, distance};
    // Moves on even when the place was not the nearest, so each test covers only the stretch from
    // its neighbour. Distances 0.3, 0.1 and 0.2 on one near stretch give a single solution with
    // 0.1.
    last = place;
  }
  // Stable, so places equally far away stay in their order along the curve.
  std::stable_sort(solutions_.begin(), solutions_.end(),
                   [](const Solution& a, const Solution& b) { return a.distance < b.distance; });
  return 0;
}

double VekInclusionPtPCrvCx2::Measure(const VekCrvParam& param) const {
  // The tolerance is read in the same measure: lengths in space here, parameter values below.
  if (isInSpace_) return curve_->EvalPoint(param).DistanceTo(inSpace_);
  const VekSurParam on = curve_->GetSurParam(param);
  return std::hypot(on.GetParamU() - place_.GetParamU(), on.GetParamV() - place_.GetParamV());
}

void VekInclusionPtPCrvCx2::SearchLine(std::vector<VekCrvParam>& places) const {
  VekSurParam start;
  VekMathVector2D along;
  curve_->EvalUV(low_, VekCrvEvalCommand::EvalUpToFirstDerivative, &start, &along);
  const double square = along.GetX() * along.GetX() + along.GetY() * along.GetY();
  // Without a direction there is no foot, and the division below would fail; the limits remain as
  // candidates. The negation also catches NaN.
  if (!(square > 0)) return;
  // The offset projected on the direction, divided by its square because the direction is not of
  // unit length. From start (0, 0) along (2, 0) the place (3, 1) gives 6 / 4 = 1.5, which is the
  // point (3, 0).
  const double t = low_.GetParam() + ((place_.GetParamU() - start.GetParamU()) * along.GetX() +
                                      (place_.GetParamV() - start.GetParamV()) * along.GetY()) /
                                         square;
  // The ends themselves are already in the list.
  if (t > low_.GetParam() && t < high_.GetParam()) places.push_back(curve_->CreateParam(t));
}

void VekInclusionPtPCrvCx2::SearchArcs(std::vector<VekCrvParam>& places) {
  double lowLocal, highLocal;
  int first, last;
  // By the values alone: the curve may have lost the arcs of older limits when it was cut.
  const VekCrvLimits limits(curve_->CreateParam(low_.GetParam()), curve_->CreateParam(high_.GetParam()));
  limits.GetLocalExtremities(lowLocal, highLocal, first, last);
  const VekTolerance& model = GetModelTolerance();
  const VekMeetingAttributes bounded(tolerance_, model);
  const VekSearchAttributes unbounded(model, 2);
  // A tolerance as large as the model rules out nothing, so the search then goes without that
  // bound. The pointer refers to one of the two locals above, which must outlive the loop.
  const VekMathAttrList* const attributes = tolerance_ < model.ModelSize() ? &bounded.list : &unbounded.list;
  VekMathSetOfPointsND minima(1);
  for (const int arc : FindArcs(first, last)) {
    CheckInterrupt();
    const VekCrvLimits span = curve_->GetArcLimits(arc);
    const double from = arc == first ? lowLocal : span.GetLow().GetLocalParam(),
                 to = arc == last ? highLocal : span.GetHigh().GetLocalParam();
    // Where arcs meet the curve may bend: the distance can be least there although its slope is not 0.
    if (arc != first) places.push_back(curve_->CreateParam(from, arc));
    // An arc without length contributes its start only.
    if (!(from < to)) continue;
    const VekMathInterval interval(from, to);
    if (isInSpace_) {
      const VekMathFunctionX *x, *y, *z;
      curve_->GetArcEquation(arc, x, y, z);
      MinimizeFunctionX(VekEquationDistancePtCrv(configuration_.Get(), inSpace_, x, y, z, model), interval, minima,
                        attributes, configuration_.Get());
    } else {
      const VekMathFunctionX *u, *v;
      curve_->GetArcEquationUV(arc, u, v);
      MinimizeFunctionX(
          VekEquationDistancePtPCrv(configuration_.Get(), place_.GetParamU(), place_.GetParamV(), u, v, model),
          interval, minima, attributes, configuration_.Get());
    }
    // The minima are local to the arc, so its number must go into the parameter.
    for (int i = 0; i < minima.GetNumberOfPoints(); ++i) places.push_back(curve_->CreateParam(minima[i][0], arc));
  }
}

// The arcs that come near the place, in turn.
std::vector<int> VekInclusionPtPCrvCx2::FindArcs(int first, int last) const {
  std::vector<int> arcs;
  // A little wider than the tolerance, so that rounding loses no arc at its edge; RunOperator
  // measures the places again.
  const double reach = tolerance_ + lengthEpsilon_;
  if (!curve_->GetMaxLimits().IsContaining(VekCrvLimits(low_, high_))) {  // boxes end with the curve
    // All arcs in turn: first 2 and last 5 give 2, 3, 4, 5.
    arcs.resize(static_cast<size_t>(last - first + 1));
    std::iota(arcs.begin(), arcs.end(), first);
  } else if (!isInSpace_) {
    arcs = VekFindArcsNearUV(*curve_, place_, first, last, reach);
  } else {
    // This search takes the squared reach, the one in the parameter plane above the plain one.
    curve_->VisitArcsNear(inSpace_, first, last, reach * reach, [&](int arc) {
      arcs.push_back(arc);
      return true;
    });
    std::sort(arcs.begin(), arcs.end());
  }
  return arcs;
}

// Whether a place near in space is so on the surface, and not across a seam or on another fold of it.
bool VekInclusionPtPCrvCx2::IsNearInPlane(const VekCrvParam& param) const {
  // The straight way in the parameter plane from the given place to this one is carried onto the
  // surface and its length measured there. Across the seam of a cylinder with u as angle, 0.01 and
  // 6.27 are close in space, but that way runs nearly all round, so the place is refused.
  const VekSurParam on = curve_->GetSurParam(param);
  const VekSurface* surface = curve_->GetSurface();
  const auto eval = [&](double share) {
    return share == 0 ? inSpace_
                      : surface->EvalPoint(surface->CreateParam(std::lerp(place_.GetParamU(), on.GetParamU(), share),
                                                                std::lerp(place_.GetParamV(), on.GetParamV(), share)));
  };
  // The way may be longer than the straight gap on a curved surface, hence twice the tolerance.
  return VekMeasureWay(4, eval) <= 2 * tolerance_ + lengthEpsilon_;
}

// Whether the curve keeps within the tolerance between two places of it. Between two neighbouring minima the distance
// has one maximum: samples find its neighbourhood.
bool VekInclusionPtPCrvCx2::StaysNear(const VekCrvParam& from, const VekCrvParam& to) const {
  const double start = from.GetParam(), length = to - from;
  // Equal places, such as a limit found again as a minimum, are one passage.
  if (length <= 0) return true;
  const auto measure = [&](double ratio) { return Measure(curve_->CreateParam(start + ratio * length)); };
  constexpr int kSamples = 8;
  double farthest = 0;
  int at = 1;
  // Both ends have already passed the tolerance, so only the seven places between them are
  // sampled.
  for (int i = 1; i < kSamples; ++i) {
    const double distance = measure(i / static_cast<double>(kSamples));
    // A single sample outside settles it and spares the search for the peak.
    if (distance > tolerance_) return false;
    if (distance > farthest) farthest = distance, at = i;
  }
  // The peak lies between the neighbours of the farthest sample: for sample 3 the search runs from
  // 2/8 to 4/8. It catches a curve that leaves the tolerance only between two samples.
  return measure(VekFindPeak(measure, (at - 1.) / kSamples, (at + 1.) / kSamples)) <= tolerance_;
}
