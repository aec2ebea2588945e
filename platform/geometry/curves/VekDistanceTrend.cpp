/*
 * Tells from interval bounds whether the distance to a point surely grows or shrinks along a run
 * of arcs. FindArcs first turns limits into arc numbers and marks those for which such a statement
 * is allowed; GetSense then takes these together with the run in question.
 */
#include "VekDistanceTrend.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFindFoot.h"
#include "VekMathFunctionX.h"
#include "VekMathImageTree.h"

VekDistanceTrend::VekDistanceTrend(const VekCurve& curve, const VekMathPoint& point) : curve_(curve), point_(point) {
  curve.GetEquation(c_[0], c_[1], c_[2]);
}

VekDistanceTrend::Arcs VekDistanceTrend::FindArcs(const VekCrvLimits& limits) const {
  double low, high;
  Arcs arcs;
  limits.GetLocalExtremities(low, high, arcs.first, arcs.last);
  const VekKnotVector* const knots = curve_.GetParamReference()->GetKnotVector();
  arcs.start = knots ? knots->GetFirstArc() : arcs.first;
  // From here on arcs count from 0: with a first arc 1, arcs 3 to 7 become 2 to 6.
  arcs.first -= arcs.start, arcs.last -= arcs.start;
  // Not used beyond the definition, where the end arcs continue, nor where the curve leaps, because slopes are
  // misleading there. With few arcs a search is as fast as this check.
  const VekCrvLimits maximal = curve_.GetMaxLimits();
  arcs.firstKnown = limits.GetLowParam() < maximal.GetLowParam() ? arcs.first + 1 : arcs.first;
  arcs.lastKnown = limits.GetHighParam() > maximal.GetHighParam() ? arcs.last - 1 : arcs.last;
  if (!knots || knots->GetNumberOfArcs() < VekMathImageTree::kWorthwhile || curve_.GetContinuityInArcs() < 0)
    arcs.lastKnown = arcs.first - 1;
  return arcs;
}

int VekDistanceTrend::GetSense(const Arcs& arcs, int first, int last) const {
  if (first < arcs.firstKnown || last > arcs.lastKnown || arcs.first == arcs.last) return 0;
  const VekMathInterval stretch = VekGetStretchOfArcs(*curve_.GetParamReference()->GetKnotVector(), first, last);
  VekMathInterval growth(0, 0);
  double away = 0, fastest = 0;
  for (int i = 0; i < 3; ++i) {
    VekMathInterval place, slope;
    c_[i]->Eval(stretch, VekEvalRange | VekEvalFirstRange, &place, &slope, nullptr);
    const VekMathInterval gap = place - point_[i];
    // The sum bounds half the derivative of the squared distance, whose sign is that of the trend.
    growth = growth + gap * slope;
    away += std::max(square(gap).GetMax(), 0.), fastest += std::max(square(slope).GetMax(), 0.);
  }
  // The root bounds the size of `growth`, so only a sufficient share of it counts; 0 means
  // undecided.
  const double clearly = kVekBesideFoot * std::sqrt(away * fastest);
  return growth.GetMin() > clearly ? 1 : growth.GetMax() < -clearly ? -1 : 0;
}
