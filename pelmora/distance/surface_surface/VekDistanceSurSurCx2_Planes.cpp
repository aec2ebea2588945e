// Distances from planes: all other surfaces have a height above them.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekDistanceSurSurCx2.h"
#include "VekGetReach.h"
#include "VekKeepOneOfEach.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekPieceExtent.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

void VekDistanceSurSurCx2::RunPlaneSurface(const VekPlane& plane) {
  const VekTolerance& tolerance = GetModelTolerance();
  // Common places are a rounding error apart, and count however small the bound is.
  const double reach = hasBound_ ? std::max(VekGetReach(std::sqrt(squareBound_), tolerance), tolerance.Epsg())
                                 : 4 * tolerance.ModelSize();
  const bool isParallel = IsParallelTo(plane);
  std::vector<VekSurSurPlaces> known;
  if (WantsLeast()) {
    VekSurSurPlaces nearest;
    if (!FindNearest(reach, nearest)) return;
    if (isParallel) {
      if (!IsRightAbove(plane, nearest)) return;
      MoveToCentre(nearest);
      return AddSolution(nearest, 2);
    }
    if (nearest.squareDistance <= GetModelTolerance().SquareResolution()) {
      AddIntersectionCurves();
      if (!curves_.empty()) MoveToCurve(plane, *curves_[0].on[0], nearest);
      AddSolution(nearest, 2);
      if (GetOzmLevel(configuration_.Get(), "VekDistanceSurSurCx2::RunPlaneSurface") <
          VekOzmVersionLevel_DistancePlnSur_SafeRun)
        ForgetCurves();
      return;
    }
    if (!WantsAll()) {
      if (IsRightAbove(plane, nearest) || FacesPlane(plane)) AddSolution(nearest, 0);
      return;
    }
    if (IsRightAbove(plane, nearest)) known.push_back(nearest);
  }
  // All other results are heights over the plane: the greatest ones wherever their feet lie, the least ones inside its
  // limits. The older rule keeps all of them.
  const bool heedsLimits =
      WantsLeast() && GetOzmLevel(configuration_.Get(), "VekDistanceSurSurCx2::MinimizationOnPlaneSurface") >=
                          VekOzmVersionLevel_DistanceSurSurCx2_PlaneSurface_Perfo;
  VekMathPlane frame;
  plane.GetPlane(frame);
  // The heights of all of the first surface count, also far from the plane. Only where straight lines of it are level,
  // the part near the plane stands for them.
  if (!RunsAlong(frame)) {
    std::copy_n(limits_, 2, searched_);
    FindCreases();
  }
  double low[2], high[2];
  limits_[1].GetExtremities(low[0], low[1], high[0], high[1]);
  const VekSurface& shape = *surfaces_[0]->GetBasicSurface();
  const bool hasLevelLines = (shape.IsATypeOf(VekCylinder::kType) || shape.IsATypeOf(VekTabulatedCylinder::kType)) &&
                             heedsLimits && RunsAlong(frame);
  // All places on a level line are as near to the plane: one above its limits stands for them.
  const auto moveAlongLine = [&](VekSurSurPlaces& places) {
    double first[2], last[2], from = 0, to = 1;
    limits_[0].GetExtremities(first[0], first[1], last[0], last[1]);
    VekSurSurPlaces ends[2] = {places, places};
    ends[0].x[1] = first[1], ends[1].x[1] = last[1];
    for (VekSurSurPlaces& end : ends) MoveToFoot(end);
    for (int k = 0; k < 2; ++k) {
      const double start = ends[0].x[2 + k], way = ends[1].x[2 + k] - start;
      if (std::fabs(way) <= GetModelTolerance().Epsg()) continue;
      const auto [enters, leaves] = std::minmax({(low[k] - start) / way, (high[k] - start) / way});
      from = std::max(from, enters), to = std::min(to, leaves);
    }
    if (from > to) return;
    const double at = (places.x[1] - first[1]) / (last[1] - first[1]);
    places.x[1] = std::lerp(first[1], last[1], std::clamp(at, from, to));
  };
  const auto isBeside = [&](VekSurSurPlaces& places) {  // the plane; sets the foot on it
    if (hasLevelLines) moveAlongLine(places);
    MoveToFoot(places);
    bool isInside = true;
    for (int k = 0; k < 2; ++k) {
      const double foot = places.x[2 + k];
      isInside =
          isInside && foot >= low[k] - GetModelTolerance().Epsg() && foot <= high[k] + GetModelTolerance().Epsg();
    }
    return heedsLimits && !isInside;
  };
  VekSurSurNearest search = MakeSearch(frame.GetNormal());
  std::vector<VekSurSurPlaces> found(1);
  if (WantsAll()) {
    found = search.FindAll(reach, known);
    std::erase_if(found, isBeside);  // before one of them stands for a whole line
    found = KeepOneOfEach(found, frame.GetNormal());
  } else if (!FindBest(reach, frame.GetNormal(), found[0])) {
    return;
  }
  for (VekSurSurPlaces& places : found)
    if (!isBeside(places)) AddSolution(places, WantsAll() || isParallel ? 2 : 0);
}

