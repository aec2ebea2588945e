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
  // Lines of several cells may not meet.
  if (way.empty() || surfaces_->GetNumberOfSurfacesU() * surfaces_->GetNumberOfSurfacesV() > 1) return false;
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
  return (IsBarrier(place, 0, most, way) || IsBarrier(place, 1, most, way)) && !TurnsBack(way);
}

// Whether the line of constant u (k = 0) or v (1) through a place is that far, and parts the surface so that each end
// of the curve is as far from the other side.
bool VekLayDownPath::IsBarrier(const double* place, int k, double most, const std::vector<VekLaidStretch>& way) {
  if (isClosed_[k]) return false;
  VekSurLimits part;
  VekSurface* const surface = surfaces_->GetSurface(0, 0, part);
  double limits[4];
  part.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  if (!(place[k] > limits[k] && place[k] < limits[2 + k])) return false;
  const bool startsLow = way.front().uv[0][k] < place[k];
  if ((way.back().uv[1][k] < place[k]) == startsLow) return false;
  for (const int end : {0, 1}) {  // from the side of the other end
    double cut[4];
    std::copy_n(limits, 4, cut);
    cut[startsLow == (end == 1) ? 2 + k : k] = place[k];
    VekMultiSurface side(surface, VekSurLimits(cut[0], cut[1], cut[2], cut[3], surface->GetParamReference()));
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

// Where the surface runs through itself, as a loop does, a way can leave out the loop. The one that runs all along it
// turns back there.
bool VekLayDownPath::TurnsBack(const std::vector<VekLaidStretch>& way) const {
  constexpr int kSteps = 16;
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(0, 0, unused);
  const VekMathVector ahead = way.back().ends[1] - way.front().ends[0];
  VekMathPoint last = way.front().ends[0];
  for (const VekLaidStretch& stretch : way)
    for (int i = 0; i <= kSteps; i += stretch.projection ? kSteps : 1) {
      const double share = i / double{kSteps};
      const VekMathPoint next = surface->EvalPoint(surface->CreateParam(
          std::lerp(stretch.uv[0][0], stretch.uv[1][0], share), std::lerp(stretch.uv[0][1], stretch.uv[1][1], share)));
      if ((next - last) * ahead < -resolution_ * ahead.Norm()) return true;
      last = next;
    }
  return false;
}
