#include "VekCrvArcSplitter.h"

#include "VekCurve.h"
#include "VekTolerance.h"
#include "VekWinding.h"

VekCrvArcSplitter::VekCrvArcSplitter(const VekTolerance& tolerance, const VekCurve& curve, const VekCrvLimits& limits,
                                     bool isOnPCurve, double turnsAtOnce) {
  const int first = limits.GetLow().GetArc(), last = limits.GetHigh().GetArc();
  const bool isBent = curve.GetContinuityAcrossArcs() < 1;
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    curve.GetArcLimits(arc, span);
    const VekCrvParam low = arc == first ? limits.GetLow() : span.GetLow(),
                      high = arc == last ? limits.GetHigh() : span.GetHigh();
    if ((arc == first || arc == last) && !(high - low > tolerance.Epsg())) continue;
    if (VekCrvLimits(low, high).IsEmpty()) continue;
    std::vector<double> kinks;
    curve.FindKinks(arc, 1, low.GetLocalParam(), high.GetLocalParam(), kinks);
    const auto winding = turnsAtOnce > 0 ? VekWinding::Find(curve, VekCrvLimits(low, high), turnsAtOnce) : std::nullopt;
    if (winding) winding->AddStops(low.GetLocalParam(), high.GetLocalParam(), kinks, turnsAtOnce);
    VekCrvParam from = low;
    for (size_t i = 0; i <= kinks.size(); ++i) {
      const VekCrvParam to = i < kinks.size() ? VekCrvParam(kinks[i], arc, low.GetReference()) : high;
      arcs_.emplace_back(VekCrvLimits(from, to), isOnPCurve);
      arcs_.back().IsSharp[0] = (i > 0 && !winding) || (isBent && arc != first);
      arcs_.back().IsSharp[1] = (i < kinks.size() && !winding) || (isBent && arc != last);
      from = to;
    }
  }
}
