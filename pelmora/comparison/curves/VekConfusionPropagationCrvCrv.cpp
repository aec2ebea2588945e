/*
 * Finds how far two curve stretches that start together stay within a tolerance of each other, and
 * keeps for each of them where the common run ends and where an end of the other one projects to.
 * Run clears the old results and takes a direct route for two straight curves. Other pairs must
 * first pass a check of their middles; then a confusion operator walks along them and TreatEnds
 * matches the ends. The getters answer from what the last Run left in the two stretches, and a set
 * for parameter pairs has to be given before Run.
 */
#include "pelmora/comparison/VekConfusionPropagationCrvCrv.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekLine.h"
#include "VekLocked.h"
#include "VekMathChord.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// A VekPLine counts as straight only on a plane; on another surface it may bend in space, so it
// takes the general route.
bool IsStraight(const VekCurve& curve) {
  if (curve.IsATypeOf(VekLine::kType)) return true;
  return curve.IsATypeOf(VekPLine::kType) &&
         static_cast<const VekPLine&>(curve).GetSurface()->IsATypeOf(VekPlane::kType);
}

VekCrvParam AtRatio(double ratio, const VekCrvParam& a, const VekCrvParam& b) {
  VekCrvParam param;
  param.SetParam(ratio, a, b);
  return param;
}

// A stretch may run against its parameter, so the bounds are put in rising order: a start of 8 and
// an end of 3 give limits from 3 to 8.
VekCrvLimits Between(const VekCrvParam& a, const VekCrvParam& b) {
  return a.GetParam() <= b.GetParam() ? VekCrvLimits(a, b) : VekCrvLimits(b, a);
}

}  // namespace

// The result is the share of the way from a to b, not a distance; callers measure that from
// `closest`. For a segment from 0 to 10 and a point beside 6 it is 0.6.
double DistanceMinToSegment(const VekMathPoint& point, const VekMathPoint& a, const VekMathPoint& b,
                            VekMathPoint& closest) {
  const double share = VekNearestShare(point - a, b - a);
  closest = a + (b - a) * share;
  return share;
}

VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekCrvParam& start1, const VekCrvParam& end1,
                                                             const VekCurve* curve1, const VekCrvParam& start2,
                                                             const VekCrvParam& end2, const VekCurve* curve2,
                                                             double tolerance) {
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return new VekConfusionPropagationCrvCrv(factory, configuration, start1, end1, curve1, start2, end2, curve2,
                                           tolerance);
}

VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve* start1,
    const VekPointOnEdgeCurve* end1, const VekCurve* curve1, const VekPointOnEdgeCurve* start2,
    const VekPointOnEdgeCurve* end2, const VekCurve* curve2, double tolerance) {
  if (VekReportMissing(factory, start1, end1, curve1, start2, end2, curve2)) return nullptr;
  return new VekConfusionPropagationCrvCrv(factory, configuration, start1, end1, curve1, start2, end2, curve2,
                                           tolerance);
}

VekConfusionPropagationCrvCrv::VekConfusionPropagationCrvCrv(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekCrvParam& start1, const VekCrvParam& end1,
                                                             const VekCurve* curve1, const VekCrvParam& start2,
                                                             const VekCrvParam& end2, const VekCurve* curve2,
                                                             double tolerance)
    : factory_(factory), configuration_(configuration), tolerance_(tolerance) {
  stretches_[0].curve = curve1, stretches_[0].start = start1, stretches_[0].end = end1;
  stretches_[1].curve = curve2, stretches_[1].start = start2, stretches_[1].end = end2;
}

VekConfusionPropagationCrvCrv::VekConfusionPropagationCrvCrv(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve* start1,
    const VekPointOnEdgeCurve* end1, const VekCurve* curve1, const VekPointOnEdgeCurve* start2,
    const VekPointOnEdgeCurve* end2, const VekCurve* curve2, double tolerance)
    : factory_(factory), configuration_(configuration), tolerance_(tolerance) {
  // The curves come first because SetPoints asks the points for their parameters on
  // `stretch.curve`.
  stretches_[0].curve = curve1, stretches_[1].curve = curve2;
  SetPoints(stretches_[0], start1, end1), SetPoints(stretches_[1], start2, end2);
}

