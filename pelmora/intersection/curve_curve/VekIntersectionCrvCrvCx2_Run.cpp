// The run of the curve-curve intersection: first the cases that need no solver, then the order of the others.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekHelix.h"
#include "VekKnownStretches.h"
#include "VekLimitParts.h"
#include "VekMathBox.h"
#include "VekMathLine.h"
#include "VekMeetingPlaces.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekReturningCurves.h"
#include "VekTolerance.h"
#include "VekWidenedBound.h"
#include "VekWinding.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

// Finds where two curves meet and what stretches they share, trying cheap ways first. Limits that
// come in parts are run pair by pair in space. Curves on one common surface may be solved in its
// parameter plane, as long as they stay away from its seams and poles. The way in space narrows
// the ranges and rejects by box, line and plane before it calls the solvers. Stages talk through
// members: box_ and form_ are filled first and read by the later rejections, and points_, places_
// and confusions_ collect the results. Since places_ refers to points_ by index, reordering
// points_ means dropping places_.
int VekIntersectionCrvCrvCx2::RunOperator() {
  if (VekReportIf(!GetFactory() || !VekIsGiven(curve_[0]) || !VekIsGiven(curve_[1]))) return 0;
  for (const VekCurve* curve : curve_) VekGeoOpDebug::CheckAndActivateOzmReplay(curve);
  Reset();
  // Nothing reads this object by name, but it lives until the function returns, so Intersect runs
  // within its lifetime. Making it a temporary would end it before the work begins.
  const VekWidenedBound reaching(tolerance_, GetModelTolerance());
  try {
    Intersect();
  } catch (...) {
    // The same two calls stand on the normal way out, so both iterations are set back even when
    // the run throws and the caller reads what was found so far.
    BeginningPoint(), BeginningCurve();
    throw;
  }
  BeginningPoint(), BeginningCurve();
  return 0;
}

void VekIntersectionCrvCrvCx2::Intersect() {
  const Range range{{GetLimits(0), GetLimits(1)}};
  // Comes before the limits or the tolerance are used in any comparison, where a NaN would quietly
  // give false.
  VekRequireFinite(*this, "VekCrvLimits", range.on[0], range.on[1], tolerance_);
  if (range.on[0].IsEmpty() || range.on[1].IsEmpty()) return;
  // Two whole curves give 1 + 1 = 2 parts and may go to the surface way. A curve in two parts
  // against a whole one gives 3, so the surface way is skipped and the loops below run 2 x 1 pairs
  // in space.
  const std::vector<VekCrvLimits> parts[2] = {VekGetLimitParts(*curve_[0], range.on[0]),
                                              VekGetLimitParts(*curve_[1], range.on[1])};
  // In a parameter plane even boxes are cheaper than in space.
  if (options_.force3D || parts[0].size() + parts[1].size() > 2 || !RunOnSurface(range))
    for (const VekCrvLimits& on1 : parts[0])
      for (const VekCrvLimits& on2 : parts[1]) IntersectInSpace({{on1, on2}});
  // Both closing steps see the results of all pairs of parts together, so they belong after the
  // loops and not inside IntersectInSpace.
  if (options_.reconvergence) RunReconvergence();
  Stabilize();
}

