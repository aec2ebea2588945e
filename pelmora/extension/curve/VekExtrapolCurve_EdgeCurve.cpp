// Edge curves grow by their members; then their mappings follow as far as the members still coincide.

#include <algorithm>
#include <cmath>
#include <exception>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekFindFoot.h"
#include "VekGeoFactory.h"
#include "VekIntersectionMarch.h"
#include "VekLedSpline.h"
#include "VekMapX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSetOfPointsMapX.h"
#include "VekSplineCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/extension/VekEdgeCurveTransientExtrapolManager.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// Places on a reference curve beyond `from`, up to `target`, some in every arc of it and of a member: whether both stay
// together would not show at a few places of a long wave. The mapping is nearly linear with this slope.
std::vector<double> SpreadOverBoth(const VekCurve& reference, double from, double target, const VekCurve& member,
                                   double place, double slope, double least) {
  constexpr int kSteps = 16;
  // Steps are taken in every arc of the reference first; those of the member are then added as
  // reference parameters.
  std::vector<double> all = VekSpreadOverArcs(&reference, from, target, kSteps);
  // Inverts the linear estimate of the mapping, which needs a slope other than zero. With from 10,
  // place 0 and slope 2, a member parameter of 4 becomes 12.
  for (const double w : VekSpreadOverArcs(&member, place, place + slope * (target - from), kSteps))
    all.push_back(from + (w - place) / slope);
  // Sorting by the signed parameter puts the places in the order of travel, so they descend when
  // the target lies below the start.
  const double sense = target > from ? 1 : -1;
  std::sort(all.begin(), all.end(), [=](double a, double b) { return sense * a < sense * b; });
  std::vector<double> places;
  // Places closer than the least distance to the one before or to the target are dropped. The
  // target itself is added afterwards, so the list is never empty and ends exactly there.
  for (const double t : all)
    if (sense * (t - (places.empty() ? from : places.back())) > least && sense * (target - t) > least)
      places.push_back(t);
  places.push_back(target);
  return places;
}

