// Decides whether every way of a curve over the surfaces has to go about as far as one that is known.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekLayDownPath.h"
#include "VekMultiSurface.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/factories/DistanceFactories.h"

// How far a way may be compared with one that is known to be as near as any.
static double GetAsNear(double distance, double resolution) { return 1.01 * distance + resolution; }

// A line of constant u or v that parts the surfaces, like the bottom of a valley, is crossed by every way from one side
// to the other. The farthest places of the way lie on such lines. One near its middle also parts what is near the ends.
bool VekLayDownPath::MeetsBarrier(const std::vector<VekLaidStretch>& way) {
  if (way.empty()) return false;
  double most = 0;
  for (const VekLaidStretch& stretch : way) most = std::max(most, stretch.distance);
  const auto isFar = [&](const VekLaidStretch& stretch) { return most <= GetAsNear(stretch.distance, resolution_); };
  size_t best = 0;
  const auto getRank = [&](size_t i) { return std::min(i, way.size() - 1 - i); };
  for (size_t i = 0; i < way.size(); ++i)
    if (isFar(way[i]) && (!isFar(way[best]) || getRank(i) > getRank(best))) best = i;
  const VekLaidStretch& farthest = way[best];

  constexpr int kSteps = 16;
  VekSurLimits part;
  VekSurface* const surface = surfaces_->GetSurface(farthest.iu, farthest.iv, part);
  double place[2] = {0, 0}, distance = -1;
  for (int i = 0; i <= kSteps; i += farthest.projection ? kSteps : 1) {
    const double share = i / double{kSteps};
    double uv[2];
    for (const int k : {0, 1}) uv[k] = std::lerp(farthest.uv[0][k], farthest.uv[1][k], share);
    const double here = surface->EvalPoint(surface->CreateParam(uv[0], uv[1]))
                            .DistanceTo(EvalCurve(std::lerp(farthest.w[0], farthest.w[1], share)));
    if (here > distance) distance = here, std::copy_n(uv, 2, place);
  }
  return IsBarrier(farthest, place, 0, most, way) || IsBarrier(farthest, place, 1, most, way);
}

// Whether the line of constant u (k = 0) or v (1) through a place is that far, and parts the surfaces so that each end
// of the curve is as far from the other side.
bool VekLayDownPath::IsBarrier(const VekLaidStretch& at, const double* place, int k, double most,
                               const std::vector<VekLaidStretch>& way) {
  const int count[2] = {surfaces_->GetNumberOfSurfacesU(), surfaces_->GetNumberOfSurfacesV()};
  // Lines of several cells may not meet.
  if (isClosed_[k] || count[1 - k] > 1) return false;
  const int cell = k ? at.iv : at.iu;
  VekSurLimits part;
  VekSurface* const surface = surfaces_->GetSurface(at.iu, at.iv, part);
  double limits[4];
  part.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  if (!(place[k] > limits[k] && place[k] < limits[2 + k])) return false;
  const auto isLow = [&](const VekLaidStretch& stretch, int end) {
    const int own = k ? stretch.iv : stretch.iu;
    return own < cell || (own == cell && stretch.uv[end][k] < place[k]);
  };
  const bool startsLow = isLow(way.front(), 0);
  if (isLow(way.back(), 1) == startsLow) return false;
  for (const int end : {0, 1}) {  // from the side of the other end
    const bool isSideLow = startsLow == (end == 1);
    const int first = isSideLow ? 0 : cell, n = isSideLow ? cell + 1 : count[k] - cell;
    VekMultiSurface side(k ? 1 : n, k ? n : 1);
    for (int i = 0; i < n; ++i) {
      VekSurLimits own;
      VekSurface* const one = surfaces_->GetSurface(k ? 0 : first + i, k ? first + i : 0, own);
      if (first + i == cell) {
        double cut[4];
        std::copy_n(limits, 4, cut);
        cut[isSideLow ? 2 + k : k] = place[k];
        own = VekSurLimits(cut[0], cut[1], cut[2], cut[3], surface->GetParamReference());
      }
      side.SetSurface(k ? 0 : i, k ? i : 0, one, own);
    }
    const double w = end ? limits_.GetHighParam() : limits_.GetLowParam();
    const double gap = VekNearestOnSurfaces(factory_, configuration_.Get(), &side).Find(EvalCurve(w), nullptr).distance;
    if (most > GetAsNear(gap, resolution_)) return false;
  }
  double ends[2][2];
  for (const int end : {0, 1}) ends[end][k] = place[k], ends[end][1 - k] = limits[2 * end + 1 - k];
  const VekTemporary<VekPLine> line(factory_->CreatePLine(surface->CreateParam(ends[0][0], ends[0][1]),
                                                          surface->CreateParam(ends[1][0], ends[1][1]), surface));
  const std::unique_ptr<VekDistanceMinCrvCrv> gap(
      VekCreateDistanceMin(factory_, configuration_.Get(), curve_, line.get(), VekSkillUnrun));
  gap->SetLimits(limits_, line->GetLimits());
  gap->Run();
  return most <= GetAsNear(gap->GetDistance(), resolution_);
}
