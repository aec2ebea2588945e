/*
 * Shortens the search for distances between two surfaces that both close round one common axis.
 * Turning both together changes no distance, so one of them can be held to a thin strip of its
 * turn while the other keeps all of it. FindTurn finds the axes, StaysBesideAxis rules out
 * profiles that touch or cross theirs, and the limits are changed in place, for one surface at
 * most.
 */
#include "VekNarrowFreeTurn.h"

#include <cmath>
#include <optional>

#include "VekIsClosed.h"
#include "VekMathConstants.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

struct Turn {
  VekMathAxis axis;
  int k;        // the parameter that runs round
  bool isBall;  // turns about any axis through its centre
};

std::optional<Turn> FindTurn(const VekSurface& surface, const VekSurLimits& limits) {
  Turn turn{{}, 0, false};
  if (surface.IsATypeOf(VekCanonicalSurface::kType)) {
    const auto& canonical = static_cast<const VekCanonicalSurface&>(surface);
    canonical.GetAxis(turn.axis);
    const VekSurNaturalMap& latitude = canonical.GetMap(2);
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    // The latitudes must span nearly a half turn: from -90 to 90 degrees passes, a half ball from
    // 0 to 90 does not.
    turn.isBall = surface.IsATypeOf(VekSphere::kType) &&
                  std::fabs(latitude.ToNatural(high[1]) - latitude.ToNatural(low[1])) > VekPI - 1e-9;
  } else if (surface.IsATypeOf(VekRevolutionSurface::kType)) {
    static_cast<const VekRevolutionSurface&>(surface).GetAxis(turn.axis), turn.k = 1;
  } else {
    return std::nullopt;
  }
  return VekIsClosed(surface, limits, turn.k) ? std::optional(turn) : std::nullopt;
}

// Places on the axis have no meridian of their own: ways lead through them from each to any other.
bool StaysBesideAxis(const VekSurface& surface, const VekSurLimits& limits, const Turn& turn) {
  constexpr int kSamples = 32;
  VekMathVector first;
  for (int i = 0; i <= kSamples; ++i) {
    double shares[2] = {0, 0};
    // Walks along the profile from end to end at the start of the turn, in 33 places.
    shares[1 - turn.k] = i / double{kSamples};
    VekSurParam at;
    at.SetParam(shares[0], shares[1], limits);
    const VekMathVector up = turn.axis.GetThirdDirection(), way = surface.EvalPoint(at) - turn.axis.GetOrigin(),
                        aside = way - (way * up) * up;
    if (i == 0) first = aside;
    // A negative product means that the profile has come out on the other side of the axis.
    if (aside.Norm() <= surface.GetToleranceObject().Resolution() || aside * first <= 0) return false;
  }
  return true;
}

}  // namespace

void VekNarrowFreeTurn(const VekSurface* const surfaces[2], VekSurLimits limits[2]) {
  const std::optional<Turn> turns[2] = {FindTurn(*surfaces[0], limits[0]), FindTurn(*surfaces[1], limits[1])};
  if (!turns[0] || !turns[1]) return;
  constexpr double kOneAxis = 0.01, kStrip = 1e-6;  // resolutions; of the whole turn
  const VekTolerance& tolerance = surfaces[0]->GetToleranceObject();
  for (const int s : {0, 1}) {
    const VekMathVector along = turns[s]->axis.GetThirdDirection();
    const VekMathAxis& other = turns[1 - s]->axis;
    // A ball fits any direction through its centre, so its own axis doesn't count. When the first
    // surface is a tilted ball, the second round still succeeds with the axis of the other.
    const double tilt = turns[1 - s]->isBall ? 0 : (along ^ other.GetThirdDirection()).Norm();
    // With a resolution of 0.001 and a model size of 1000 the limit is 0.00001, so even axes that
    // cross may tilt by no more than about 0.00000001.
    if (((other.GetOrigin() - turns[s]->axis.GetOrigin()) ^ along).Norm() + tilt * tolerance.ModelSize() >
            kOneAxis * tolerance.Resolution() ||
        !StaysBesideAxis(*surfaces[s], limits[s], *turns[s]))
      continue;
    double low[2], high[2];
    limits[s].GetExtremities(low[0], low[1], high[0], high[1]);
    high[turns[s]->k] = std::lerp(low[turns[s]->k], high[turns[s]->k], kStrip);
    limits[s] = VekSurLimits(low[0], low[1], high[0], high[1], surfaces[s]->GetParamReference());
    // The common turn can be used up only once. Narrowing the second surface too would lose pairs
    // at other angles to each other.
    return;
  }
}