// Continues a mapping beyond an end of its limits on the reference curve, up to `target` there, as far as the two
// curves stay together.
void Follow(VekEdgeCurve& edge, VekCurve* member, bool atHighEnd, double target, double gap) {
  const VekMapX* map = edge.GetMapX(member);
  VekCurve *reference = map->GetRefCurve(), *curve = map->GetCurve();
  // The reference needs no mapping to itself, and a mapping without both curves cannot be
  // followed.
  if (!reference || !curve || reference == curve) return;
  VekCrvParam low, high, onCurve[2];
  map->GetLimits(reference, low, high);
  map->GetLimits(curve, onCurve[0], onCurve[1]);
  const double from = atHighEnd ? high.GetParam() : low.GetParam();
  // Nothing to do when the mapping already reaches the target.
  if (atHighEnd ? target <= from : target >= from) return;
  const VekCrvLimits room = curve->GetMaxLimits();
  const double epsg = VekToleranceOf(edge.GetFactory()).Epsg();

  const bool isTable = map->IsATypeOf(VekMapXSetOfPoints);
  // A table knows only its own points, so it is not continued as it stands but gets new rows.
  // Other mappings are tested at every accepted place.
  bool holds = !isTable;  // the mapping as it is may go on
  std::vector<std::pair<double, double>> pairs;
  double place = map->Eval(from), before = place;
  const double slope = map->EvalFirstDeriv(from);
  // The reference may reach across the whole model, the member not.
  const double last = slope * (target - from) > 0 ? room.GetHighParam() : room.GetLowParam();
  constexpr double kSurplus = 2;  // the member may slow down
  // Brings a distant target closer, so that the steps are not spread over a range the member
  // cannot reach. With 5 left on the member and slope 1, the target is at most 10 away.
  if (const double reach = kSurplus * (last - place) / slope; std::fabs(reach) < std::fabs(target - from))
    target = from + reach;
  double reached = from;
  // The search has no parameter limits, so a foot may lie beyond the end of the member; that is
  // how the loop notices that the member ends.
  const auto findFoot = [&](const VekCurve& on, const VekMathPoint& point, double near) {
    return VekFindFoot(on, point, near, -HUGE_VAL, HUGE_VAL, curve->GetToleranceObject().MinLength());
  };
  const auto getGap = [&](double t, double w) {
    return reference->EvalPoint(reference->CreateParam(t)).DistanceTo(curve->EvalPoint(curve->CreateParam(w)));
  };
  for (double t : SpreadOverBoth(*reference, from, target, *curve, place, slope, epsg)) {
    // The search starts at a guess made from the last accepted pair and the slope. This keeps it
    // on the right branch where the member comes near itself.
    place = findFoot(*curve, reference->EvalPoint(reference->CreateParam(t)), before + slope * (t - reached));
    // Stops when the curves are farther apart than the gap or when the foot does not move on in
    // the expected direction. Written with a negation, the gap test also stops on a distance that
    // is not a number.
    if (!(getGap(t, place) <= gap) || (place - before) * slope * (target - from) <= 0) break;
    const bool isLast = !room.IsContaining(curve->CreateParam(place), epsg);  // the member ends on the way
    if (isLast) {
      // Replaces the step by the exact end of the member: its foot on the reference is sought from
      // a guess interpolated between the last accepted place and this one.
      const double end = findFoot(*reference, curve->EvalPoint(curve->CreateParam(last)),
                                  std::lerp(reached, t, (last - before) / (place - before)));
      // The end counts only if it lies strictly between the last place and this step, brings more
      // than the tolerance and is within the gap. Otherwise the pairs found so far stand.
      if (!((end - reached) * (t - end) > 0 && std::fabs(end - reached) > epsg && getGap(end, last) <= gap)) break;
      t = end, place = last;
    }
    // One place where the present mapping misses the gap is enough to make a table necessary.
    holds = holds && getGap(t, map->Eval(t)) <= gap;
    // The containment test above allows a small tolerance, so the value is clamped to keep the
    // mapping within the member's limits.
    pairs.emplace_back(t, std::clamp(place, room.GetLowParam(), room.GetHighParam()));
    before = place, reached = t;
    if (isLast) break;
  }
  // Not even the first place was accepted: the mapping keeps its former limits.
  if (pairs.empty()) return;
  const auto [end, image] = pairs.back();
  const VekCrvParam newEnd = reference->CreateParam(end);
  (atHighEnd ? high : low) = newEnd;
  const bool isReversed = map->GetOrientation() < 0;
  if (holds) {
    VekMapX* editable = edge.GetModifiableMapX(member);
    const double last = std::clamp(editable->Eval(end), room.GetLowParam(), room.GetHighParam());
    // Picks which limit on the member moves. High end and same orientation give index 1, high end
    // and reversed give 0; at the low end it is the other way round.
    onCurve[atHighEnd != isReversed] = curve->CreateParam(last);
    editable->SetLimits(reference, VekCrvLimits(low, high));
    editable->SetLimits(curve, VekCrvLimits(onCurve[0], onCurve[1]));
    // The recorded gap is read before the new one is computed and the larger is kept, so extending
    // never lowers it.
    const double known = editable->GetMaxGap();
    editable->SetMaxGap(std::max(known, editable->ComputeMaxGap()));
    return;
  }
  std::vector<std::pair<double, double>> all = pairs;
  // A mapping of another kind is first turned into a table, owned here. A mapping that is a table
  // already is used directly and must not be freed.
  const std::unique_ptr<VekMapX> made = isTable ? nullptr : map->CreateTable();
  const std::unique_ptr<VekMathSetOfPointsND> old(
      static_cast<const VekSetOfPointsMapX*>(isTable ? map : made.get())->CreateMathSetOfPointsND());
  for (int i = 0; i < old->GetNumberOfPoints(); ++i) all.emplace_back((*old)[i][0], (*old)[i][1]);
  // Old and new rows are merged by reference parameter, so the same code serves both ends.
  std::sort(all.begin(), all.end());
  VekMathSetOfPointsND table(2, static_cast<int>(all.size()));
  // A row that does not exceed the previous parameter by more than the tolerance is left out, as
  // two rows at nearly one parameter would make the table ambiguous or very steep.
  for (const auto& [t, w] : all)
    if (const double row[] = {t, w};
        table.GetNumberOfPoints() == 0 || t > table[table.GetNumberOfPoints() - 1][0] + epsg)
      table.AddPoint(row);
  onCurve[atHighEnd != isReversed] = curve->CreateParam(image);
  const VekSetOfPointsMapX longer(reference, VekCrvLimits(low, high), curve, VekCrvLimits(onCurve[0], onCurve[1]), gap,
                                  &table);
  // The longer table replaces the mapping of this member; the other mappings of the edge are not
  // touched.
  edge.SetMapX(member, longer);
}