void VekIntersectionCrvCrvCx2::IntersectInSpace(Range range) {
  // The range is a copy that BoxesMeet may narrow in place, so all steps below work on the reduced
  // limits. It also fills box_, which LineMissesBox and IsApartFromPlane read; this call has to
  // stay first.
  if (!BoxesMeet(range)) return;
  // Read again for each run, because a curve may have moved since the last one.
  for (int i = 0; i < 2; ++i) form_[i].reset(curve_[i]->HasMathCurve() ? curve_[i]->CreateMathCurve() : nullptr);
  if (LineMissesBox(range) || IsApartFromPlane()) return;
  // Ends are tested before any solver, because a stretch found here changes what follows: the
  // cylinder way is then skipped, and GetUncovered gives the solvers only the ranges that are
  // left.
  if (options_.extremitiesSearch) TestExtremities(range);
  if (confusions_->IsEmpty() && RunOnCylinder(range)) return SortPoints();
  for (const Range& rest : GetUncovered(range)) Solve(rest);
  if (options_.confusionSearch && !confusions_->IsEmpty() && GetReturning().DoBoth()) {
    // Between covered points, these curves may share more. But the others give all their order.
    std::erase_if(points_, [&](const Point& point) { return IsPlainCrossing(point) && IsCovered(point, point); });
    // SortPoints takes its direction from the first two points, so the uncovered ones are moved to
    // the front, in their old order, to decide it.
    std::stable_partition(points_.begin(), points_.end(), [&](const Point& point) { return !IsCovered(point, point); });
    // places_ names points by their index in points_, and the two steps above have erased and
    // moved some.
    places_.reset();
  } else {
    DropCoveredPoints();
  }
  if (!options_.confusionSearch) return;
  SortPoints();
  AddStretchesSideBySide();
  // A search between solutions needs two of them; one point and one stretch also make two.
  if (points_.size() + confusions_->size() >= 2) SearchConfusionsBetweenSolutions();
  GrowConfusions(range);
}

// Along the first curve, in the direction in which the first two were found. Points at one place of it, as where the
// second curve closes, have no order there: they follow the second curve.
void VekIntersectionCrvCrvCx2::SortPoints() {
  if (points_.size() < 2) return;
  places_.reset();
  // If the first two were found at 8 and 3, sense is -1 and the points end up as 8, 5, 3. A
  // difference within the tolerance counts as no direction and gives rising order.
  const double same = GetModelTolerance().Epsg(), sense = points_[0].w[0] - points_[1].w[0] > same ? -1 : 1;
  std::ranges::stable_sort(points_, [&](const Point& a, const Point& b) { return sense * a.w[0] < sense * b.w[0]; });
  for (auto from = points_.begin(); from != points_.end();) {
    // Each group is measured from its first point and not from neighbour to neighbour, so a chain
    // of close points cannot grow into one long group. The first point differs from itself by 0,
    // so the group holds at least that one and the loop moves on.
    const auto to = std::find_if(from, points_.end(),
                                 [&](const Point& point) { return std::fabs(point.w[0] - from->w[0]) > same; });
    std::stable_sort(from, to, [](const Point& a, const Point& b) { return a.w[1] < b.w[1]; });
    from = to;
  }
}

// --- Rejections

bool VekIntersectionCrvCrvCx2::BoxesMeet(Range& range) {
  for (int i = 0; i < 2; ++i) curve_[i]->GetBoundingBox(range.on[i], box_[i]);
  if (!box_[0].IsIntersecting(box_[1], tolerance_)) return false;
  for (int i = 0; i < 2; ++i) {
    // A winding curve has a large box, so its range is cut to the turns near the other curve and
    // its box is computed again. The second pass already sees the range that the first one
    // narrowed.
    const std::optional<VekWinding> winding = VekWinding::Find(*curve_[i], range.on[i]);
    if (!winding) continue;
    const std::optional<VekCrvLimits> near = winding->GetTurnsNear(*curve_[1 - i], range.on[1 - i], tolerance_);
    if (!near) return false;
    range.on[i] = *near;
    curve_[i]->GetBoundingBox(range.on[i], box_[i]);
  }
  // Configurations below this level keep the range as it is here, so that their results do not
  // change.
  if (GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::RunOperator") <
      VekOzmVersionLevel_IntersectionCrvCrv_Helix)
    return true;
  for (int i = 0; i < 2; ++i)
    if (ReduceHelix(i, range.on[i])) return box_[0].IsIntersecting(box_[1], tolerance_);
  return true;
}

