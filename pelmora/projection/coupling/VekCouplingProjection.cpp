/*
 * Decides whether an edge curve, projected on a border, runs along it from one or two known
 * points, and which stretch of the border it covers. The constructor and SetLimits collect the
 * input, so limits have to be set before RunOperator. That clears the earlier results and picks a
 * rule by version level: RunCoupling follows the projection along the border, while TestCoupling
 * solves for places on the two image curves of the border. Both rules leave the stretch and its
 * end points in shared members, from which GetEdgeCurve answers afterwards.
 */
#include "pelmora/projection/VekCouplingProjection.h"

#include <cmath>
#include <memory>

#include "VekCouplingSolver.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/projection/VekProjectionCrvCrv.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

VekCouplingProjection::VekCouplingProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekEdgeCurve* toProject, VekPointOnEdgeCurve* toProject1,
                                             VekPointOnEdgeCurve* toProject2, VekEdgeCurve* border,
                                             VekPointOnEdgeCurve* onBorder1, VekPointOnEdgeCurve* onBorder2,
                                             VekPCurve* border1, VekPCurve* border2, VekMathDirection* direction)
    : VekGeoOperator(factory),
      configuration_(configuration),
      toProject_(toProject),
      border_(border),
      points_{toProject1, toProject2},
      onBorder_{onBorder1, onBorder2},
      images_{border1, border2} {
  // A null or zero direction leaves direction_ empty, which means projecting at a right angle.
  // Others are scaled to length 1, except one whose norm is not finite: it is stored as it came,
  // so that RunOperator can pass that norm to VekRequireFinite.
  if (direction && direction->SquareNorm() != 0)
    direction_ = *direction * (VekIsFinite(direction->Norm()) ? 1 / direction->Norm() : 1);
  if (!factory) VekOzmnull();
}

VekCouplingProjection::~VekCouplingProjection() = default;

// The curve is recognized by its pointer, and a curve that is neither of the two is ignored. If
// both are the same curve, the limits go to the one to project.
void VekCouplingProjection::SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* low, VekPointOnEdgeCurve* high) {
  VekPointOnEdgeCurve** const limits = curve == toProject_ ? limitsToProject_
                                       : curve == border_  ? limitsOnBorder_
                                                           : nullptr;
  if (limits) limits[0] = low, limits[1] = high;
}

// A border point given by the caller takes precedence over a found one. Without a stretch the
// result is null and both arguments keep their former values.
VekEdgeCurve* VekCouplingProjection::GetEdgeCurve(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second) const {
  if (!hasStretch_) return nullptr;
  first = onBorder_[0] ? onBorder_[0] : found_[0];
  second = onBorder_[1] ? onBorder_[1] : found_[1];
  return border_;
}

// Compares the places on the curve within the factory's resolution, because equal places need not
// have equal parameters.
bool VekCouplingProjection::IsSame(const VekCrvParam& a, const VekCrvParam& b, const VekCurve* curve) const {
  return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), a, b, curve, GetFactory()->GetResolution(),
                                      0) != 0;
}

VekPointOnEdgeCurve* VekCouplingProjection::CreatePoint(VekEdgeCurve* edge, VekCurve* curve,
                                                        const VekCrvParam& param) const {
  return GetFactory()->CreatePointOnEdgeCurve(curve, param, edge);
}

// Returns 0 in either case; the answer is in isCoupled_. At least one point on the edge is
// required, and the rules below count on it when they take the second point if the first is null.
int VekCouplingProjection::RunOperator() {
  isCoupled_ = 0, hasStretch_ = false;
  found_[0] = found_[1] = reached_ = nullptr;
  if (VekReportIf(!GetFactory() || !VekIsGiven(toProject_) || !VekIsGiven(border_) || (!points_[0] && !points_[1])))
    return 0;
  if (direction_) VekRequireFinite(*this, "VekMathDirection", direction_->Norm());
  const short level = GetOzmLevel(configuration_.Get(), "VekCouplingProjection::RunOperator");
  const bool hasBothOnBorder = onBorder_[0] && onBorder_[1];
  // Three ranges of levels: the oldest use the former rule, the newest the present one, and those
  // between use the former rule only when both border points were given.
  const bool followsFormerRule = level < VekOzmVersionLevel_Coupling_FullProjCrvCrvRun &&
                                 (level < VekOzmVersionLevel_Coupling_ProjCrvCrvRun || hasBothOnBorder);
  isCoupled_ = followsFormerRule ? TestCoupling() : RunCoupling();
  return 0;
}