// Appends nodes found by following another curve. They arrive in order of distance from the old
// end.
void AddNodes(VekPSpline& spline, std::vector<VekLedSpline::Node> nodes, bool atHighEnd) {
  if (nodes.empty()) return;
  // At the low end the parameters descend, so nodes at -1 and -2 are turned round to -2 and -1.
  if (!atHighEnd) std::reverse(nodes.begin(), nodes.end());
  const int n = static_cast<int>(nodes.size());
  VekMathSetOfPointsND params(1, n), points(2, n), d1(2, n), d2(2, n);
  for (const VekLedSpline::Node& node : nodes)
    params.AddPoint(&node.param), points.AddPoint(node.uv), d1.AddPoint(node.d1), d2.AddPoint(node.d2);
  spline.AddPoints(params, points, d1, d2, 0, 1);
}

// Whether all members are straight in space when they go on along their end tangents.
bool GoesStraightOn(VekEdgeCurve& edge) {
  for (const VekCurve* member = edge.GetNextCurve(nullptr); member; member = edge.GetNextCurve(member)) {
    const auto* const onSurface = dynamic_cast<const VekPSpline*>(member);
    // A spline in space goes straight on by itself. A spline in surface parameters does so only on
    // a plane, where a straight line in u and v is straight in space too. Any other member makes
    // the answer false.
    if (!member->IsATypeOf(VekSplineCurve::kType) &&
        !(onSurface && onSurface->GetSurface()->GetBasicSurface()->IsATypeOf(VekPlane::kType)))
      return false;
  }
  return true;
}

// Two curves with one parameter correspond as far as both reach.
void UpdateIdentity(VekEdgeCurve& edge, VekPSpline& first, VekPSpline& second) {
  const VekCrvLimits a = first.GetMaxLimits(), b = second.GetMaxLimits();
  // The common range is the overlap: [0, 12] and [0, 10] give [0, 10]. Both splines get the same
  // numbers, each with its own parameter reference, since an identity maps a parameter to itself.
  const double low = std::max(a.GetLowParam(), b.GetLowParam()), high = std::min(a.GetHighParam(), b.GetHighParam());
  VekMapX* const map = edge.GetModifiableMapX(&second);
  for (VekPSpline* const spline : {&first, &second})
    map->SetLimits(spline, VekCrvLimits(low, high, spline->GetParamReference()));
  edge.Refresh();
}

}  // namespace

