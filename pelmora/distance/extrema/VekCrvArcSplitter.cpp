/*
 * Cuts a curve within limits into records that a solver can search one by one. The constructor
 * goes through the arcs in rising order, gathers stops inside each and turns neighbouring stops
 * into records. The stops come from kinks, from the turns of a winding curve or from halving an
 * arc with a wavy formula. A record's end is sharp only at kinks and at the arc borders of a bent
 * curve.
 */
#include "VekCrvArcSplitter.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekCurve.h"
#include "VekFunctionCells.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"
#include "VekWinding.h"

namespace {

// A formula may have any number of waves. Adds places between them, in rising order, that leave so few on each stretch
// that a solver finds all extrema.
void AddStopsBetweenWaves(const VekCurve& curve, int arc, double low, double high, std::vector<double>& stops) {
  constexpr int kMostHalvings = 16;
  constexpr double kShort = 1. / 64;  // of the arc: a function that has forms at all has one there
  const VekMathFunctionX* f[3];
  curve.GetArcEquation(arc, f[0], f[1], f[2]);
  VekMathBernstein form;
  if (!f[0] || !f[1] || !f[2] || std::all_of(f, f + 3, [&](const VekMathFunctionX* coordinate) {
        return coordinate->GetBernstein(VekMathInterval(low, std::lerp(low, high, kShort)), form);
      }))
    return;
  const double unit = curve.GetToleranceObject().Scale();
  const std::function<void(double, double, int)> halve = [&](double from, double to, int halvings) {
    if (halvings == kMostHalvings || std::all_of(f, f + 3, [&](const VekMathFunctionX* coordinate) {
          return !VekFunctionCells::Interpolate(*coordinate, from, to, unit).cells.empty();
        }))
      return;
    // Left half, middle, right half: this order yields rising stops without sorting. If [0, 8]
    // fails and both its halves pass, the only stop is 4.
    const double middle = 0.5 * (from + to);
    halve(from, middle, halvings + 1);
    stops.push_back(middle);
    halve(middle, to, halvings + 1);
  };
  halve(low, high, 0);
}

}  // namespace

VekCrvArcSplitter::VekCrvArcSplitter(const VekTolerance& tolerance, const VekCurve& curve, const VekCrvLimits& limits,
                                     bool isOnPCurve, double turnsAtOnce) {
  const int first = limits.GetLow().GetArc(), last = limits.GetHigh().GetArc();
  const bool isBent = curve.GetContinuityAcrossArcs() < 1;
  for (int arc = first; arc <= last; ++arc) {
    const VekCrvLimits span = curve.GetArcLimits(arc);
    const VekCrvParam low = arc == first ? limits.GetLow() : span.GetLow(),
                      high = arc == last ? limits.GetHigh() : span.GetHigh();
    if ((arc == first || arc == last) && !(high - low > tolerance.Epsg())) continue;
    if (VekCrvLimits(low, high).IsEmpty()) continue;
    std::vector<double> kinks;
    curve.FindKinks(arc, 1, low.GetLocalParam(), high.GetLocalParam(), kinks);
    const auto winding = turnsAtOnce > 0 ? VekWinding::Find(curve, VekCrvLimits(low, high), turnsAtOnce) : std::nullopt;
    // The stops of a winding are no corners, so once one is found no cut inside the arc is marked
    // sharp.
    const bool isSmooth = winding || kinks.empty();
    if (winding)
      winding->AddStops(low.GetLocalParam(), high.GetLocalParam(), kinks, turnsAtOnce);
    else if (isSmooth)
      AddStopsBetweenWaves(curve, arc, low.GetLocalParam(), high.GetLocalParam(), kinks);
    VekCrvParam from = low;
    for (size_t i = 0; i <= kinks.size(); ++i) {
      const VekCrvParam to = i < kinks.size() ? VekCrvParam(kinks[i], arc, low.GetReference()) : high;
      arcs_.emplace_back(VekCrvLimits(from, to), isOnPCurve);
      // Kinks at 2 and 5 on an arc from 0 to 8 give the records 0-2, 2-5 and 5-8. Both cuts are
      // sharp, while 0 and 8 are so only as inner arc borders of a bent curve.
      arcs_.back().IsSharp[0] = (i > 0 && !isSmooth) || (isBent && arc != first);
      arcs_.back().IsSharp[1] = (i < kinks.size() && !isSmooth) || (isBent && arc != last);
      from = to;
    }
  }
}
