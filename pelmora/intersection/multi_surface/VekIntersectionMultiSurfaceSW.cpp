/*
 * Follows the intersection of two grids from Init to Exit or, in bound mode, draws a line of
 * constant v on one of them. Outside bound mode the first way is followed by fallbacks, each tried
 * only when the outcome so far falls short: extrapolated supports, an interpolating operator, and
 * a start from the middle. Once factory and grids are there, a run answers 1 even without curves,
 * so the result has to be judged by IsResultValid. The modes and points have to be set before the
 * run.
 */
#include "VekIntersectionMultiSurfaceSW.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathPoint2D.h"
#include "VekMultiSurface.h"
#include "VekMultiSurfaceIntersectionFlags.h"
#include "VekOwnedCurves.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurParam.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"

using Flags = VekMultiSurfaceIntersectionFlags;

// The first switch allows extrapolation at all, the second is passed on to ExtrapolateSupports.
// The flag is read here, so changing it later does not affect an existing operator.
VekIntersectionMultiSurfaceSW::VekIntersectionMultiSurfaceSW(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             VekMultiSurface* first, VekMultiSurface* second)
    : VekIntersectionMultiSurfaceCx1(factory, configuration, first, second),
      allowsExtrapolation_{true, Flags::IsActive(Flags::K2V_Allow_ExtrapOffset)} {}

const VekString* VekIntersectionMultiSurfaceSW::GetOperatorId() { return VekIdOf<"VekIntersectionMultiSurface">(); }
VekGeoOpTimer* VekIntersectionMultiSurfaceSW::GetTimer() { return VekTimerOf<"VekIntersectionMultiSurface">(); }

// Any number but 1 selects the first grid.
void VekIntersectionMultiSurfaceSW::SetBoundMode(uchar on, int multiSurface) {
  isBound_ = on != 0, bound_ = multiSurface == 1;
}

// Compares positions at once, so the points must have been set before. An end counts as singular
// only if the passing point next to it lies within the resolution of it.
void VekIntersectionMultiSurfaceSW::SetSingularPassingPoints(uchar first, uchar last) {
  hasSingularities_ = true;
  arePointsSingular_[0] = first != 0, arePointsSingular_[1] = last != 0;
  const auto isAt = [&](int point, int end) {
    return point >= 0 && GetFactory() &&
           points_[static_cast<size_t>(point)].DistanceTo(points_[static_cast<size_t>(end)]) <
               GetFactory()->GetResolution();
  };
  // With Init at index 0 there is no point before it, and point 0 would be compared with itself.
  // On the next line the index becomes -1 in that case, which isAt refuses.
  areEndsSingular_[0] = first && GetInit() > 0 && isAt(0, GetInit());
  areEndsSingular_[1] = last && isAt(GetInit() - 1, GetExit());
}

// Four zeros mean that nothing is blocked. The caller's array is then left untouched, so the
// return value has to be tested first.
uchar VekIntersectionMultiSurfaceSW::GetIndexQuadruple(short directions[4]) {
  const bool isBlocked = blocked_ != std::array<short, 4>{};
  if (isBlocked) std::copy_n(blocked_.begin(), 4, directions);
  return isBlocked;
}

int VekIntersectionMultiSurfaceSW::RunOperator() {
  Reset();
  if (VekReportIf(!GetFactory() || !grids_[0] || !grids_[1])) return 0;
  std::vector<int> between;
  if (points_.empty() || !CollectPoints(true, between)) return 1;
  if (isBound_) {
    FollowBound(between);
    return 1;
  }
  // Even a way that was found is tried again when AreEndsBeside holds, provided that extrapolation
  // is allowed.
  const bool arrives = FindWay(between) && !(allowsExtrapolation_[0] && AreEndsBeside());
  if (!arrives && allowsExtrapolation_[0] && ExtrapolateSupports(allowsExtrapolation_[1])) {
    // The curves of the first try must go before the second one. Its success is not asked for
    // here, as the checks below look at the curves themselves.
    Reset();
    FindWay(between);
  }
  int badPoint;
  uchar reversed;
  if (allowsBackup_ && Flags::IsActive(Flags::K2V_Interpol_AsBackup) && !IsResultValid(badPoint, reversed)) TryBackup();
  if (Flags::IsActive(Flags::WKE2_IntersectionFromCentralPoint) && !keepsInit_ && !IsResultValid(badPoint, reversed))
    TryFromMiddle(between);
  return 1;
}

// Runs an interpolating operator on the same grids and points. The present curves are replaced
// only if its result is valid, otherwise they stay.
void VekIntersectionMultiSurfaceSW::TryBackup() {
  const std::unique_ptr<VekIntersectionMultiSurface> backup(
      VekCreateIntersectionMultiSurface(GetFactory(), configuration_.Get(), grids_[0], grids_[1], 1, 0));
  VekListPtrVekMathPoint points;
  for (VekMathPoint& point : points_) points.Append(&point);
  backup->SetPoints(&points);
  backup->Run();
  int badPoint;
  uchar reversed;
  if (!backup->IsResultValid(badPoint, reversed)) return;
  Reset();
  VekListPtrVekCurve curves;
  backup->GetCurves(&curves);
  result_.assign(curves.begin(), curves.end());
}