// --- The rule: the projection runs along the border without a gap

// The place on the border beside a place of the edge, when none was given.
bool VekCouplingProjection::FindStart(const VekCrvParam& start, VekCrvParam& onBorder) const {
  // The method is const, so direction_ itself would only give a pointer to const; the copy gives a
  // modifiable one.
  const std::optional<VekMathDirection> direction(direction_);
  const std::unique_ptr<VekProjectionPtCrv> feet(VekCreateProjection(
      GetFactory(), configuration_.Get(), toProject_->EvalPoint(start), border_,
      VekGetLimitsBetween(border_, limitsOnBorder_), direction ? &*direction : nullptr, VekSkillRunNow));
  // Stays infinite when the projection has no foot at all, and the last line reports that as
  // failure. Of distances 3, 1 and 2 the foot at 1 is kept; among equal ones the first.
  double least = HUGE_VAL;
  while (feet->NextPoint())
    if (feet->GetDistance() < least) least = feet->GetDistance(), onBorder = feet->GetParam();
  return std::isfinite(least);
}

// Follows a part of the edge along the border from a place on both; gives the ends on the border.
bool VekCouplingProjection::FollowBorder(const VekCrvLimits& part, const VekCrvParam& start,
                                         const VekPointOnEdgeCurve* onBorder, VekCrvParam ends[2]) {
  VekCrvParam known;
  // A given border point spares the search. When it has no parameter on the border, or no foot is
  // found, there is no place to start from.
  if (onBorder ? !onBorder->GetParam(border_, known) : !FindStart(start, known)) return false;
  const std::optional<VekMathDirection> direction(direction_);
  VekProjectionCrvCrv projection(GetFactory(), configuration_.Get(), toProject_, part, border_,
                                 VekGetLimitsBetween(border_, limitsOnBorder_), direction ? &*direction : nullptr);
  // The pair of start places has to be set before the run, because the projection is followed from
  // there.
  projection.SetInitParams(start, known);
  projection.Run();
  VekMathSetOfPointsND* pairs = nullptr;
  projection.GetResult(pairs);
  // Takes ownership of the result at once, so the early return below frees it too.
  const std::unique_ptr<VekMathSetOfPointsND> result(pairs);
  const int count = result ? result->GetNumberOfPoints() : 0;
  if (count < 2) return false;
  // The second coordinate of each pair is the parameter on the border. One pair alone is a touch,
  // not a run, and was refused above. The callers take ends[0] as belonging to the low end of the
  // part.
  ends[0] = border_->CreateParam((*result)[0][1]), ends[1] = border_->CreateParam((*result)[count - 1][1]);
  return true;
}