// Keeps the turns of a helix at the height of the other curve's box, and a pitch more on either side.
bool VekIntersectionCrvCrvCx2::ReduceHelix(int side, VekCrvLimits& limits) {
  // An edge is unwrapped only to learn whether its curve is a helix. Points are still taken from
  // curve_[side], because the limits belong to that one.
  const VekCurve* curve = curve_[side];
  if (curve->IsATypeOf(VekEdgeCurve::kType)) curve = static_cast<const VekEdgeCurve*>(curve)->GetRefCurve();
  if (!curve->IsATypeOf(VekHelix::kType)) return false;
  const auto* helix = static_cast<const VekHelix*>(curve);
  const double pitch = std::fabs(helix->GetPitch());
  if (pitch == 0) return false;
  VekMathLine axis;
  helix->GetAxis(axis);
  double x[6], low = HUGE_VAL, high = -HUGE_VAL;
  box_[1 - side].GetLimits(x);
  // The three bits of corner pick low or high on each axis: corner 5, binary 101, takes x[1], x[2]
  // and x[5].
  for (int corner = 0; corner < 8; ++corner) {
    double a;
    axis.Project(VekMathPoint(x[corner & 1], x[2 + (corner >> 1 & 1)], x[4 + (corner >> 2)]), a);
    // With corners at heights 10 to 12, a pitch of 3 and a tolerance of 0.001, the kept heights
    // are 6.999 to 15.001.
    low = std::min(low, a - pitch - tolerance_), high = std::max(high, a + pitch + tolerance_);
  }
  double atStart, atEnd;
  axis.Project(curve_[side]->EvalPoint(limits.GetLow()), atStart);
  axis.Project(curve_[side]->EvalPoint(limits.GetHigh()), atEnd);
  const double advance = atEnd - atStart, length = limits.GetHighParam() - limits.GetLowParam();
  // The advance is a divisor below, so a range that hardly moves along the axis is left whole.
  if (std::fabs(advance) <= GetModelTolerance().MinLength()) return false;
  // Height grows evenly with the parameter on a helix, so a proportion is enough. From height 0 to
  // 30 over a length of 60, the heights 7 to 15 give 14 to 30. A helix that runs down the axis
  // gives them in reverse, hence the swap.
  double from = (low - atStart) / advance * length, to = (high - atStart) / advance * length;
  if (from > to) std::swap(from, to);
  VekCrvLimits turns(limits.GetLowParam() + from, limits.GetLowParam() + to, limits.GetReference());
  // A nonzero result leaves limits and box_ untouched, so the caller goes on with the full range.
  if (turns.SetToIntersection(limits) != 0) return false;
  limits = turns;
  curve_[side]->GetBoundingBox(limits, box_[side]);
  return true;
}

bool VekIntersectionCrvCrvCx2::LineMissesBox(const Range& range) {
  for (int i = 0; i < 2; ++i) {
    if (!form_[i] || !form_[i]->IsATypeOf(VekMathCurve::kLine)) continue;
    VekMathBox other = box_[1 - i];
    // Only the copy grows: box_ itself is read again by IsApartFromPlane.
    other.Inflate(tolerance_);
    if (!other.IsIntersecting(form_[i]->EvalPoint(range.on[i].GetLowParam()),
                              form_[i]->EvalPoint(range.on[i].GetHighParam())))
      return true;
  }
  return false;
}

// A curve that lies in a plane meets no curve that stays off that plane.
bool VekIntersectionCrvCrvCx2::IsApartFromPlane() const {
  VekMathPlane plane[2];
  bool isPlanar[2] = {false, false};
  for (int i = 0; i < 2; ++i) {
    if (!curve_[i]->IsATypeOf(VekPCurve::kType)) continue;
    const VekSurface* support = static_cast<const VekPCurve*>(curve_[i])->GetSurface()->GetBasicSurface();
    if (!support->IsATypeOf(VekPlane::kType)) continue;
    static_cast<const VekPlane*>(support)->GetPlane(plane[i]);
    isPlanar[i] = true;
    // This test needs just one curve in a plane. The other may have any shape, as its whole box
    // must stay off the plane by more than the tolerance.
    VekMathBox other = box_[1 - i];
    other.Inflate(tolerance_);
    if (!other.IsIntersecting(plane[i])) return true;
  }
  if (!isPlanar[0] || !isPlanar[1]) return false;
  // Two planes are parallel when the cross product of their normals vanishes, and then the offset
  // of the origins along the normal is their distance. With a tolerance of 0.001, planes 0.002
  // apart rule out a meeting.
  const VekMathVector normal = plane[0].GetNormal();
  return (normal ^ plane[1].GetNormal()).Norm() <= GetModelTolerance().RelativeEpsilon() &&
         std::fabs(normal * (plane[1].GetOrigin() - plane[0].GetOrigin())) > tolerance_;
}

