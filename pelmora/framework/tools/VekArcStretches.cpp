#include "VekArcStretches.h"

#include <algorithm>

#include "VekPCurve.h"
#include "VekSurLimits.h"
#include "VekTolerance.h"

namespace {

// Parts of the resolution below which the rest of an arc at an end of the search is left to its neighbour.
constexpr double kNothing = 0.01;

bool IsNothing(const VekCurve* curve, const VekArcStretch& stretch) {
  const double small = kNothing * curve->GetToleranceObject().Resolution();
  if (stretch.high - stretch.low >= small) return false;
  const VekMathPoint low = curve->EvalPoint(curve->CreateParam(stretch.low, stretch.arc)),
                     high = curve->EvalPoint(curve->CreateParam(stretch.high, stretch.arc));
  return low.DistanceTo(high) <= small;
}

// The arcs of a curve within limits. Limits may go beyond the definition: the end arcs then do, too.
struct ArcWalk {
  const VekCurve* curve;
  double low, high;  // local values on the first and the last arc
  int first, last;

  ArcWalk(const VekCurve* walked, const VekCrvLimits& limits) : curve(walked) {
    limits.GetLocalExtremities(low, high, first, last);
    while (first < last && IsNothing(curve, Get(first))) ++first, low = GetSpan(first).low;
    while (first < last && IsNothing(curve, Get(last))) --last, high = GetSpan(last).high;
  }
  VekArcStretch GetSpan(int arc) const {
    VekCrvLimits span;
    curve->GetInternalArcLimits(arc, span);
    return {arc, span.GetLow().GetLocalParam(), span.GetHigh().GetLocalParam(), {}};
  }
  VekArcStretch Get(int arc) const {
    VekArcStretch stretch = GetSpan(arc);
    if (arc == first) stretch.low = low;
    if (arc == last) stretch.high = high;
    return stretch;
  }
  bool GoesBeyond(int arc) const {
    const VekArcStretch span = GetSpan(arc), stretch = Get(arc);
    return stretch.low < span.low || stretch.high > span.high;
  }
  bool IsPart(int arc) const {
    if (arc != first && arc != last) return false;
    const VekArcStretch span = GetSpan(arc), stretch = Get(arc);
    return stretch.low != span.low || stretch.high != span.high;
  }
};

}  // namespace

std::vector<VekStretchPair> VekFindNearStretches(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                                 double distance) {
  const ArcWalk walks[2] = {{curves[0], limits[0]}, {curves[1], limits[1]}};
  // The curves have boxes for their arcs, but not beyond their definition. That part is compared with everything.
  VekCurve::ArcRun inside[2];
  std::vector<int> beyond[2];
  for (int i = 0; i < 2; ++i) {
    inside[i] = {walks[i].curve, walks[i].first, walks[i].last};
    if (walks[i].GoesBeyond(inside[i].first)) beyond[i].push_back(inside[i].first++);
    if (inside[i].first <= inside[i].last && walks[i].GoesBeyond(inside[i].last)) beyond[i].push_back(inside[i].last--);
  }
  std::vector<VekCurve::ArcPair> near = VekCurve::FindArcsNear(inside[0], inside[1], distance);
  for (const int i : beyond[0])
    for (int k = walks[1].first; k <= walks[1].last; ++k) near.push_back({i, k});
  for (const int k : beyond[1])
    for (int i = inside[0].first; i <= inside[0].last; ++i) near.push_back({i, k});

  std::vector<VekStretchPair> pairs;
  for (const VekCurve::ArcPair& pair : near) {
    VekStretchPair both{{walks[0].Get(pair.first), walks[1].Get(pair.second)}};
    for (int i = 0; i < 2; ++i) {
      VekArcStretch& stretch = both.on[i];
      if (walks[i].IsPart(stretch.arc))
        curves[i]->GetBoundingBox(VekCrvLimits(curves[i]->CreateParam(stretch.low, stretch.arc),
                                               curves[i]->CreateParam(stretch.high, stretch.arc)),
                                  stretch.box);
      else
        curves[i]->GetArcBox(stretch.arc, stretch.box);
    }
    if (both.on[0].box.IsIntersecting(both.on[1].box, distance)) pairs.push_back(both);
  }
  return pairs;
}

std::vector<VekStretchPair> VekHalveStretches(const VekCurve* const curves[2], const VekStretchPair& pair,
                                              double distance) {
  const auto getSize = [](const VekArcStretch& stretch) {
    double x[6];
    stretch.box.GetLimits(x);
    return x[1] - x[0] + x[3] - x[2] + x[5] - x[4];
  };
  std::vector<VekStretchPair> halves;
  const int longer = getSize(pair.on[0]) >= getSize(pair.on[1]) ? 0 : 1;
  const double low = pair.on[longer].low, high = pair.on[longer].high, middle = 0.5 * (low + high);
  if (!(middle > low && middle < high)) return halves;
  for (const bool isHigh : {false, true}) {
    VekStretchPair half = pair;
    VekArcStretch& part = half.on[longer];
    (isHigh ? part.low : part.high) = middle;
    const VekCurve* curve = curves[longer];
    curve->GetBoundingBox(VekCrvLimits(curve->CreateParam(part.low, part.arc), curve->CreateParam(part.high, part.arc)),
                          part.box);
    if (half.on[0].box.IsIntersecting(half.on[1].box, distance)) halves.push_back(half);
  }
  return halves;
}

std::vector<VekArcStretch> VekGetArcStretchesUV(const VekPCurve* curve, const VekCrvLimits& limits) {
  const ArcWalk walk(curve, limits);
  std::vector<VekArcStretch> stretches;
  for (int arc = walk.first; arc <= walk.last; ++arc) {
    VekArcStretch stretch = walk.Get(arc);
    if (stretch.low == stretch.high && arc != walk.first && arc != walk.last) continue;
    VekSurLimits range;
    curve->GetBoxUV(VekCrvLimits(curve->CreateParam(stretch.low, arc), curve->CreateParam(stretch.high, arc)), range);
    double low[2], high[2];
    range.GetExtremities(low[0], low[1], high[0], high[1]);
    stretch.box.SetExtremities(low[0], high[0], low[1], high[1], 0, 0);
    stretches.push_back(stretch);
  }
  return stretches;
}

bool VekGetsNearerNextDoor(const VekCurve* curve, const VekCrvParam& place, const VekMathVector& between,
                           const VekCrvLimits& limits) {
  const double epsilon = curve->GetToleranceObject().Epsg(), t = place.GetParam();
  VekCrvLimits span;
  curve->GetInternalArcLimits(place.GetArc(), span);
  if (span.IsEmpty()) return false;
  const bool atLow = t <= span.GetLowParam() + epsilon && t > limits.GetLowParam() + epsilon;
  const bool atHigh = t >= span.GetHighParam() - epsilon && t < limits.GetHighParam() - epsilon;
  if (!atLow && !atHigh) return false;
  const int next = place.GetArc() + (atHigh ? 1 : -1);
  curve->GetInternalArcLimits(next, span);
  if (span.IsEmpty()) return false;
  const VekMathVector speed =
      curve->EvalFirstDeriv(curve->CreateParam((atHigh ? span.GetLow() : span.GetHigh()).GetLocalParam(), next));
  constexpr double kFlat = 1e-6;
  return (atHigh ? 1 : -1) * (between * speed) < -kFlat * between.Norm() * speed.Norm();
}