// --- Planes

bool VekDistanceSurSurCx2::IsRightAbove(const VekPlane& plane, const VekSurSurPlaces& places) const {
  VekMathPlane frame;
  plane.GetPlane(frame);
  return ((EvalPoint(0, places.x) - EvalPoint(1, places.x + 2)) ^ frame.GetNormal()).Norm() <=
         GetModelTolerance().Resolution();
}

// Sets the place on the plane right below that of the first surface.
void VekDistanceSurSurCx2::MoveToFoot(VekSurSurPlaces& places) const {
  const VekPlane& plane = *GetPlane(1);
  VekMathPlane frame;
  plane.GetPlane(frame);
  double natural[2];
  frame.Project(EvalPoint(0, places.x), natural[0], natural[1]);
  for (int k = 0; k < 2; ++k) places.x[2 + k] = plane.GetMap(k + 1).ToParameter(natural[k]);
}

// Whether the straight lines of the first surface, a cylinder or an extruded surface, keep their height over the plane.
// Kinds of which no part is left out may answer anything.
bool VekDistanceSurSurCx2::RunsAlong(const VekMathPlane& plane) const {
  const VekSurface& shape = *surfaces_[0]->GetBasicSurface();
  if (shape.IsATypeOf(VekPlane::kType) || shape.IsATypeOf(VekCone::kType)) return false;
  double low[2], high[2];
  limits_[0].GetExtremities(low[0], low[1], high[0], high[1]);
  const double end[2] = {low[0], high[1]};
  return std::fabs((EvalPoint(0, end) - EvalPoint(0, low)) * plane.GetNormal()) <= GetModelTolerance().Resolution();
}

// Whether the first surface has a point right above or below the limits of the plane.
bool VekDistanceSurSurCx2::FacesPlane(const VekPlane& plane) const {
  VekMathPoint origin;
  VekMathVector axes[2];
  plane.GetAxis(origin, axes[0], axes[1]);
  double low[2], high[2], middle[2], half[2];
  limits_[1].GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    const VekSurNaturalMap& map = plane.GetMap(k + 1);
    const double from = map.ToNatural(low[k]), to = map.ToNatural(high[k]);
    middle[k] = axes[k] * (origin - VekMathPoint()) + 0.5 * (from + to), half[k] = 0.5 * std::fabs(to - from);
  }
  VekSurfacePieces pieces(*surfaces_[0]->GetBasicSurface(), limits_[0]);
  pieces.Prepare();
  std::vector<int> waiting{VekSurfacePieces::kAll};
  while (!waiting.empty()) {
    VekMathInterruption::Check();
    const int piece = waiting.back();
    waiting.pop_back();
    bool isApart = false, isOver = true;
    for (int k = 0; k < 2; ++k) {
      const VekPieceExtent extent = VekGetExtent(pieces, piece, axes[k], GetModelTolerance().ModelSize());
      // What only touches the border of the plane is over it.
      const double gap = std::fabs(extent.middle - middle[k]) - half[k] - GetModelTolerance().Resolution();
      isApart = isApart || gap > extent.reach;
      isOver = isOver && (gap <= -extent.reach || extent.reach < GetModelTolerance().Resolution());
    }
    if (isApart) continue;
    if (isOver) return true;
    int parts[2];
    for (int k = pieces.Split(piece, parts) - 1; k >= 0; --k) waiting.push_back(parts[k]);
  }
  return false;
}

