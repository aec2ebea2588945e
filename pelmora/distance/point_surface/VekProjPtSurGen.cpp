#include "pelmora/distance/VekProjPtSurGen.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathConstants.h"
#include "VekOzmnull.h"
#include "VekPtSurSearch.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekReplayLoader.h"

struct VekProjPtSurGen::Foot {
  VekPtSurPlace place;
  VekSurParam param;
  int side;
};

VekProjPtSurGen::VekProjPtSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekMathPoint& point, const VekSurface* surface)
    : VekPtSur(factory, configuration, point, surface, true) {}

VekProjPtSurGen::~VekProjPtSurGen() = default;

const VekString* VekProjPtSurGen::GetOperatorId() {
  static const VekString id("VekProjPtSurGen");
  return &id;
}

// Whether the normal at a place passes the point within the resolution.
bool VekProjPtSurGen::IsFoot(const VekPtSurPlace& place, Foot& foot) const {
  foot.place = place;
  foot.param = VekSurParam(place.at[0], place.at[1], surface_->GetParamReference());
  foot.param.AttachTo(place.patch[0], place.patch[1]);
  const VekMathVector gap = point_ - surface_->EvalPoint(foot.param);
  VekMathVector normal;
  const bool hasNormal = surface_->EvalNormal(foot.param, normal) && normal.Norm() > 0;
  if (hasNormal) normal = normal * (1 / normal.Norm());
  foot.side = hasNormal ? GetSide(gap * normal, tolerance_->Epsg()) : 0;
  return gap.Norm() <= resolution_ || (hasNormal && (gap ^ normal).Norm() <= resolution_);
}

int VekProjPtSurGen::RunOperator() {
  ResetSolutions();
  diagnostic_ = 0;
  if (!surface_ || !basicSurface_ || !GetFactory()) {
    VekOzmnull();
    return 0;
  }
  if (limits_.IsEmpty()) return 0;
  if (distanceBoundMode_ && boxMode_ && !box_.IsContaining(point_, maxDistanceBound_)) return 0;
  if (!search_) search_ = std::make_unique<VekPtSurSearch>(*basicSurface_, surface_->GetLimits());
  search_->SetAsker(this);
  search_->SetMaxDistance(distanceBoundMode_ ? maxDistanceBound_ : VekMathInfinite * tolerance_->Scale());

  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  std::vector<Foot> feet;
  Foot foot;
  const auto find = [&](double u0, double v0, double u1, double v1) {
    const double from[2] = {u0, v0}, to[2] = {u1, v1};
    search_->SetLimits(from, to);
    const std::vector<VekPtSurPlace> places = search_->FindFeet(point_);
    if (!search_->IsComplete()) diagnostic_ = 7;
    return places;
  };
  for (const VekPtSurPlace& place : find(low[0], low[1], high[0], high[1]))
    if (IsFoot(place, foot)) feet.push_back(foot);
  if (!InteriorSol) {
    // Feet that lie beyond the limits by no more than the resolution can tell: borders, then corners.
    const double borders[8][4] = {
        {low[0], low[1], low[0], high[1]},    {low[0], low[1], high[0], low[1]},  {high[0], low[1], high[0], high[1]},
        {low[0], high[1], high[0], high[1]},  {low[0], low[1], low[0], low[1]},   {low[0], high[1], low[0], high[1]},
        {high[0], high[1], high[0], high[1]}, {high[0], low[1], high[0], low[1]},
    };
    for (const double* border : borders)
      for (const VekPtSurPlace& place : find(border[0], border[1], border[2], border[3]))
        if (IsFoot(place, foot) && std::none_of(feet.begin(), feet.end(), [&](const Foot& known) {
              return search_->IsOneFoot(known.place, place, resolution_);
            }))
          feet.push_back(foot);
  }
  // Where one is wanted, the last to count stays.
  if (BestSolution)
    std::stable_sort(feet.begin(), feet.end(),
                     [](const Foot& a, const Foot& b) { return a.place.squareDistance > b.place.squareDistance; });
  for (const Foot& found : feet) AddSolution(found.param, found.place.squareDistance, found.side);
  return 0;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjPtSurGen(VekOzmStream& stream, short level, short version) {
  return VekLoadVekPtSur_ProjInclDist_Explicit(stream, level, version, 5);
}
static const VekReplayLoader loader("VekProjPtSurGen", &VekLoadVekProjPtSurGen);
