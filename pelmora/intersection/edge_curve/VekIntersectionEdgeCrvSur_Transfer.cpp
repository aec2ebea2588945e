// The way of a surface through the gap between two curves of an edge curve, and the geometry of solutions.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekMapX.h"
#include "VekMathHomotopyTwoSystems.h"
#include "VekMeetingSystem.h"
#include "VekMergedCurve.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPointOnEdgeCurve.h"
#include "VekToleranceOf.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekDistortionUtility.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionEdgeCrvSur.h"

// Around the limits there is room for one gap: on the other curve a solution may lie just beyond them.
VekMathIntervalND VekIntersectionEdgeCrvSur::GetDomain(int side, double u, double v) const {
  double low[3], high[3], lengths[2] = {1, 1};
  surfaceLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const VekCrvLimits range = GetRange(side);
  range.GetExtremities(low[2], high[2]);
  // The third argument is a thousandth of the shorter side of the surface limits: for limits 10 by
  // 2 it is 0.002. The lengths are taken at (u, v) alone, so the domain depends on the place that
  // the caller passes.
  VekDistortionUtility::ComputeParameterDistortionOnSurface(surface_, surface_->CreateParam(u, v),
                                                            1e-3 * std::min(high[0] - low[0], high[1] - low[1]),
                                                            lengths, surfaceLimits_);
  // Lengths per unit of each parameter turn the gap into a parameter slack. A gap of 0.02 at speed
  // 4 widens the limits by 0.005 on both sides. Where a speed is zero there is nothing to divide
  // by, and the limits stay as they are.
  const double speeds[3] = {lengths[0], lengths[1], GetSpeed(side, 0.5 * (low[2] + high[2]))}, gap = GetGap();
  VekMathIntervalND domain(3);
  for (int k = 0; k < 3; ++k) {
    const double slack = speeds[k] > 0 ? gap / speeds[k] : 0;
    domain.SetMin(k, low[k] - slack), domain.SetMax(k, high[k] + slack);
  }
  return domain;
}

// The system is built anew for each call and without a mapping, so x[2] is a parameter of
// curves_[side] itself. When the solver fails, x is left untouched.
bool VekIntersectionEdgeCrvSur::SolveMeeting(int side, const VekMathIntervalND& domain, double* x) const {
  return VekMeetingSystem(configuration_.Get(), *surface_, *curves_[side], VekToleranceOf(factory_)).Solve(domain, x);
}

// The same, but only nearby.
bool VekIntersectionEdgeCrvSur::Polish(int side, double* x) const {
  // Works on a copy, so that x keeps the starting place both when the solver fails and when its
  // answer is refused as too far away.
  double at[3] = {x[0], x[1], x[2]};
  if (!SolveMeeting(side, GetDomain(side, x[0], x[1]), at)) return false;
  // The solver may arrive at another crossing. But where the surface runs flat through a gap, the right place may be
  // far away, too.
  constexpr double kFarthest = 100;  // gaps
  // The move is measured between points of the surface, not in u and v, whose scale says nothing
  // about length. With a gap of 0.01 the place may move by 1 at most.
  const VekMathPoint from = surface_->EvalPoint(surface_->CreateParam(x[0], x[1])),
                     to = surface_->EvalPoint(surface_->CreateParam(at[0], at[1]));
  if (from.DistanceTo(to) > kFarthest * GetGap()) return false;
  std::copy_n(at, 3, x);
  return true;
}

