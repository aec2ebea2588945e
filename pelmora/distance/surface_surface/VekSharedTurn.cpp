/*
 * Cuts the search for distances between two surfaces of revolution down to strips when both turn
 * about one axis. The axis of each surface is found first, and a whole ball may take over the axis
 * of the other surface. Both surfaces are then handed on as functions of shares of turn and
 * profile, and the shares that come back become parameter limits. Wherever a condition fails, the
 * whole limits are returned, so the search stays complete.
 */
#include "VekSharedTurn.h"

#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekFacingStrips.h"
#include "VekIsClosed.h"
#include "VekMathConstants.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// The axis, and the parameter that runs round it; -1 when there is none.
int FindAxis(const VekSurface& surface, VekMathAxis& axis) {
  if (surface.IsATypeOf(VekCanonicalSurface::kType))
    return static_cast<const VekCanonicalSurface&>(surface).GetAxis(axis), 0;
  if (surface.IsATypeOf(VekRevolutionSurface::kType))
    return static_cast<const VekRevolutionSurface&>(surface).GetAxis(axis), 1;
  return -1;
}

// One that turns about any axis through its centre.
bool IsWholeBall(const VekSurface& surface, const VekSurLimits& limits) {
  if (!surface.IsATypeOf(VekSphere::kType) || !VekIsClosed(surface, limits, 0)) return false;
  const VekSurNaturalMap& latitude = static_cast<const VekSphere&>(surface).GetMap(2);
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  // From pole to pole the latitude spans pi; a half ball spans only pi / 2 and is refused.
  return std::fabs(latitude.ToNatural(high[1]) - latitude.ToNatural(low[1])) > VekPI - 1e-9;
}

}  // namespace

std::vector<VekSearchedParts> VekFindSearchedParts(const VekSurface* const surfaces[2], const VekSurLimits limits[2],
                                                   bool wantsFarthest) {
  const std::vector<VekSearchedParts> whole{{{limits[0], limits[1]}, std::nullopt}};
  VekMathAxis axes[2];
  const int around[2] = {FindAxis(*surfaces[0], axes[0]), FindAxis(*surfaces[1], axes[1])};
  if (around[0] < 0 || around[1] < 0) return whole;
  constexpr double kOneAxis = 0.01;  // resolutions
  const VekTolerance& tolerance = surfaces[0]->GetToleranceObject();
  // A hundredth of the resolution is the most by which the two axes may differ.
  const double same = kOneAxis * tolerance.Resolution();
  const auto isOn = [&](const VekMathPoint& point, const VekMathAxis& axis, double distance) {
    return ((point - axis.GetOrigin()) ^ axis.GetThirdDirection()).Norm() <= distance;
  };
  VekPlaceOfTurn places[2];
  for (const int s : {0, 1})
    places[s] = [&, s](double turn, double profile) {
      // Shares from 0 to 1 of the limits; which parameter takes the turn depends on the kind of
      // surface.
      VekSurParam at;
      around[s] == 0 ? at.SetParam(turn, profile, limits[s]) : at.SetParam(profile, turn, limits[s]);
      return surfaces[s]->EvalPoint(at);
    };
  VekMathAxis axis = axes[0];
  // The cross product ignores sign, so opposite directions count as one axis; times the model
  // size, it tells how far the axes drift apart.
  if ((axes[0].GetThirdDirection() ^ axes[1].GetThirdDirection()).Norm() * tolerance.ModelSize() > same) {
    // Only its centre counts of a ball, unless the other surface has places on the axis: ways lead through these.
    const int ball = IsWholeBall(*surfaces[0], limits[0]) ? 0 : 1;
    // Index 1 was only assumed above, so it is tested here.
    if (ball == 1 && !IsWholeBall(*surfaces[1], limits[1])) return whole;
    axis = axes[1 - ball];
    constexpr int kSamples = 32;
    // Turn 0 is enough, as turning keeps the distance from the axis.
    for (int i = 0; i <= kSamples; ++i)
      if (isOn(places[1 - ball](0, i / double{kSamples}), axis, tolerance.Resolution())) return whole;
    places[ball] = [&, ball](double, double) { return axes[ball].GetOrigin(); };
  }
  // Parallel axes still have to coincide; for a ball this tests its centre.
  if (!isOn(axes[0].GetOrigin(), axis, same) || !isOn(axes[1].GetOrigin(), axis, same)) return whole;
  std::vector<VekSearchedParts> parts;
  for (const VekFacingStrips& strips : VekFindFacingStrips(axis, places, wantsFarthest, tolerance.Resolution())) {
    parts.push_back(whole[0]);
    if (strips.isMinor) parts.back().notOn = axis;
    for (const int s : {0, 1}) {
      double low[2], high[2];
      limits[s].GetExtremities(low[0], low[1], high[0], high[1]);
      // Kept apart because low is overwritten before high is computed: shares 0.25 and 0.5 of 0 to
      // 4 give 1 to 2.
      const double from = low[around[s]], to = high[around[s]];
      low[around[s]] = std::lerp(from, to, strips.shares[s][0]),
      high[around[s]] = std::lerp(from, to, strips.shares[s][1]);
      parts.back().limits[s] = VekSurLimits(low[0], low[1], high[0], high[1], surfaces[s]->GetParamReference());
    }
  }
  return parts.empty() ? whole : parts;
}