void VekConfusionPropagationCrvCrv::SetPoints(Stretch& stretch, const VekPointOnEdgeCurve* start,
                                              const VekPointOnEdgeCurve* end) {
  if (VekReportMissing(stretch.curve, start, end)) return;
  // A point without a parameter on the curve raises an error before the points are stored, so
  // GetPointAt can hand out stored points as ends of this stretch.
  if (!start->GetParam(stretch.curve, stretch.start) || !end->GetParam(stretch.curve, stretch.end))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPointOnEdgeCurve", "VekCurve");
  stretch.startPoint = start, stretch.endPoint = end;
  // The start point alone decides the edge by which the getters later recognise the stretch.
  stretch.edge = start->GetEdgeCurve();
}

// Only the address is kept, so the set must outlive the runs that fill it. It needs two dimensions
// because an entry holds one parameter of each curve, that of the first curve in front.
void VekConfusionPropagationCrvCrv::FillParamMapping(VekMathSetOfPointsND& pairs) {
  if (pairs.GetDimension() != 2)
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekMathSetOfPointsND", "FillParamMapping");
  pairs_ = &pairs;
}

void VekConfusionPropagationCrvCrv::Run() {
  confusion_ = false;
  // Wiped so that a run that stops early does not answer with the ends of the run before.
  for (Stretch& stretch : stretches_) stretch.confusionEnd = stretch.projectionEnd = VekCrvParam();
  if (VekReportMissing(stretches_[0].curve, stretches_[1].curve)) return;
  // The conditional binds more weakly than `&&`: two straight curves need RunStraight alone, all
  // others both DoMiddlesMeet and RunGeneral.
  confusion_ = IsStraight(*stretches_[0].curve) && IsStraight(*stretches_[1].curve) ? RunStraight()
                                                                                    : DoMiddlesMeet() && RunGeneral();
  // Edges are set by SetPoints alone, so an operator built from parameters leaves the pairs as its
  // route wrote them.
  if (confusion_ && pairs_ && stretches_[0].edge && stretches_[1].edge)
    VekMapConfusionParameters(pairs_, stretches_[0].curve, stretches_[0].edge, stretches_[1].curve, stretches_[1].edge);
}

// Works on the chords between the end points, which for straight curves are the stretches
// themselves. A gap between the starts that equals the tolerance already counts as apart.
bool VekConfusionPropagationCrvCrv::RunStraight() {
  Stretch &one = stretches_[0], &two = stretches_[1];
  const VekMathPoint a1 = one.curve->EvalPoint(one.start), b1 = one.curve->EvalPoint(one.end);
  const VekMathPoint a2 = two.curve->EvalPoint(two.start), b2 = two.curve->EvalPoint(two.end);
  if (a1.DistanceTo(a2) >= tolerance_) return false;
  VekMathPoint foot1, foot2, unused;
  // `foot1` is the place on the first stretch nearest to the end of the second, `foot2` the
  // reverse. Lines that spread from a common start have neither end near the other and are refused
  // below.
  const double ratio1 = DistanceMinToSegment(b2, a1, b1, foot1), ratio2 = DistanceMinToSegment(b1, a2, b2, foot2);
  const bool isEnd1 = b1.DistanceTo(foot2) < tolerance_, isEnd2 = b2.DistanceTo(foot1) < tolerance_;
  if (!isEnd1 && !isEnd2) return false;
  one.projectionEnd = AtRatio(ratio1, one.start, one.end);
  two.projectionEnd = AtRatio(ratio2, two.start, two.end);
  // A stretch whose end lies near the other is common up to that end; otherwise it stops at the
  // foot of the other's end. With lengths 10 and 6 along one line and only the second end near,
  // `ratio1` is 0.6: the first stretch stops there, the second at its own end.
  one.confusionEnd = isEnd1 ? one.end : one.projectionEnd;
  two.confusionEnd = isEnd2 ? two.end : two.projectionEnd;
  // An end that lies away from the other stretch says nothing about where the common run stops, so
  // its foot is replaced by that of the place where the run does stop.
  if (!isEnd1) two.projectionEnd = AtRatio(DistanceMinToSegment(foot1, a2, b2, unused), two.start, two.end);
  if (!isEnd2) one.projectionEnd = AtRatio(DistanceMinToSegment(foot2, a1, b1, unused), one.start, one.end);
  if (pairs_) {
    const double length1 = a1.DistanceTo(b1), length2 = a2.DistanceTo(b2), shorter = std::min(length1, length2);
    const double start[2] = {one.start.GetParam(), two.start.GetParam()};
    // The pairs cover equal lengths from both starts: lengths 10 and 6 put the last pair at 0.6 of
    // the first stretch and at 1 of the second. A stretch without length keeps its start, which
    // avoids dividing by zero.
    const double end[2] = {length1 > 0 ? AtRatio(shorter / length1, one.start, one.end).GetParam() : start[0],
                           length2 > 0 ? AtRatio(shorter / length2, two.start, two.end).GetParam() : start[1]};
    pairs_->Reset();
    pairs_->AddPoint(start);
    pairs_->AddPoint(end);
  }
  return true;
}