// Returns where the solution ends on the first curve.
double VekIntersectionEdgeCrvSur::TransferToOther(const Start& start, int side) {
  const int other = 1 - side;
  // start.weight counts from the first curve to the second. A start at 0.75 that leaves from side
  // 1 has 0.25 of the gap behind it. Weight 0 means that the start lies on this curve itself.
  const double weight = side == 0 ? start.weight : 1 - start.weight;  // from this curve on
  double from[3] = {start.u, start.v, start.on[side]};
  if (weight == 0 && !Polish(side, from)) {  // a contact
    AddPoint(start, nullptr);
    return start.on[0];
  }
  Start at = start;
  // From here on the two entries of at.on belong together: the second is the first carried over to
  // the other curve. The untouched start is still needed above, for a contact that cannot be
  // polished.
  at.u = from[0], at.v = from[1], at.on[side] = from[2], at.on[other] = CarryOver(side, from[2]);

  VekMathSetOfPointsND track(2);
  track.AddPoint(from);
  double to[3] = {at.u, at.v, at.on[other]};
  // When the surface is clear of running along the curve, one Newton solution on the other curve
  // is tried first, which leaves a track of two points. Otherwise, or when that fails, the way is
  // followed step by step below.
  const bool isClear = !RunsAlong(at, side);
  if (!isClear || !Polish(other, to)) {
    const VekTolerance& tolerance = VekToleranceOf(factory_);
    // Both systems must have the same unknowns for the homotopy to lead from one to the other. The
    // mapping gives the second system the parameter of curves_[side] as its t, which is why the
    // last t of the path is carried over before it is used on the other curve.
    VekMeetingSystem here(configuration_.Get(), *surface_, *curves_[side], tolerance),
        there(configuration_.Get(), *surface_, *curves_[other], tolerance, maps_[side].get());
    VekMathHomotopyTwoSystems homotopy(3, &here.Get(), &there.Get());
    VekMathSetOfPointsND weights(1), path(3);
    const int diagnostic = homotopy.SolveHomotopy(from, GetDomain(side, from[0], from[1]), weight, weights, path);
    const int last = path.GetNumberOfPoints() - 1;
    if (diagnostic != 0 || last < 1) {  // the surface ends in the gap, or passes beside the other curve
      AddPoint(at, nullptr);
      return at.on[0];
    }
    // Leaves out both ends of the path: the first is in the track already, and the last is added
    // after polishing. Of five points, those with index 1 to 3 go in.
    for (int i = 1; i < last; ++i) track.AddPoint(path[i]);
    to[0] = path[last][0], to[1] = path[last][1], to[2] = CarryOver(side, path[last][2]);
    // A failure does no harm here, since Polish then leaves the end of the homotopy in place.
    Polish(other, to);
  }
  track.AddPoint(to);
  // to[2] belongs to the other curve. From side 0 that is the second curve, so it is carried back;
  // from side 1 it is on the first curve already.
  const double end = side == 0 ? CarryOver(1, to[2]) : to[2];

  double length = 0;
  for (int i = 1; i < track.GetNumberOfPoints(); ++i)
    length += surface_->EvalPoint(surface_->CreateParam(track[i - 1][0], track[i - 1][1]))
                  .DistanceTo(surface_->EvalPoint(surface_->CreateParam(track[i][0], track[i][1])));
  // Curves that are one within the resolution have nothing between them, however flat the surface runs there.
  const bool hasLength = length > resolution_ && edgeCurve_->GetMaxGap() > resolution_;
  // Only a start on the curve itself shrinks to a point here. One from inside the gap is kept as a
  // curve with hasLength false, and Merge then gives it two ends but no merged curve.
  if (!hasLength && weight == 0) {
    at.on[other] = to[2];
    AddPoint(at, to);
    return end;
  }
  Curve curve;
  curve.hasLength = hasLength;
  curve.given = start.given;
  curve.track = track;
  curve.ends[1] = {curves_[other], to[2], nullptr};
  if (weight == 0) {
    curve.ends[0] = {curves_[side], at.on[side], nullptr};
  } else {
    // A start inside the gap lies on neither curve, so its end is stored as a parameter of the
    // edge curve, with a null curve. The comparison with the limits is exact: just a start that
    // took over the very parameter of a limit gets that limit's point.
    VekCrvParam onEdge;
    edgeCurve_->GetEquivalentParam(curves_[side]->CreateParam(at.on[side]), curves_[side], edgeCurve_, onEdge);
    curve.ends[0] = {nullptr, onEdge.GetParam(), nullptr};
    for (const VekPointOnEdgeCurve* const limit : ends_) {
      VekCrvParam param;
      limit->GetParam(curves_[side], param);
      if (param.GetParam() == at.on[side]) curve.ends[0].point = const_cast<VekPointOnEdgeCurve*>(limit);
    }
  }
  curvesFound_.push_back(std::move(curve));
  return end;
}

void VekIntersectionEdgeCrvSur::AddPoint(const Start& start, const double* uvOnOther) {
  Point point = {{start.on[0], start.on[1]}, {}, nullptr, start.given};
  // The start's (u, v) goes to the curve it is nearer to: weight 0.3 fills slot 0, weight 1 fills
  // slot 1, and exactly 0.5 counts as the first. Without a place for the other curve, both slots
  // get the same one.
  const int side = start.weight > 0.5;
  point.onSurface[side] = surface_->CreateParam(start.u, start.v);
  point.onSurface[1 - side] = uvOnOther ? surface_->CreateParam(uvOnOther[0], uvOnOther[1]) : point.onSurface[side];
  // It may be one of the points that the caller gave.
  for (const Start& given : given_) {
    // Parameter differences are multiplied by the speed, so that they compare with the resolution
    // as lengths. The first given point that matches is kept, and later ones are skipped.
    bool isSame = given.given != nullptr;
    for (int k = 0; k < 2 && curves_[k]; ++k)
      isSame = isSame && std::fabs(given.on[k] - start.on[k]) * GetSpeed(k, start.on[k]) <= resolution_;
    if (!isSame || point.point) continue;
    point.point = const_cast<VekPointOnEdgeCurve*>(given.given);
  }
  points_.push_back(point);
}

// --- Geometry

double VekIntersectionEdgeCrvSur::GetEdgeParam(const End& end) const {
  if (!end.curve) return end.param;
  VekCrvParam onEdge;
  edgeCurve_->GetEquivalentParam(end.curve->CreateParam(end.param), end.curve, edgeCurve_, onEdge);
  return onEdge.GetParam();
}