// Whether the first surface is a plane too, and over the size of both their distance changes by less than the
// resolution.
bool VekDistanceSurSurCx2::IsParallelTo(const VekPlane& plane) const {
  const VekPlane* const other = GetPlane(0);
  if (!other) return false;
  VekMathPlane frames[2];
  other->GetPlane(frames[0]), plane.GetPlane(frames[1]);
  double diagonal = 0;
  for (int s = 0; s < 2; ++s) {
    double low[2], high[2];
    limits_[s].GetExtremities(low[0], low[1], high[0], high[1]);
    diagonal = std::max(diagonal, EvalPoint(s, low).DistanceTo(EvalPoint(s, high)));
  }
  return (frames[0].GetNormal() ^ frames[1].GetNormal()).Norm() * diagonal < GetModelTolerance().Resolution();
}

// Parallel planes are equally near in many places. The middle of one of them is reported.
void VekDistanceSurSurCx2::MoveToCentre(VekSurSurPlaces& places) const {
  for (int s = 0; s < 2; ++s) {
    double low[2], high[2], uv[2], x, y;
    limits_[s].GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k) uv[k] = 0.5 * (low[k] + high[k]);
    const VekPlane& other = *GetPlane(1 - s);
    VekMathPlane frame;
    other.GetPlane(frame);
    const VekMathPoint centre = EvalPoint(s, uv);
    frame.Project(centre, x, y);
    const double foot[2] = {other.GetMap(1).ToParameter(x), other.GetMap(2).ToParameter(y)};
    limits_[1 - s].GetExtremities(low[0], low[1], high[0], high[1]);
    if (foot[0] < low[0] || foot[0] > high[0] || foot[1] < low[1] || foot[1] > high[1]) continue;
    const double distance = frame.DistanceTo(centre);
    if (distance > std::sqrt(places.squareDistance) + GetModelTolerance().Epsg()) continue;
    std::copy(uv, uv + 2, places.x + 2 * s), std::copy(foot, foot + 2, places.x + 2 * (1 - s));
    places.squareDistance = distance * distance;
    return;
  }
}

// One place stands for all where the plane cuts the first surface: the start of the first curve. On the line in which
// two planes meet it is the place nearest to the middle between their origins, or the middle of the line.
void VekDistanceSurSurCx2::MoveToCurve(const VekPlane& plane, const VekPCurve& curve, VekSurSurPlaces& places) const {
  const VekCrvLimits limits = curve.GetLimits();
  VekCrvParam at = limits.GetLow();
  VekMathPlane frame;
  plane.GetPlane(frame);
  if (const VekPlane* const other = GetPlane(0)) {
    VekMathPlane otherFrame;
    other->GetPlane(otherFrame);
    const VekMathPoint start = curve.EvalPoint(limits.GetLow());
    const VekMathVector chord = curve.EvalPoint(limits.GetHigh()) - start;
    const VekMathPoint middle = frame.GetOrigin() + (otherFrame.GetOrigin() - frame.GetOrigin()) * 0.5;
    const double ratio = (middle - start) * chord / chord.SquareNorm();
    at.SetParam(ratio >= 0 && ratio <= 1 ? ratio : 0.5, limits);
  }
  const VekSurParam onFirst = curve.GetSurParam(at);
  onFirst.GetParams(places.x[0], places.x[1]);
  MoveToFoot(places);
  places.squareDistance = 0;
}

void VekDistanceSurSurCx2::AddIntersectionCurves() {
  VekSurface* const surfaces[2] = {const_cast<VekSurface*>(surfaces_[0]), const_cast<VekSurface*>(surfaces_[1])};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(GetFactory(), configuration_.Get(), surfaces[0], surfaces[1], VekSkillUnrun));
  meeting->HoldDomain(&limits_[0], &limits_[1]);
  meeting->Run();
  for (meeting->BeginningCurve(); meeting->NextCurve();) {
    curves_.push_back({{nullptr, nullptr}, {false, false}});
    for (int s = 0; s < 2; ++s) curves_.back().on[s] = meeting->GetPCurve(surfaces[s]);
  }
}
