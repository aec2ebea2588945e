/*
 * Cuts limits into one part for each arc: inner arcs keep their own ends, the first starts at low,
 * the last stops at high.
 */
#include "VekArcParts.h"

#include "VekCurve.h"

std::vector<VekArcPart> VekGetArcParts(const VekCurve& curve, const VekCrvLimits& limits) {
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  std::vector<VekArcPart> parts;
  for (int arc = first; arc <= last; ++arc) {
    const VekCrvLimits whole = curve.GetInternalArcLimits(arc);
    parts.push_back({arc, arc == first ? low : whole.GetLow().GetLocalParam(),
                     arc == last ? high : whole.GetHigh().GetLocalParam()});
  }
  return parts;
}
