#include "VekCrvArcSplitter.h"

#include "VekCurve.h"
#include "VekTolerance.h"

VekCrvArcSplitter::VekCrvArcSplitter(const VekTolerance& tolerance, const VekCurve& curve, const VekCrvLimits& limits,
                                     bool isOnPCurve) {
  const int first = limits.GetLow().GetArc(), last = limits.GetHigh().GetArc();
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    curve.GetArcLimits(arc, span);
    const VekCrvParam low = arc == first ? limits.GetLow() : span.GetLow(),
                      high = arc == last ? limits.GetHigh() : span.GetHigh();
    if ((arc == first || arc == last) && !(high - low > tolerance.Epsg())) continue;
    const VekCrvLimits part(low, high);
    if (!part.IsEmpty()) arcs_.emplace_back(part, isOnPCurve);
  }
}