void VekExtrapolCurve::RunOnEdgeCurve(VekEdgeCurve& edge) {
  // The gap is never below the resolution, so an edge whose members coincide exactly still has
  // some room for rounding.
  double gap = std::max(edge.GetMaxGap(), GetFactory()->GetResolution());
  if (manager_) {
    int status = 0;
    // With a manager set, only status 1 lets the edge grow. Its own largest gap may then widen the
    // allowed one.
    manager_->GetGapStatus(&edge, status);
    if (status != 1) return;
    gap = std::max(gap, manager_->GetMaxGap());
  }
  const VekCrvLimits former = edge.GetMaxLimits();
  // Computed before any member changes, because GetParamLength reads the present limits and
  // derivatives of the edge.
  const double asked = atHighEnd_ ? former.GetHighParam() + GetParamLength() : former.GetLowParam() - GetParamLength();
  std::exception_ptr kept;
  // True means that the march dealt with the edge, even if it did not grow. The members are
  // extended one by one only on false.
  const bool isMarched = RunOnIntersection(edge, gap);
  if (!isMarched) {
    const LedPair pair = FindLedPair(edge);
    // With several members of which one curves in space, splines going straight on would part from
    // it, so their bound on leaving the tangent is lifted through bendsOn_.
    const bool bendsOn = edge.GetNumberOfCurves() > 1 && !GoesStraightOn(edge);
    const auto extend = [&](VekCurve* member) {
      VekCrvParam from;
      // After an unexpected exception no further member is extended. A member on which the start
      // has no equivalent parameter is skipped.
      if (kept || edge.GetEquivalentParam(from_, &edge, member, from) != 0) return;
      // The end is given in terms of the edge. A member that runs against it has to grow at its
      // opposite end, so the high end of the edge becomes -1 there.
      const int sense = (atHighEnd_ ? 1 : -1) * (edge.GetOrientation(member) < 0 ? -1 : 1);
      VekExtrapolCurve op(GetFactory(), member, from, length_, static_cast<short>(sense), configuration_.Get());
      op.bendsOn_ = bendsOn;
      try {
        op.Run();
      } catch (VekGeoOpeInputError::ThrowSmartPtr&) {
        // When one member cannot grow, the others still do.
      } catch (...) {
        // The exception is stored, not passed on at once, so that mappings, limits and sharpness
        // are still brought in line with the members that have already changed.
        kept = std::current_exception();
      }
    };
    // The line first: it may be built on a blend that cannot grow, and then nothing else has changed.
    if (pair.line) extend(pair.line);
    // The line has been handled above and the spline waits, as it needs the finished line to
    // follow.
    for (VekCurve* member = edge.GetNextCurve(nullptr); member; member = edge.GetNextCurve(member))
      if (member != pair.line && member != pair.spline) extend(member);
    if (pair.line && !kept) {
      try {
        LeadSpline(edge, *pair.line, *pair.spline, former, gap);
      } catch (...) {
        kept = std::current_exception();
      }
    }
    VekCurve* reference = edge.GetRefCurve();
    const VekCrvLimits longest = reference->GetMaxLimits();
    // The walk begins behind the reference, whose new limits are the target for the mappings of
    // the others.
    for (VekCurve* member = edge.GetNextCurve(reference); member; member = edge.GetNextCurve(member))
      Follow(edge, member, atHighEnd_, atHighEnd_ ? longest.GetHighParam() : longest.GetLowParam(), gap);
  }
  edge.Refresh();
  // Lines reach across the whole model: the limits of the edge grow by no more than the given length.
  if (const VekCrvLimits used = edge.GetLimits();
      !isMarched && (atHighEnd_ ? used.GetHighParam() > asked : used.GetLowParam() < asked))
    edge.SetLimits(VekCrvLimits(atHighEnd_ ? used.GetLowParam() : asked, atHighEnd_ ? asked : used.GetHighParam(),
                                edge.GetParamReference()));

  // Where two surfaces met smoothly they may not do so on the new part. A fillet and its support always meet smoothly.
  if (edge.GetMaxLimits() != former)
    for (VekCurve* a = edge.GetNextCurve(nullptr); a; a = edge.GetNextCurve(a))
      for (VekCurve* b = edge.GetNextCurve(a); b; b = edge.GetNextCurve(b)) {
        // Sharpness is looked at only between two curves on surfaces, and each pair is visited
        // once because the inner walk starts behind the outer member.
        if (!a->IsATypeOf(VekPCurve::kType) || !b->IsATypeOf(VekPCurve::kType)) continue;
        if (short sharpness, convexity;
            edge.GetSharpness(a, b, sharpness, convexity) && sharpness == 2 &&
            !VekGeoUtility::IsFilletTrackAndContact(static_cast<VekPCurve*>(a), static_cast<VekPCurve*>(b)))
          edge.ResetSharpness(a, b);
      }
  // Set before the rethrow, so that it is right even when the run ends with an exception.
  hasEdgeGrown_ = edge.GetMaxLimits() != former;
  if (kept) std::rethrow_exception(kept);
}

