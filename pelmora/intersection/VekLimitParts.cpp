/*
 * Turns curve limits into forward stretches, cutting at the closing point where needed.
 */
#include "VekLimitParts.h"

#include "VekCurve.h"
#include "VekTolerance.h"

std::vector<VekCrvLimits> VekGetLimitParts(const VekCurve& curve, const VekCrvLimits& limits) {
  const VekTolerance& tolerance = curve.GetToleranceObject();
  if (!(limits.GetLow() - limits.GetHigh() > tolerance.Epsg())) return {limits};
  const VekCrvLimits all = curve.GetMaxLimits();
  if (curve.EvalPoint(all.GetLow()).DistanceTo(curve.EvalPoint(all.GetHigh())) > tolerance.Resolution())
    return {VekCrvLimits(limits.GetHigh(), limits.GetLow())};
  // On a closed curve from 0 to 10, limits from 8 to 3 give 8 to 10, then 0 to 3.
  return {VekCrvLimits(limits.GetLow(), all.GetHigh()), VekCrvLimits(all.GetLow(), limits.GetHigh())};
}