// --- In the parameter plane of a common surface

bool VekIntersectionCrvCrvCx2::RunOnSurface(const Range& range) {
  // False sends the caller to the way in space. Each return of false comes before the solver runs,
  // so no result is stored twice. True means done, even if nothing was found.
  const VekPCurve* on[2] = {nullptr, nullptr};
  const VekEdgeCurve* edge[2] = {nullptr, nullptr};
  for (int i = 0; i < 2; ++i) {
    const VekCurve* curve = curve_[i];
    if (curve->IsATypeOf(VekEdgeCurve::kType)) {
      edge[i] = static_cast<const VekEdgeCurve*>(curve);
      if (edge[i]->GetNumberOfCurves() != 1) return false;
      curve = edge[i]->GetRefCurve();
    }
    if (!curve->IsATypeOf(VekPCurve::kType)) return false;
    on[i] = static_cast<const VekPCurve*>(curve);
  }
  if (!edge[0] != !edge[1] || on[0]->GetSurface() != on[1]->GetSurface()) return false;
  VekCrvLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    // An edge's limits are written again with the same numbers but on the reference of its
    // parameter curve, which is the curve evaluated from here on.
    limits[i] = edge[i]
                    ? VekCrvLimits(range.on[i].GetLowParam(), range.on[i].GetHighParam(), on[i]->GetParamReference())
                    : range.on[i];
    if (!KeepsAwayFromSeams(on[i], limits[i])) return false;
  }
  const bool deploys = GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::RunOperator") >=
                       VekOzmVersionLevel_VariousBVQ_DeployConfigR19SP4;
  VekSoftwareConfiguration* configuration = edge[0] || deploys ? configuration_.Get() : nullptr;
  auto planar =
      edge[0]
          ? std::make_shared<VekIntersectionPCrvPCrv>(GetFactory(), configuration, edge[0], on[0], limits[0], edge[1],
                                                      on[1], limits[1], nullptr, nullptr, nullptr, nullptr)
          : std::make_shared<VekIntersectionPCrvPCrv>(GetFactory(), configuration, on[0], limits[0], on[1], limits[1]);
  planar->SetTangentialTolerance(tolerance_);
  planar->SetConfusionTol(tolerance_);
  planar->SetExtremityTol(tolerance_);
  planar->Run();
  TakeResults(planar, on, limits);
  return true;
}

// In the parameter plane, the two sides of a seam are two places, a pole or an apex is a line, and a closed surface
// does not continue over itself beyond them. So this way is only for curves that stay away from these.
bool VekIntersectionCrvCrvCx2::KeepsAwayFromSeams(const VekPCurve* curve, const VekCrvLimits& limits) const {
  const VekSurface* surface = curve->GetSurface();
  const bool closed[2] = {surface->IsClosedU() != 0, surface->IsClosedV() != 0};
  const VekSurLimits all = surface->GetLimits();
  const VekSurLimits covered = curve->GetBoxUV(limits);
  if (all.IsEmpty() || covered.IsEmpty()) return false;
  double low[2], high[2], from[2], to[2];
  all.GetExtremities(low[0], low[1], high[0], high[1]);
  covered.GetExtremities(from[0], from[1], to[0], to[1]);
  for (int i = 0; i < 2; ++i) {
    const int along = 1 - i;
    // Checks the sides of the covered box. The derivative along a side, times the full width of
    // the surface, estimates its length: 0.0001 x 6 = 0.0006 is within a tolerance of 0.001, so
    // the side counts as a point.
    for (const double value : {from[i], to[i]}) {
      double at[2] = {from[0], from[1]};
      at[i] = value;
      VekMathVector first[2];
      surface->EvalFirstDeriv(surface->CreateParam(at[0], at[1]), first[0], first[1]);
      if (first[along].Norm() * (high[along] - low[along]) <= tolerance_) return false;  // the line is one point
    }
    if (!closed[0] && !closed[1]) continue;
    // A closed direction must keep more than the tolerance from its limits: at 0.0005 from a seam,
    // a tolerance of 0.001 refuses. In the open direction the curve may lie on the border, so the
    // margin is slightly negative.
    const double margin = closed[i] ? tolerance_ : -GetModelTolerance().Epsg();
    if (!(from[i] - low[i] > margin && high[i] - to[i] > margin)) return false;
  }
  return true;
}