bool VekExtrapolCurve::CheckEdgeCurveExtrapol(const VekCurve* curve, short side, double length, double maxGap) {
  // The comparisons are negated so that a length or gap that is not a number is refused as well.
  if (!curve || !curve->IsATypeOf(VekEdgeCurve::kType) || side == 0 || !(length > 0) || !(maxGap > 0)) return false;
  const auto& edge = static_cast<const VekEdgeCurve&>(*curve);
  // Predicts without changing anything: the reference and the member after it are evaluated beyond
  // their ends, and the two points must lie within the gap. An edge with a single member gives
  // false.
  const VekCurve* const members[] = {edge.GetRefCurve(), edge.GetNextCurve(edge.GetRefCurve())};
  if (!members[1]) return false;
  VekMathPoint ends[2];
  for (int k = 0; k < 2; ++k) {
    VekCrvParam end;
    const VekCrvLimits limits = edge.GetMaxLimits();
    if (edge.GetEquivalentParam(side > 0 ? limits.GetHigh() : limits.GetLow(), &edge, members[k], end) != 0)
      return false;
    const int sense = (side > 0 ? 1 : -1) * (edge.GetOrientation(members[k]) < 0 ? -1 : 1);
    // The same parameter step is applied to both members, each in its own direction. With an end
    // at 5 and a length of 2, a reversed member whose matching end is 0 is evaluated at -2.
    ends[k] = members[k]->EvalPoint(members[k]->CreateParam(end.GetParam() + sense * length));
  }
  return ends[0].DistanceTo(ends[1]) <= maxGap;
}

// A line in the parameters of one surface goes where that surface goes; a spline on another surface must follow that
// line.
VekExtrapolCurve::LedPair VekExtrapolCurve::FindLedPair(const VekEdgeCurve& edge) {
  LedPair pair;
  int others = 0;
  // The first line and the first spline form the pair; further ones count as others. A line with
  // two splines still qualifies, but a second extra member gives an empty pair, and every member
  // is then extended on its own.
  for (VekCurve* member = edge.GetNextCurve(nullptr); member; member = edge.GetNextCurve(member)) {
    if (!pair.line && member->IsATypeOf(VekPLine::kType))
      pair.line = static_cast<VekPCurve*>(member);
    else if (!pair.spline && member->IsATypeOf(VekPSpline::kType))
      pair.spline = static_cast<VekPSpline*>(member);
    else
      ++others;
  }
  return pair.line && pair.spline && others <= 1 ? pair : LedPair();
}

// Adds nodes to the spline so that it follows the line, which must have been extended before. It
// works from the former end of the edge, where both still met.
void VekExtrapolCurve::LeadSpline(const VekEdgeCurve& edge, const VekPCurve& line, VekPSpline& spline,
                                  const VekCrvLimits& former, double gap) {
  VekCrvParam near;
  if (edge.GetEquivalentParam(atHighEnd_ ? former.GetHigh() : former.GetLow(), &edge, &line, near) != 0) return;
  const double sense = (atHighEnd_ ? 1 : -1) * (edge.GetOrientation(&line) < 0 ? -1 : 1);
  // The end in terms of the spline: the high end of the edge is the high end of a spline with the
  // same orientation, and the low end of a reversed one.
  const bool atHighEnd = atHighEnd_ == (edge.GetOrientation(&spline) >= 0);
  const double speed = line.EvalFirstDeriv(near).Norm();
  // A line that stands still gives no measure for the way, so the spline is not led.
  if (!(speed > 0)) return;
  const VekCrvLimits room = line.GetMaxLimits();
  constexpr double kSurplus = 4. / 3;  // the line may slow down
  // With 6 missing and speed 2 the target is 4 ahead instead of 3. Clamping keeps it on the line,
  // which may have grown less than asked.
  const double target =
      std::clamp(near.GetParam() + sense * kSurplus * missing_ / speed, room.GetLowParam(), room.GetHighParam());

  const VekLedSpline led{spline, line, GetFactory()->GetResolution() / 10, gap};
  VekSurface& support = *spline.GetSurface();
  const VekSurParam end =
      spline.GetSurParam(atHighEnd ? spline.GetMaxLimits().GetHigh() : spline.GetMaxLimits().GetLow());
  std::vector<VekLedSpline::Node> nodes;
  constexpr int kTries = 3;  // the way is known when the support is there
  // Nodes and support depend on each other: the nodes say how far the support must reach, and a
  // larger support may change the nodes. The loop ends when the support no longer grows, or after
  // three rounds.
  for (int i = 0; i < kTries; ++i) {
    nodes = led.Find(atHighEnd, near.GetParam(), target);
    // Starts from the present limits, so the nodes can only widen the wanted box.
    VekSurLimits wanted = support.GetMaxLimits();
    for (const VekLedSpline::Node& node : nodes) wanted.AddInside(support.CreateParam(node.uv[0], node.uv[1]));
    const VekSurLimits before = support.GetMaxLimits();
    ExtendSupport(support, wanted, end);
    if (support.GetMaxLimits() == before) break;
  }
  const double epsg = GetModelTolerance().Epsg();
  const auto isOutside = [&](const VekLedSpline::Node& node) {
    return !support.GetMaxLimits().IsContaining(support.CreateParam(node.uv[0], node.uv[1]), epsg);
  };
  // Everything from the first node outside is dropped, even if a later one lies inside again,
  // since the spline must not have a gap.
  nodes.erase(std::find_if(nodes.begin(), nodes.end(), isOutside), nodes.end());
  AddNodes(spline, std::move(nodes), atHighEnd);
}