// In the plane of the bound's global parameters the way is a line of constant v.
void VekIntersectionMultiSurfaceSW::FollowBound(const std::vector<int>& between) {
  const VekMultiSurface& grid = *grids_[bound_];
  // Takes the first place found for the point and turns its cell and local parameters into global
  // ones. It gives false if the point is not on the bound.
  const auto locate = [&](int point, double x[2]) {
    const std::vector<VekMultiSurfacePoint>& places = Locate(point, bound_);
    if (places.empty()) return false;
    const VekMultiSurfacePoint& place = places.front();
    grid.ConvertLocalToGlobal(place.cell[0], place.cell[1], place.uv[0], place.uv[1], x[0], x[1]);
    return true;
  };
  double from[2], to[2], next[2], low[2], high[2];
  grid.GetGlobalLimits(low[0], low[1], high[0], high[1]);
  // An end beside the bound counts as the place nearest to it on the line through the middle of the points.
  const auto approach = [&](int point, double x[2]) {
    if (!Flags::IsActive(Flags::YRQ_InitBlendBoundWithAnIso) || between.empty()) return false;
    const int middle = between[between.size() / 2];
    if (!locate(middle, x)) return false;
    VekListPtrVekPCurve lines;  // one in each cell
    // The line crosses the whole width of the bound at the v of the middle point. It comes in one
    // piece per cell, so the number of the piece found below is also the cell in u, while the cell
    // in v is that of the middle point.
    grid.CreatePLine(VekMathPoint2D(low[0], x[1]), VekMathPoint2D(high[0], x[1]), lines, 0, nullptr, nullptr);
    const VekOwnedCurves row(GetFactory(), {lines.begin(), lines.end()});
    const Foot foot = FindNearest(points_[static_cast<size_t>(point)], row.list, 0);
    if (!std::isfinite(foot.distance)) return false;
    VekSurParam place;
    static_cast<const VekPCurve*>(row.list[foot.curve])->GetSurParam(foot.at, place);
    double uv[2];
    place.GetParams(uv[0], uv[1]);
    grid.ConvertLocalToGlobal(static_cast<int>(foot.curve), Locate(middle, bound_).front().cell[1], uv[0], uv[1], x[0],
                              x[1]);
    return true;
  };
  // If an end can neither be located nor approached, the result stays empty.
  if (!locate(GetInit(), from) && !approach(GetInit(), from)) return;
  if (!locate(GetExit(), to) && !approach(GetExit(), to)) return;
  // Where the bound has shrunk to a point, v is arbitrary.
  const auto isPoint = [&](const double x[2]) {
    VekMultiSurParam at;
    VekMathVector alongU, alongV;
    grid.CreateParam(x[0], x[1], at);
    grid.EvalFirstDeriv(at, alongU, alongV);
    // The derivative times the range of v estimates the length across the bound: 0.0001 over a
    // range of 2 gives 0.0002, a point at a resolution of 0.001.
    return alongV.Norm() * (high[1] - low[1]) <= GetFactory()->GetResolution();
  };
  // Only from[1] is used for the line. A start without a v of its own takes that of the other end,
  // and if both lack one, the middle point gives it.
  if (isPoint(from)) from[1] = to[1];
  if (isPoint(from) && isPoint(to) && !between.empty() && locate(between[between.size() / 2], next)) from[1] = next[1];
  VekListPtrVekPCurve lines;
  const double epsg = GetModelTolerance().Epsg();
  const auto add = [&](double a, double b) {
    if (std::fabs(b - a) > epsg)
      grid.CreatePLine(VekMathPoint2D(a, from[1]), VekMathPoint2D(b, from[1]), lines, 0, nullptr, nullptr);
  };
  if (!grid.IsC0ClosedU()) {
    add(from[0], to[0]);
  } else {
    // The points show in which direction the way leads. Without any, it is the shorter one.
    const double turn = high[0] - low[0];
    // The way in u from the start going forward, across the seam if needed. On a range of 0 to 10
    // from 8, a target at 3 is 3 - 8 + 10 = 5 ahead.
    const auto getAhead = [&](double u) { return u < from[0] ? u - from[0] + turn : u - from[0]; };
    const double ahead = getAhead(to[0]);
    // Start and end at the same u mean a full turn. The order of the first and last points then
    // gives the direction, and it is forward without them.
    const bool isWhole = std::min(ahead, turn - ahead) <= epsg;
    bool isForward = ahead <= turn / 2;
    double last[2];
    if (isWhole)
      isForward = between.empty() || !locate(between.front(), next) || !locate(between.back(), last) ||
                  getAhead(next[0]) <= getAhead(last[0]);
    else if (!between.empty() && locate(between[between.size() / 2], next))
      isForward = getAhead(next[0]) <= ahead;
    // The first value is where the way leaves the range, the second where it enters again. An end
    // lying on the seam is moved to the side that avoids an empty piece.
    const double seam[2] = {isForward ? high[0] : low[0], isForward ? low[0] : high[0]};
    const double start = std::fabs(from[0] - seam[0]) <= epsg ? seam[1] : from[0];
    const double end = std::fabs(to[0] - seam[1]) <= epsg ? seam[0] : to[0];
    // Going forward from 8 to 3, the way is split into 8 to 10 and 0 to 3. A full turn from 0 has
    // its end moved to 10 and stays one piece.
    if (isForward ? end > start + epsg : end < start - epsg)
      add(start, end);
    else
      add(start, seam[0]), add(seam[1], end);
  }
  result_.assign(lines.begin(), lines.end());
}