// Refuses at once stretches of which neither has its middle on the other.
bool VekConfusionPropagationCrvCrv::DoMiddlesMeet() const {
  const Stretch &one = stretches_[0], &two = stretches_[1];
  // Two stretches of length 10 that part for good after 4 are refused here although they start
  // together. The sense of 1 does not matter, since the place found is dropped.
  const VekCrvParam middle1 = AtRatio(0.5, one.start, one.end), middle2 = AtRatio(0.5, two.start, two.end);
  VekCrvParam unused;
  return Project(one, middle1, two, two.start, two.end, 1, unused) ||
         Project(two, middle2, one, one.start, one.end, 1, unused);
}

bool VekConfusionPropagationCrvCrv::RunGeneral() {
  Stretch &one = stretches_[0], &two = stretches_[1];
  const std::unique_ptr<VekConfusionCrvCrv> walk(VekCreateConfusion(
      factory_, configuration_.Get(), one.curve, two.curve, tolerance_, one.start, one.end, two.start, two.end));
  if (!walk) return false;
  const VekLocked<const VekCurve> locked[] = {one.curve, two.curve};
  if (pairs_) walk->FillParamMapping(*pairs_);
  // Propagate receives the start parameters in this array and leaves in it how far it came.
  double reached[2] = {one.start.GetParam(), two.start.GetParam()};
  if (walk->Propagate(reached[0], reached[1], false) == 0) return false;
  bool isReached[2];
  for (int i = 0; i < 2; ++i) {
    Stretch& stretch = stretches_[i];
    // The comparison is exact: a walk that stops just short of the end has not reached it, and
    // TreatEnds then handles it as a stop inside the stretch.
    isReached[i] = reached[i] == stretch.end.GetParam();
    stretch.confusionEnd = isReached[i] ? stretch.end : stretch.curve->CreateParam(reached[i]);
    stretch.projectionEnd = stretch.confusionEnd;
  }
  const bool answer = TreatEnds(isReached);
  // Follows TreatEnds, which may still move the projections. The noise grows with the scale, 1e-5
  // for a scale of 1000. A projection that coincides with the start takes the start's parameter,
  // which matters on closed curves, where one point can have two.
  const double noise = VekToleranceOf(factory_).Scale() * 1e-8;
  for (Stretch& stretch : stretches_)
    if (VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), stretch.projectionEnd, stretch.start,
                                     stretch.curve, noise, 0))
      stretch.projectionEnd = stretch.start;
  return answer;
}

// If the walk used up neither stretch, the ends set by RunGeneral stand. A false result makes Run
// report no confusion, even where ends have been stored.
bool VekConfusionPropagationCrvCrv::TreatEnds(const bool isReached[2]) {
  if (!isReached[0] && !isReached[1]) return true;
  if (isReached[0] && isReached[1]) {
    Stretch &one = stretches_[0], &two = stretches_[1];
    return Project(two, two.confusionEnd, one, one.start, one.end, one.GetSense(), one.projectionEnd) &&
           Project(one, one.confusionEnd, two, two.start, two.end, two.GetSense(), two.projectionEnd);
  }
  // One stretch is used up: its end lies beside the place where the confusion ends on the other.
  Stretch &done = stretches_[isReached[0] ? 0 : 1], &longer = stretches_[isReached[0] ? 1 : 0];
  const VekCrvParam stopped = longer.confusionEnd;
  VekCrvParam place;
  // The search first looks ahead of the stop and, with the sense reversed, prefers the nearest
  // place: on a rising stretch stopped at 6, 6.5 wins over 9. If that yields nothing but the stop
  // itself, it looks back and takes the last place before it, 5.8 rather than 2.
  if (!Project(done, done.end, longer, stopped, longer.end, -longer.GetSense(), place) || AreEqual(place, stopped))
    if (!Project(done, done.end, longer, longer.start, stopped, longer.GetSense(), place)) return false;
  longer.confusionEnd = longer.projectionEnd = place;
  return Project(longer, place, done, done.start, done.end, done.GetSense(), done.projectionEnd);
}

