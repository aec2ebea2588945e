/*
 * Chooses sample places along a curve, along one direction of a surface, or along a straight way
 * in its parameter plane. The public functions gather breaks, which are the borders of arcs,
 * patches or half turns, and Spread fills the stretches between them with equal steps. Breaks may
 * be unsorted or repeated and the way may run downwards; Spread deals with both.
 */
#include "VekSpreadOverArcs.h"

#include <algorithm>
#include <cmath>

#include "VekFindLinesNear.h"
#include "VekFollowEdgeCurves.h"
#include "VekFormulaBreaks.h"
#include "VekHelix.h"
#include "VekMathConstants.h"
#include "VekSurface.h"

static std::vector<double> Spread(std::vector<double> breaks, double from, double to, int steps) {
  constexpr int kLeast = 4;
  // Limits that miss the end of an arc by rounding leave none: places there would be too close to interpolate.
  constexpr double kHair = 1e-9;  // of the whole
  const double hair = kHair * std::fabs(to - from);
  std::vector<double> places = {from};
  // `to` itself is added below, so a break that nearly equals it would leave a tiny last stretch.
  std::erase_if(breaks, [&](double at) { return std::fabs(at - to) <= hair; });
  std::sort(breaks.begin(), breaks.end());
  if (to < from) std::reverse(breaks.begin(), breaks.end());
  breaks.push_back(to);
  double start = from;
  for (const double end : breaks) {
    // Drops repeated breaks and those next to `from`. It also keeps a way of no length from
    // reaching the division by to - from.
    if (std::fabs(end - start) <= hair) continue;
    // Half the share is rounded up and doubled, which makes the number even. With 10 steps, a
    // stretch of 0.3 of the whole gets max(4, 2 * 2) = 4 and one of 0.7 gets 2 * 4 = 8.
    const int own = std::max(kLeast, 2 * static_cast<int>(std::ceil(0.5 * steps * (end - start) / (to - from))));
    for (int i = 1; i <= own; ++i) places.push_back(i == own ? end : std::lerp(start, end, i / double(own)));
    start = end;
  }
  return places;
}

static void AddHalfTurns(const VekCurve* curve, double from, double to, std::vector<double>& breaks) {
  const VekCurve* const known = VekFollowEdgeCurves(curve);
  if (!known->IsATypeOf(VekHelix::kType)) return;
  const auto* const helix = static_cast<const VekHelix*>(known);
  const double angle = helix->GetAngle(helix->CreateParam(to)) - helix->GetAngle(helix->CreateParam(from));
  // A turn of 2.5 pi gives 3 parts and breaks at 1/3 and 2/3 of the way; up to half a turn gives
  // none.
  const double halfTurns = std::ceil(std::fabs(angle) / VekPI);
  for (int i = 1; i < halfTurns; ++i) breaks.push_back(std::lerp(from, to, i / halfTurns));
}

std::vector<double> VekSpreadOverArcs(const VekCurve* curve, double from, double to, int steps) {
  std::vector<double> breaks;
  // The search gets its limits in rising order, while Spread gets them as given and so keeps the
  // direction.
  VekAddFormulaBreaks(curve, std::min(from, to), std::max(from, to), breaks);
  AddHalfTurns(curve, from, to, breaks);
  return Spread(std::move(breaks), from, to, steps);
}

std::vector<double> VekSpreadOverArcs(const VekSurface* surface, int k, double from, double to, int steps) {
  std::vector<double> breaks = VekFindFormulaBreaks(*surface, k, std::min(from, to), std::max(from, to));
  if (const VekCurve* const profile = k == 0 ? VekGetProfile(*surface) : nullptr)
    AddHalfTurns(profile, from, to, breaks);
  return Spread(std::move(breaks), from, to, steps);
}

// Where a straight way enters other patches, as ratios.
static std::vector<double> FindBreaks(const VekSurface* surface, const double from[2], const double to[2]) {
  const double low[] = {std::min(from[0], to[0]), std::min(from[1], to[1])},
               high[] = {std::max(from[0], to[0]), std::max(from[1], to[1])};
  std::vector<VekSurLine> lines;
  VekFindLinesNear(*surface, low, high, lines);
  std::vector<double> breaks;
  for (const VekSurLine& line : lines) {
    // How much a * u + b * v changes over the whole way. For a line parallel to it this is 0, and
    // the quotient, infinite or NaN, fails the test below.
    const double way = line.a * (to[0] - from[0]) + line.b * (to[1] - from[1]);
    // The line a = 1, b = 0, c = 2 on a way from u = 0 to u = 8 is met at 2 / 8 = 0.25. The ends
    // are left out, as Spread supplies them.
    if (const double at = (line.c - line.a * from[0] - line.b * from[1]) / way; at > 0 && at < 1) breaks.push_back(at);
  }
  return breaks;
}

std::vector<double> VekSpreadOverArcs(const VekSurface* surface, const double from[2], const double to[2], int steps) {
  return Spread(FindBreaks(surface, from, to), 0, 1, steps);
}

std::vector<double> VekFindPlacesInArcs(const VekCurve& curve, const VekCrvLimits& limits) {
  constexpr double kInArc = 0.37;
  std::vector<double> places;
  double unused[2];
  int first, last;
  limits.GetLocalExtremities(unused[0], unused[1], first, last);
  // The second condition does not change in the loop; it is what yields no places for a single
  // arc.
  for (int arc = first; arc <= last && first < last; ++arc) {
    const VekCrvLimits range = curve.GetArcLimits(arc);
    // In an arc from 0 to 10 the place is 3.7. An empty range has no inside and is passed over.
    if (!range.IsEmpty()) places.push_back(std::lerp(range.GetLowParam(), range.GetHighParam(), kInArc));
  }
  return places;
}