bool VekCouplingProjection::RunCoupling() {
  VekCrvParam starts[2], ends[2];
  for (const int i : {0, 1})
    if (points_[i]) points_[i]->GetParam(toProject_, starts[i]);
  // Turns ends ordered along the edge into ends ordered as first and second point; rankOfFirst
  // says which end belongs to the first. If both fall together there is no stretch and no points
  // are created, yet the edge can still count as coupled.
  const auto keepEnds = [&](int rankOfFirst) {
    hasStretch_ = !IsSame(ends[0], ends[1], border_);
    for (const int i : {0, 1})
      if (hasStretch_ && !onBorder_[i])
        found_[i] = CreatePoint(border_, border_, ends[i == 0 ? rankOfFirst : 1 - rankOfFirst]);
  };
  if (points_[0] && points_[1]) {
    // Starts from the second point only when it alone has a known place on the border. With
    // neither known, the first is used and its place is searched for.
    const int known = onBorder_[0] || !onBorder_[1] ? 0 : 1;
    if (!FollowBorder(VekCrvLimits(starts[0], starts[1], 1), starts[known], onBorder_[known], ends)) return false;
    // Points may be given against the sense of the edge. With parameters 5 and 2, the first point
    // is at the high end, so it takes ends[1].
    keepEnds(starts[0] <= starts[1] ? 0 : 1);
    return true;
  }
  const int given = points_[0] ? 0 : 1;
  const VekCrvLimits whole = VekGetLimitsBetween(toProject_, limitsToProject_);
  for (const int side : {0, 1}) {  // from the point on, then up to it
    const VekCrvLimits part =
        side ? VekCrvLimits(whole.GetLow(), starts[given], 1) : VekCrvLimits(starts[given], whole.GetHigh(), 1);
    // An empty part means that the point sits on that limit of the edge. This and a failed run
    // both lead to the other side; the first side that works is kept.
    if (IsSame(part.GetLow(), part.GetHigh(), toProject_) || !FollowBorder(part, starts[given], onBorder_[given], ends))
      continue;
    reached_ = limitsToProject_[1 - side];
    // The given point is at the low end on side 0 and at the high end on side 1. For a given
    // second point on side 0, the first one gets rank 1, so the second takes ends[0], the end
    // where it lies.
    keepEnds(given == 0 ? side : 1 - side);
    return true;
  }
  return false;
}

// --- The former rule: the places where the projected edge crosses the border decide

bool VekCouplingProjection::Deviates(const VekCrvParam& onCurve, const VekCurve* border,
                                     const VekCrvParam& onBorder) const {
  // At a true foot the gap is square to the tangent of the border, so their product measures the
  // error.
  const VekMathVector gap = border->EvalPoint(onBorder) - toProject_->EvalPoint(onCurve),
                      tangent = border->EvalFirstDeriv(onBorder);
  // The allowance grows with both lengths but never drops below the resolution: lengths 2 and 3
  // with a resolution of 0.001 allow 0.007.
  const double allowed = (tangent.Norm() * gap.Norm() + 1) * GetFactory()->GetResolution();
  // The cross products drop whatever lies along the direction, so only the parts across it have to
  // be square. For a direction along z, a gap of (0, 3, 4) and a tangent of (1, 0, 0) give 0.
  const double error = direction_ ? (gap ^ *direction_) * (tangent ^ *direction_) : gap * tangent;
  return std::fabs(error) > allowed;
}

bool VekCouplingProjection::TestCoupling() {
  // This rule does not search for border places, so each point given on the edge needs its partner
  // on the border.
  const auto isKnown = [&](int i) { return !points_[i] || onBorder_[i]; };
  if (VekReportIf(!images_[0] || !images_[1] || !isKnown(0) || !isKnown(1))) return false;
  const short level = GetOzmLevel(configuration_.Get(), "VekCouplingProjection::TestCoupling");
  // In border, the first index is the image curve and the second the point.
  Ends ends;
  ends.onCurve = VekGetLimitsBetween(toProject_, limitsToProject_);
  for (const int c : {0, 1}) ends.onBorder[c] = VekGetLimitsBetween(images_[c], limitsOnBorder_);
  for (const int i : {0, 1}) {
    if (points_[i]) points_[i]->GetParam(toProject_, ends.curve[i]);
    if (!onBorder_[i]) continue;
    // The first point is given on the first curve, the second one on the second curve. The places on the other curves
    // follow.
    onBorder_[i]->GetParam(images_[i], ends.border[i][i]);
    border_->GetEquivalentParam(ends.border[i][i], images_[i], images_[1 - i], ends.border[1 - i][i]);
  }
  if (points_[0] && points_[1]) return TestBetweenTwoPOEC(level, ends);
  return TestFromOnePOEC(level, points_[0] ? 0 : 1, ends);
}

