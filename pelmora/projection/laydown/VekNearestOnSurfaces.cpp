/*
 * Projects points of a curve onto a grid of surfaces and seeks the curve's point that is farthest
 * from them. Each projection runs the grid search, then moves the result onto a border or crease
 * that it all but touches, so that neighbouring places can be seen to lie on one line. The search
 * keeps its starting cell from call to call, so at a tie the outcome depends on the place handed
 * in or the cell set last. The farthest point comes from samples, refined where an upper bound
 * leaves room for more.
 */
#include "VekNearestOnSurfaces.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCurve.h"
#include "VekMathInterruption.h"
#include "VekMultiSurface.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"

// The surfaces must exist, as their counts size the list of lines. The search gets its real point
// in Find, before each run.
VekNearestOnSurfaces::VekNearestOnSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekMultiSurface* surfaces)
    : surfaces_(surfaces),
      lines_(static_cast<size_t>(surfaces->GetNumberOfSurfacesU()) *
             static_cast<size_t>(surfaces->GetNumberOfSurfacesV())),
      nearest_(factory, configuration, VekMathPoint(), surfaces) {}

// The limits go in first, so a filled list marks a cell as done even when it has no creases. The
// list of cells keeps its size, so the returned reference stays valid.
const VekNearestOnSurfaces::Lines& VekNearestOnSurfaces::GetLines(int iu, int iv) {
  Lines& lines = lines_[static_cast<size_t>(iu * surfaces_->GetNumberOfSurfacesV() + iv)];
  if (!lines.of[0].empty()) return lines;
  VekSurLimits part;
  const VekSurface* const surface = surfaces_->GetSurface(iu, iv, part);
  double limits[4];
  part.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  // Limits of 0 to 10 in u and 0 to 4 in v arrive as 0, 0, 10, 4 and give {0, 10} and {0, 4}. Find
  // relies on index 0 and 1 being the borders, with creases from 2 on.
  for (const int k : {0, 1}) lines.of[k] = {limits[k], limits[k + 2]};
  for (const VekCrease& crease : VekSurfaceFeatures(*surface, part).FindCreases())
    lines.of[crease.k].push_back(crease.value);
  return lines;
}

const VekBoxTree& VekNearestOnSurfaces::GetBoxes() {
  if (boxes_) return *boxes_;
  std::vector<VekMathBox> boxes(lines_.size());
  size_t cell = 0;
  for (int iu = 0; iu < surfaces_->GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < surfaces_->GetNumberOfSurfacesV(); ++iv, ++cell) {
      VekSurLimits part;
      surfaces_->GetSurface(iu, iv, part)->GetBoundingBox(part, boxes[cell]);
    }
  boxes_ = std::make_unique<VekBoxTree>(boxes);
  return *boxes_;
}

void VekNearestOnSurfaces::Forget() {
  VekSurLimits part;
  surfaces_->GetSurface(0, 0, part);
  double low[2], high[2], u, v;
  part.GetExtremities(low[0], low[1], high[0], high[1]);
  // The middle of the first cell is used because a place on its border could be assigned to a
  // neighbour.
  surfaces_->ConvertLocalToGlobal(0, 0, 0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1]), u, v);
  nearest_.SetGlobalInit(u, v, false);
}

VekNearestPlace VekNearestOnSurfaces::Find(const VekMathPoint& point, const VekNearestPlace* before) {
  VekMathInterruption::Check();
  // Without a usable place before, the search starts from the cell that was set last, not from a
  // fresh state.
  if (before && before->iu >= 0) {
    double u, v;
    surfaces_->ConvertLocalToGlobal(before->iu, before->iv, before->uv[0], before->uv[1], u, v);
    nearest_.SetGlobalInit(u, v, false);
  }
  nearest_.SetPoint(point);
  nearest_.Run();
  VekNearestPlace place;
  nearest_.GetResult(place.distance, place.iu, place.iv, place.uv[0], place.uv[1]);
  // A negative distance means that no cell gave an answer. Infinity makes such a point win the
  // comparison in FindFarthest.
  if (place.distance < 0) {
    place.distance = HUGE_VAL;
    return place;
  }
  VekSurLimits part;
  const VekSurface* const surface = surfaces_->GetSurface(place.iu, place.iv, part);
  constexpr double kOnLine = 0.01;  // resolutions: searches don't end on a crease exactly
  VekMathVector along[2];
  surface->EvalFirstDeriv(surface->CreateParam(place.uv[0], place.uv[1]), along[0], along[1]);
  const Lines& lines = GetLines(place.iu, place.iv);
  for (const int k : {0, 1}) {
    const std::vector<double>& values = lines.of[k];
    // The parameter gap times the length of the derivative approximates a length on the surface.
    // With a resolution of 0.001 the threshold is 0.00001: a gap of 1e-7 at a derivative of length
    // 50 gives 0.000005 and snaps. The threshold shrinks with each hit, so the nearest line wins.
    double least = kOnLine * surface->GetToleranceObject().Resolution();
    for (size_t i = 0; i < values.size(); ++i)
      if (const double away = std::fabs(place.uv[k] - values[i]) * along[k].Norm(); away <= least)
        place.lines[k] = static_cast<int>(i), least = away;
    if (place.lines[k] >= 0) place.uv[k] = values[static_cast<size_t>(place.lines[k])];
  }
  // The parameters may have moved onto a line, so the point is evaluated anew; the distance stays
  // as the search measured it.
  place.point = surface->EvalPoint(surface->CreateParam(place.uv[0], place.uv[1]));
  // A seam is two borders in one: the search may end on either, but the places of one row must stay on one.
  for (const int k : {0, 1}) {
    if (!before || before->iu != place.iu || before->iv != place.iv || before->lines[k] < 0 || before->lines[k] > 1 ||
        place.lines[k] != 1 - before->lines[k])
      continue;
    double uv[2] = {place.uv[0], place.uv[1]};
    uv[k] = lines.of[k][static_cast<size_t>(before->lines[k])];
    // Opposite borders form a seam here only if both parameters give the same point; otherwise the
    // jump is real and the place stays.
    if (surface->EvalPoint(surface->CreateParam(uv[0], uv[1])).DistanceTo(place.point) >
        kOnLine * surface->GetToleranceObject().Resolution())
      continue;
    place.uv[k] = uv[k], place.lines[k] = before->lines[k];
  }
  return place;
}