// Two splines that a march has made on two surfaces go on along the intersection.
bool VekExtrapolCurve::RunOnIntersection(VekEdgeCurve& edge, double gap) {
  // On false the caller extends the members separately. That is the result for edges without
  // exactly two PSplines on different surfaces joined by an identity mapping, and also when the
  // march finds no node.
  if (edge.GetNumberOfCurves() != 2) return false;
  VekPSpline* splines[2];
  VekCurve* member = nullptr;
  for (VekPSpline*& spline : splines) {
    member = edge.GetNextCurve(member);
    if (!member->IsATypeOf(VekPSpline::kType)) return false;
    spline = static_cast<VekPSpline*>(member);
  }
  if (splines[0]->GetSurface() == splines[1]->GetSurface() || !edge.GetMapX(splines[1])->IsATypeOf(VekMapXIdentity))
    return false;
  // One of them may reach farther: the other one follows it first.
  const double epsg = GetModelTolerance().Epsg();
  // Reads the outermost node on each call, so it gives the new end after nodes have been added.
  const auto getEnd = [&](int k) {
    const std::vector<double>& params = splines[k]->GetData().params;
    return atHighEnd_ ? params.back() : params.front();
  };
  // The sign makes a positive lead mean that the second spline reaches farther at either end. At
  // the low end, ends at 0 and -2 give -2 times -1, which is 2.
  if (const double lead = (getEnd(1) - getEnd(0)) * (atHighEnd_ ? 1 : -1); std::fabs(lead) > epsg) {
    const int level = GetOzmLevel(configuration_.Get(), "VekExtrapolEdgeCrv::RunOnIntCurve");
    if (level < VekOzmVersionLevel_Extrapol_IntCurve) return true;  // such curves do not grow by the oldest rules
    const int longer = lead > 0 ? 1 : 0;
    const VekLedSpline led{*splines[1 - longer], *splines[longer], GetFactory()->GetResolution() / 10, gap};
    std::vector<VekLedSpline::Node> nodes = led.Find(atHighEnd_, getEnd(1 - longer), getEnd(longer));
    // The shorter spline has caught up when its last node lies at the end of the longer one. At
    // levels below the length rule a partial result is thrown away; from that level on its nodes
    // are kept.
    const bool catchesUp = !nodes.empty() && std::fabs(nodes.back().param - getEnd(longer)) <= epsg;
    if (!catchesUp && level < VekOzmVersionLevel_Extrapol_IntCurveLength) return true;
    AddNodes(*splines[1 - longer], std::move(nodes), atHighEnd_);
    UpdateIdentity(edge, *splines[0], *splines[1]);
    // A march needs one common start parameter. FindEnd runs again because the edge has new
    // limits, and it sets missing_ to what is still lacking after the catch-up.
    if (std::fabs(getEnd(0) - getEnd(1)) > epsg || !FindEnd()) return true;
  }

  VekIntersectionMarch march{{splines[0]->GetSurface(), splines[1]->GetSurface()}, GetFactory()->GetResolution() / 10};
  VekIntersectionMarch::Node start;
  start.param = getEnd(0);
  // The four values are u and v on the first surface, then u and v on the second. For k = 3 and a
  // last node of index 4, this reads entry 9 of the second spline.
  for (int k = 0; k < 4; ++k) {
    const VekSplineData& data = splines[k / 2]->GetData();
    const int at = 2 * (atHighEnd_ ? data.GetNumberOfNodes() - 1 : 0) + k % 2;
    start.uv[k] = data.points[at], start.d1[k] = data.d1[at], start.d2[k] = data.d2[at];
  }
  // The supports must be extended before the way on them can be found.
  const double sign = atHighEnd_ ? 1 : -1;
  for (int k = 0; k < 2; ++k) {
    // Half as much again as the straight way, as the intersection may bend. The sign is included,
    // so the step along the tangent leads outwards at both ends. The small constant prevents a
    // division by zero.
    const double reach = sign * 1.5 * missing_ /
                         std::max(splines[k]->EvalFirstDeriv(splines[k]->CreateParam(start.param)).Norm(), 1e-12);
    VekSurface& support = *splines[k]->GetSurface();
    VekSurLimits wanted = support.GetMaxLimits();
    wanted.AddInside(support.CreateParam(start.uv[2 * k] + reach * start.d1[2 * k],
                                         start.uv[2 * k + 1] + reach * start.d1[2 * k + 1]));
    ExtendSupport(support, wanted, support.CreateParam(start.uv[2 * k], start.uv[2 * k + 1]));
  }
  // Begins at the common end node, with its derivatives, and goes on for the missing length.
  std::vector<VekIntersectionMarch::Node> nodes = march.Run(start, sign, missing_);
  const auto isInside = [&](const VekIntersectionMarch::Node& node) {
    for (int k = 0; k < 2; ++k) {
      const VekSurface& support = *splines[k]->GetSurface();
      if (!support.GetMaxLimits().IsContaining(support.CreateParam(node.uv[2 * k], node.uv[2 * k + 1]), epsg))
        return false;
    }
    return true;
  };
  if (const auto out = std::find_if_not(nodes.begin(), nodes.end(), isInside); out != nodes.end()) {
    // A support that cannot grow ends on this step, and the intersection with it.
    const VekIntersectionMarch::Node last = out == nodes.begin() ? start : out[-1];
    const auto locate = [&](const VekIntersectionMarch::Node& node) {
      return splines[0]->GetSurface()->EvalPoint(splines[0]->GetSurface()->CreateParam(node.uv[0], node.uv[1]));
    };
    // Bisects the length of the last step. The upper bound is the distance between the two nodes,
    // measured on the first surface: for 8 it tries 4, then 6 or 2. This must come before the
    // erase, which removes the node outside.
    double inside = 0, outside = locate(last).DistanceTo(locate(*out));
    nodes.erase(out, nodes.end());
    std::vector<VekIntersectionMarch::Node> rest;
    while (outside - inside > epsg) {
      const double half = (inside + outside) / 2;
      // Each try marches afresh from the last good node, and it counts only if all its nodes are
      // inside both supports.
      std::vector<VekIntersectionMarch::Node> way = march.Run(last, sign, half);
      const bool isGood = !way.empty() && std::all_of(way.begin(), way.end(), isInside);
      (isGood ? inside : outside) = half;
      if (isGood) rest = std::move(way);
    }
    // A remainder no longer than the resolution is dropped. With no nodes left the answer is still
    // true, so that the members are not extended separately beyond the end of the intersection.
    if (inside > GetFactory()->GetResolution()) nodes.insert(nodes.end(), rest.begin(), rest.end());
    if (nodes.empty()) return true;
  }
  if (nodes.empty()) return false;
  const int n = static_cast<int>(nodes.size());
  VekMathSetOfPointsND params(1, n), points(4, n), d1(4, n), d2(4, n);
  for (const VekIntersectionMarch::Node& node : nodes)
    params.AddPoint(&node.param), points.AddPoint(node.uv), d1.AddPoint(node.d1), d2.AddPoint(node.d2);
  // Both splines receive the same parameters, so the identity mapping stays valid. Columns 0 and 1
  // go to the first, 2 and 3 to the second.
  for (int k = 0; k < 2; ++k) splines[k]->AddPoints(params, points, d1, d2, 2 * k, 2 * k + 1);
  // Must follow both additions, since the common range is taken from the new limits of the two
  // splines.
  UpdateIdentity(edge, *splines[0], *splines[1]);
  return true;
}
