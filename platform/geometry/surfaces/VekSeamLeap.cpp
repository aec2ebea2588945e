/*
 * Relates parameters that differ by whole periods yet mean the same place on a closed surface.
 * Periods come from the definition or, where it has none, from the width of a surface found
 * closed. Both the search for a leap and the shift into limits propose a place by arithmetic and
 * then confirm it by comparing points in space.
 */
#include "VekSeamLeap.h"

#include <cmath>

#include "VekIsClosed.h"
#include "VekMathPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"

static double GetWidth(const VekSurLimits& limits, int k) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  return high[k] - low[k];
}

double VekFindPeriod(const VekSurface& surface, int k) {
  if (const double period = k == 0 ? surface.GetPeriodU() : surface.GetPeriodV(); period > 0) return period;
  const VekSurLimits whole = surface.GetMaxLimits();
  return VekIsClosed(surface, whole, k) ? GetWidth(whole, k) : 0;
}

// Fills `leap` even when the answer is false.
bool VekFindSeamLeap(const VekSurface& surface, const VekSurParam& from, const VekSurParam& to, double* leap) {
  constexpr double kBorder = 1e-6;  // of the width: from one border to the other
  const double steps[] = {to.GetParamU() - from.GetParamU(), to.GetParamV() - from.GetParamV()};
  bool isAcross = true;
  for (int k = 0; k < 2; ++k) {
    leap[k] = 0;
    double period = k == 0 ? surface.GetPeriodU() : surface.GetPeriodV();
    if (!(period > 0)) {
      const double width = GetWidth(surface.GetMaxLimits(), k);
      // A step over the whole width is taken as a leap without the closedness test; the distance
      // in space decides below. Steps up to half the width could not round to a leap.
      if (std::fabs(steps[k]) >= (1 - kBorder) * width)
        period = width;
      else if (2 * std::fabs(steps[k]) > width)  // whether it is closed takes time to find out
        period = VekFindPeriod(surface, k);
    }
    // With period 10 a step of 9.8 gives the leap 10. The rest of 0.2 means the two are not on
    // opposite borders, so the wider gap is not granted.
    if (period > 0) leap[k] = std::round(steps[k] / period) * period;
    if (leap[k] != 0 && std::fabs(steps[k] - leap[k]) > kBorder * period) isAcross = false;
  }
  if (leap[0] == 0 && leap[1] == 0) return false;
  const VekMathPoint place = surface.EvalPoint(to);
  // Halfway between the two, the surface must be elsewhere; at a pole it is still the same point.
  const VekSurParam between = surface.CreateParam(from.GetParamU() + 0.5 * steps[0], from.GetParamV() + 0.5 * steps[1]);
  const double gap = place.DistanceTo(surface.EvalPoint(from)), way = place.DistanceTo(surface.EvalPoint(between)),
               resolution = surface.GetToleranceObject().Resolution();
  if (gap <= resolution) return way > resolution;
  return isAcross && gap <= VekSeamGap * resolution && way > VekSeamGap * resolution;
}

VekSurParam VekBringInside(const VekSurface& surface, const VekSurLimits& limits, const VekSurParam& place) {
  const double epsilon = surface.GetToleranceObject().Epsg();
  double at[2], low[2], high[2];
  place.GetParams(at[0], at[1]);
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  bool isMoved = false;
  for (int k = 0; k < 2; ++k) {
    if (at[k] >= low[k] - epsilon && at[k] <= high[k] + epsilon) continue;
    const double period = k == 0 ? surface.GetPeriodU() : surface.GetPeriodV();
    if (!(period > 0)) return place;
    // With low 0 and period 10, 23 becomes 3 and -4 becomes 6. Limits narrower than a period may
    // still exclude the result, and then the given place is returned.
    at[k] -= period * std::floor((at[k] - low[k]) / period);
    if (at[k] > high[k] + epsilon) return place;
    isMoved = true;
  }
  if (!isMoved) return place;
  // Beyond its definition, a surface over a closed free profile does not repeat itself.
  const VekSurParam inside = surface.CreateParam(at[0], at[1]);
  const double square = surface.GetToleranceObject().SquareResolution();
  return surface.EvalPoint(inside).SquareDistanceTo(surface.EvalPoint(place)) <= square ? inside : place;
}