// Solves once on the given point's own image, then on the other image from both ends of the edge,
// and compares the places. To compare them on the border, the second is first converted to the own
// image.
bool VekCouplingProjection::TestFromOnePOEC(short level, int given, const Ends& ends) {
  const int other = 1 - given;
  const auto makeQuestion = [&](int c) {
    return VekCouplingQuestion{toProject_, ends.onCurve, images_[c], ends.onBorder[c], direction_};
  };
  const VekCrvParam &own = ends.border[given][given], &across = ends.border[other][given];
  const VekCouplingPlace here = VekSolveCoupling(configuration_.Get(), makeQuestion(given), ends.curve[given], own);
  VekCouplingQuestion question = makeQuestion(other);
  question.keepsLast = true;
  VekCouplingPlace there;
  VekCrvParam thereOnOwn;
  // Searches from both ends of the edge. A place other than the known one ends the stretch.
  bool isCoupled = false;
  for (const bool isHigh : {false, true}) {
    there = VekSolveCoupling(configuration_.Get(), question, isHigh ? ends.onCurve.GetHigh() : ends.onCurve.GetLow(),
                             across);
    // A place the solver did not report as found is still used if it fits as a foot within the
    // allowance.
    if (!there.isFound && Deviates(there.onCurve, images_[other], there.onBorder)) continue;
    border_->GetEquivalentParam(there.onBorder, images_[other], images_[given], thereOnOwn);
    // A difference on either curve is enough. The break keeps there and thereOnOwn from the end
    // that succeeded, and the results below are built from them.
    isCoupled = !IsSame(here.onCurve, there.onCurve, toProject_) || !IsSame(here.onBorder, thereOnOwn, images_[given]);
    if (isCoupled) break;
  }
  if (isCoupled && level >= VekOzmVersionLevel_Coupling_CheckDeviationFromExtremity)
    isCoupled = IsSame(there.onBorder, across, images_[other]);
  if (!isCoupled) return false;
  // Reuses the given point when the edge place has not moved, instead of creating a second point
  // there.
  reached_ = IsSame(here.onCurve, there.onCurve, toProject_) ? points_[given]
                                                             : CreatePoint(toProject_, toProject_, there.onCurve);
  hasStretch_ = !IsSame(here.onBorder, thereOnOwn, images_[given]);
  if (hasStretch_ && !onBorder_[other]) found_[other] = CreatePoint(border_, images_[given], thereOnOwn);
  return true;
}

// Works on the first image alone and solves from each given point. No points are created, as both
// border points are known here.
bool VekCouplingProjection::TestBetweenTwoPOEC(short level, const Ends& ends) {
  if (toProject_ == border_ && level >= VekOzmVersionLevel_CouplingProjectionBorderCurves) return false;
  VekCouplingQuestion question{toProject_, ends.onCurve, images_[0], ends.onBorder[0], direction_};
  VekCouplingPlace places[2];
  for (const int k : {0, 1}) {
    question.keepsLast = k == 1;
    places[k] = VekSolveCoupling(configuration_.Get(), question, ends.curve[k], ends.border[0][k]);
  }
  bool isGood = !Deviates(places[1].onCurve, images_[0], places[1].onBorder);
  // When the two solutions sit at different places of the edge, neither may be a place the solver
  // found, and halfway between the points the edge must still fit the same border place.
  if (isGood && !IsSame(places[0].onCurve, places[1].onCurve, toProject_)) {
    VekCrvParam middle;
    middle.SetParam(0.5, ends.curve[0], ends.curve[1]);
    isGood = !places[0].isFound && !places[1].isFound && !Deviates(middle, images_[0], places[0].onBorder);
  }
  if (!isGood || !IsSame(places[0].onBorder, places[1].onBorder, images_[0])) return false;
  // The given border places must differ on both images; if they fall together on one, the edge is
  // coupled without a stretch.
  hasStretch_ = !IsSame(ends.border[0][0], ends.border[0][1], images_[0]) &&
                !IsSame(ends.border[1][0], ends.border[1][1], images_[1]);
  return true;
}