void VekIntersectionCrvCrvCx2::TakeResults(const std::shared_ptr<VekIntersectionPCrvPCrv>& planar,
                                           const VekPCurve* const on[2], const VekCrvLimits limits[2]) {
  // A place at the closing point of a curve is given at both of its ends: one of them is enough.
  bool isClosed[2];
  // Closed here means that the ends of the given limits coincide, which a part of a closed curve
  // need not fulfil.
  for (int i = 0; i < 2; ++i)
    isClosed[i] = on[i]->EvalPoint(limits[i].GetLow()).DistanceTo(on[i]->EvalPoint(limits[i].GetHigh())) < tolerance_;
  // On a closed curve with limits 0 to 10, the parameters 0 and 10 are one place: the smaller is
  // near the low limit and the larger near the high one.
  const auto isSame = [&](int i, double a, double b) {
    const auto isNear = [&](double from, double to) {
      return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), on[i]->CreateParam(from),
                                          on[i]->CreateParam(to), on[i], tolerance_, 0) != 0;
    };
    return isNear(a, b) || (isClosed[i] && isNear(limits[i].GetLowParam(), std::min(a, b)) &&
                            isNear(std::max(a, b), limits[i].GetHighParam()));
  };
  // Hold answers with indices that are used on points_, so both lists must start empty and grow
  // together, as they do at the end of the loop.
  VekMeetingPlaces places;
  for (planar->BeginningPoint(); planar->NextPoint();) {
    Point point;
    for (int i = 0; i < 2; ++i) {
      VekCrvParam param;
      planar->GetCurveParam(on[i], param, i + 1);
      point.w[i] = param.GetParam();
    }
    point.at = on[0]->EvalPoint(on[0]->CreateParam(point.w[0]));
    const auto isSameOn = [&](int side, size_t i) { return isSame(side, points_[i].w[side], point.w[side]); };
    if ((isClosed[0] || isClosed[1]) && places.Hold(
                                            point.at, point.w, VekMeetingPlaces::kFar * tolerance_,
                                            [&](size_t i) { return isSameOn(0, i) && isSameOn(1, i); }, isSameOn))
      continue;
    points_.push_back(point), places.Add(point.at, point.w);
  }
  planar->BeginningConfusion();
  for (int rank = 0; planar->NextConfusion(); ++rank) {
    VekCrvParam start[2], end[2];
    for (int i = 0; i < 2; ++i) {
      planar->GetStartConfusionParam(on[i], start[i], i + 1);
      planar->GetEndConfusionParam(on[i], end[i], i + 1);
    }
    // The function keeps planar alive through its shared pointer and builds the curve when called.
    // It steps again from the beginning, rank + 1 times, so rank 2 takes three steps. That is also
    // where this loop stands, so a call during the loop does not disturb it.
    AddConfusion(start, end, 1, [planar, rank] {
      planar->BeginningConfusion();
      for (int k = 0; k <= rank; ++k) planar->NextConfusion();
      return planar->GetEdgeCurve();
    });
  }
}