VekNearestPlace VekNearestOnSurfaces::Find(const VekCurve* curve, double w, const VekNearestPlace* before) {
  VekNearestPlace place = Find(curve->EvalPoint(curve->CreateParam(w)), before);
  place.w = w;
  return place;
}

VekNearestPlace VekNearestOnSurfaces::FindFarthest(const VekCurve* curve, const VekCrvLimits& limits) {
  constexpr int kSamples = 32, kHalvings = 24;
  double low, high;
  limits.GetExtremities(low, high);
  constexpr double kLeast = 0.01;  // resolutions
  const double least = kLeast * curve->GetToleranceObject().Resolution();
  VekNearestPlace farthest;
  // The first place found becomes the farthest unconditionally; later ones must exceed it.
  const auto find = [&](double w, const VekNearestPlace* before) {
    VekNearestPlace place = Find(curve, w, before);
    if (!before || place.distance > farthest.distance) farthest = place;
    return place;
  };
  // Between two places the curve may rise to a narrow peak. Any place of the surfaces gives an upper bound of its
  // height.
  const auto refine = [&](const auto& self, const VekNearestPlace& a, const VekNearestPlace& b, int depth) -> void {
    // With 5 as the greatest distance so far, a stretch bounded by 4.8 is dropped and one bounded
    // by 5.3 is halved. The depth ends the recursion where the bound does not come down.
    if (depth == 0 || GetMostBetween(curve, a, b, least, farthest.distance) <= farthest.distance + least) return;
    const VekNearestPlace middle = find(0.5 * (a.w + b.w), &a);
    self(self, a, middle, depth - 1), self(self, middle, b, depth - 1);
  };
  std::vector<VekNearestPlace> places;
  // The pointer to the last place is used up before push_back can move the list.
  for (const double w : VekSpreadOverArcs(curve, low, high, kSamples))
    places.push_back(find(w, places.empty() ? nullptr : &places.back()));
  for (size_t i = 1; i < places.size(); ++i) refine(refine, places[i - 1], places[i], kHalvings);
  return farthest;
}

// Returns an upper bound of the distance between the curve and the surfaces between two places, refined until it is at
// most `enough`. It is measured to the nearer place, and to those on the straight line of the parameters between them.
double VekNearestOnSurfaces::GetMostBetween(const VekCurve* curve, const VekNearestPlace& a, const VekNearestPlace& b,
                                            double least, double enough) const {
  constexpr int kParts = 8;
  VekSurLimits unused;
  // A straight line of parameters makes sense only within one cell. Otherwise just the two end
  // places serve for the bound.
  const VekSurface* const surface =
      a.iu >= 0 && a.iu == b.iu && a.iv == b.iv ? surfaces_->GetSurface(a.iu, a.iv, unused) : nullptr;
  const auto measure = [&](double share) {
    const VekMathPoint point = curve->EvalPoint(curve->CreateParam(std::lerp(a.w, b.w, share)));
    const double distance = std::min(point.DistanceTo(a.point), point.DistanceTo(b.point));
    // Evaluating the surface could only lower a value that is already low enough.
    if (!surface || distance <= enough) return distance;
    const VekSurParam between =
        surface->CreateParam(std::lerp(a.uv[0], b.uv[0], share), std::lerp(a.uv[1], b.uv[1], share));
    return std::min(distance, point.DistanceTo(surface->EvalPoint(between)));
  };
  std::vector<VekKnownValue> known;
  for (int i = 0; i <= kParts; ++i) known.push_back({i / double{kParts}, measure(i / double{kParts})});
  return VekFindGreatest(measure, known, least, enough).value;
}