VekPointOnEdgeCurve* VekIntersectionEdgeCrvSur::MakePoint(const End& end) const {
  if (end.point) return end.point;
  VekCurve* const curve = end.curve ? end.curve : edgeCurve_;
  return factory_->CreatePointOnEdgeCurve(curve, curve->CreateParam(end.param), edgeCurve_);
}

VekEdgeCurve* VekIntersectionEdgeCrvSur::GetMergedCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  if (VekReportMissing(factory_, edgeCurve_, surface_) || !GetCurve()) return nullptr;
  // The merging is done on the first request and kept. The test looks at the ends and not at
  // merged, because a solution that is a mere place has ends but no merged curve.
  Curve& curve = curvesFound_[static_cast<size_t>(currentCurve_)];
  if (!curve.mergedEnds[0]) Merge(curve);
  start = curve.mergedEnds[0], end = curve.mergedEnds[1];
  return curve.merged;
}

void VekIntersectionEdgeCrvSur::Merge(Curve& curve) const {
  const double onEdge[2] = {GetEdgeParam(curve.ends[0]), GetEdgeParam(curve.ends[1])};
  // The limits have to ascend, while onEdge keeps the order of the ends, which the points at the
  // bottom rely on.
  const VekCrvParam from = edgeCurve_->CreateParam(std::min(onEdge[0], onEdge[1])),
                    to = edgeCurve_->CreateParam(std::max(onEdge[0], onEdge[1]));
  const bool isOnSurface = edgeCurve_->GetCurveOn(surface_) != nullptr;
  // A way straight through the gap stands for one place of the edge curve.
  const bool isPlace =
      edgeCurve_->EvalPoint(from).DistanceTo(edgeCurve_->EvalPoint(to)) <= resolution_ && curve.stretch < 0;
  if (isOnSurface && curve.hasLength) curve.merged = edgeCurve_;
  if (isOnSurface || !curve.hasLength || isPlace) {
    for (int i = 0; i < 2; ++i) {
      const VekPointOnEdgeCurve* const given = curve.hasLength ? nullptr : FindGiven(curve.ends[i]);
      curve.mergedEnds[i] =
          given && !curve.ends[i].point ? const_cast<VekPointOnEdgeCurve*>(given) : MakePoint(curve.ends[i]);
    }
    return;
  }
  VekPCurve* onSurface = nullptr;
  if (curve.stretch >= 0) {
    // The curve can only be reached by stepping from the beginning, so rank 0 takes one NextCurve
    // and rank 2 takes three. This moves the cursor of the shared meeting.
    const Stretch& stretch = stretches_[static_cast<size_t>(curve.stretch)];
    stretch.meeting->BeginningCurve();
    for (int i = 0; i <= stretch.rank; ++i) stretch.meeting->NextCurve();
    onSurface = stretch.meeting->GetPCurve();
  } else if (curve.track.GetNumberOfPoints() == 2) {
    onSurface = factory_->CreatePLine(surface_->CreateParam(curve.track[0][0], curve.track[0][1]),
                                      surface_->CreateParam(curve.track[1][0], curve.track[1][1]), surface_);
  } else {
    onSurface = factory_->CreatePSpline(curve.track, 0, 1, surface_);
  }
  if (!onSurface) return VekOzmnull();

  constexpr double kWidest = 100;  // resolutions
  const VekCrvLimits limits(from, to), onPCurve = onSurface->GetLimits();
  // The tolerance is the larger of 100 resolutions and the gap plus one. At resolution 0.001 a gap
  // of 0.05 gives 0.1, and a gap of 0.3 gives 0.301. If no confusion yields an edge curve, the two
  // curves are merged directly.
  const std::unique_ptr<VekTryConfusionCrvCrv> confusion(
      VekCreateTryConfusionCrvCrv(factory_, configuration_.Get(), edgeCurve_, limits, onSurface, onPCurve,
                                  std::max(kWidest * resolution_, GetGap() + resolution_)));
  confusion->Run();
  if (confusion->NextConfusion()) curve.merged = confusion->GetEdgeCurve();
  if (!curve.merged)
    curve.merged = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateMergedCurve(
        edgeCurve_, limits, onSurface, onPCurve);
  for (int i = 0; i < 2; ++i) {
    const VekCrvParam& end = i == 0 ? onPCurve.GetLow() : onPCurve.GetHigh();
    // For onEdge {0.8, 0.3}, from is 0.3 and to is 0.8, so the low end of the curve on the surface
    // is paired with 0.8 and its high end with 0.3.
    const VekCrvParam& onEdgeCurve = (onEdge[i] == from.GetParam()) ? from : to;
    // The curve on the surface runs as the track does: from the first end to the last.
    curve.mergedEnds[i] = factory_->CreatePointOnEdgeCurve(edgeCurve_, onEdgeCurve, onSurface, end, curve.merged);
  }
}