// Looks on one stretch, between a and b, for places within the tolerance of a point of the other.
// A positive sense keeps the largest parameter, a negative one the smallest: of 2, 7 and 4, these
// are 7 and 2. If there is none, `result` stays untouched.
bool VekConfusionPropagationCrvCrv::Project(const Stretch& from, const VekCrvParam& param, const Stretch& on,
                                            const VekCrvParam& a, const VekCrvParam& b, double sense,
                                            VekCrvParam& result) const {
  const std::unique_ptr<VekInclusionPtCrv> inclusion(VekCreateInclusion(factory_, configuration_.Get(),
                                                                        from.curve->EvalPoint(param), on.curve,
                                                                        tolerance_, Between(a, b), VekSkillRunNow));
  bool isFound = false;
  while (inclusion && inclusion->NextPoint()) {
    const VekCrvParam found = inclusion->GetParam();
    if (!isFound || (found.GetParam() - result.GetParam()) * sense > 0) result = found;
    isFound = true;
  }
  return isFound;
}

bool VekConfusionPropagationCrvCrv::AreEqual(const VekCrvParam& a, const VekCrvParam& b) const {
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  // The scale keeps the allowed gap above zero for parameters near 0: a scale of 1000 and an
  // epsilon of 1e-12 allow 1e-9 there.
  return std::fabs(a.GetParam() - b.GetParam()) <
         (std::fabs(a.GetParam()) + tolerance.Scale()) * tolerance.RelativeEpsilon();
}

bool VekConfusionPropagationCrvCrv::GetTotalConfusion() const {
  return confusion_ && AreEqual(stretches_[0].confusionEnd, stretches_[0].end) &&
         AreEqual(stretches_[1].confusionEnd, stretches_[1].end);
}

void VekConfusionPropagationCrvCrv::GetConfusionEndOnCurve(const VekCurve* curve, VekCrvParam& param) const {
  // Whatever is not the first curve selects the second stretch, even a curve that belongs to
  // neither. If both stretches lie on one curve, the first one answers.
  param = stretches_[curve != stretches_[0].curve].confusionEnd;
}
void VekConfusionPropagationCrvCrv::GetConfusionProjectionOnCurve(const VekCurve* curve, VekCrvParam& param) const {
  param = stretches_[curve != stretches_[0].curve].projectionEnd;
}
VekPointOnEdgeCurve* VekConfusionPropagationCrvCrv::GetConfusionEndOnCurve(const VekEdgeCurve* edge) {
  const Stretch& stretch = stretches_[edge != stretches_[0].edge];
  return GetPointAt(stretch, stretch.confusionEnd);
}
VekPointOnEdgeCurve* VekConfusionPropagationCrvCrv::GetConfusionProjectionEndOnCurve(const VekEdgeCurve* edge) {
  const Stretch& stretch = stretches_[edge != stretches_[0].edge];
  return GetPointAt(stretch, stretch.projectionEnd);
}

VekPointOnEdgeCurve* VekConfusionPropagationCrvCrv::GetPointAt(const Stretch& stretch, const VekCrvParam& param) const {
  // At an end of the stretch the caller gets back the point once passed in, so a result need not
  // be a new object. Elsewhere the factory creates a point, which takes an edge; without one the
  // answer is null.
  if (stretch.endPoint && AreEqual(param, stretch.end)) return const_cast<VekPointOnEdgeCurve*>(stretch.endPoint);
  if (stretch.startPoint && AreEqual(param, stretch.start)) return const_cast<VekPointOnEdgeCurve*>(stretch.startPoint);
  if (VekReportMissing(factory_, stretch.edge)) return nullptr;
  return factory_->CreatePointOnEdgeCurve(const_cast<VekCurve*>(stretch.curve), param,
                                          const_cast<VekEdgeCurve*>(stretch.edge));
}
