/*
 * Splits two curves into pairs of stretches that may come within a distance of each other, so that
 * a solver can treat each pair by itself. VekFindNearStretches pairs arcs by their boxes, narrows
 * arcs that occur in many pairs and cuts at kinks; VekHalveStretches and VekCutAtCusps divide a
 * single pair further. ArcWalk clips arcs to the limits for these searches and for the UV
 * stretches of one curve. VekGetsNearerNextDoor judges a found place instead: whether the curve
 * gets nearer just past the end of its arc or past a kink.
 */
#include "VekArcStretches.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <tuple>
#include <utility>

#include "VekCuspSearch.h"
#include "VekLongArc.h"
#include "VekPCurve.h"
#include "VekSurLimits.h"
#include "VekTolerance.h"

namespace {

// Parts of the resolution below which the rest of an arc at an end of the search is left to its neighbour.
constexpr double kNothing = 0.01;

bool IsNothing(const VekCurve* curve, const VekArcStretch& stretch) {
  const double small = kNothing * curve->GetToleranceObject().Resolution();
  // With a resolution of 0.001 the bound is 0.00001. Both measures must be small: a fast curve
  // covers a long way in a short range, and a closed arc has a long range between ends that meet.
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
    // The loops drop tiny rests at both ends and move the limit to the full span of the next arc:
    // if the limits start just before the end of arc 2, first becomes 3 and low the start of arc
    // 3. One arc remains in any case.
    limits.GetLocalExtremities(low, high, first, last);
    while (first < last && IsNothing(curve, Get(first))) ++first, low = GetSpan(first).low;
    while (first < last && IsNothing(curve, Get(last))) --last, high = GetSpan(last).high;
  }
  VekArcStretch GetSpan(int arc) const {
    const VekCrvLimits span = curve->GetInternalArcLimits(arc);
    return {arc, span.GetLow().GetLocalParam(), span.GetHigh().GetLocalParam(), {}};
  }
  // Clipped to the limits, at both ends if there is only one arc. The box is left for the caller
  // to fill.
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
  // True for shorter and for longer stretches, unlike GoesBeyond: on a span from 0 to 10, 2 to 10
  // is a part, and -1 to 10 is both a part and beyond.
  bool IsPart(int arc) const {
    if (arc != first && arc != last) return false;
    const VekArcStretch span = GetSpan(arc), stretch = Get(arc);
    return stretch.low != span.low || stretch.high != span.high;
  }
};

void NarrowLongArcs(const VekCurve* const curves[2], double distance, VekWindingArcs winding,
                    std::vector<VekStretchPair>& pairs) {
  constexpr int kMany = 32;          // pairs
  constexpr size_t kMost = 1000000;  // pairs: beyond them, arcs stay in one piece to save memory
  for (int i = 0; i < 2; ++i) {
    // Counted anew for the second curve, because the first pass may have dropped or multiplied
    // pairs.
    std::map<int, int> counts;
    for (const VekStretchPair& pair : pairs) ++counts[pair.on[i].arc];
    std::map<int, VekLongArc> arcs;
    std::vector<VekStretchPair> narrowed;
    for (VekStretchPair& pair : pairs) {
      VekArcStretch& stretch = pair.on[i];
      if (counts[stretch.arc] < kMany) {
        narrowed.push_back(pair);
        continue;
      }
      // Built once per arc from the first pair's stretch. This holds only while all pairs with
      // this arc carry the same stretch of it.
      VekLongArc& arc = arcs.try_emplace(stretch.arc, curves[i], stretch).first->second;
      const bool byTurn = winding == VekWindingArcs::kTurnByTurn && narrowed.size() < kMost && arc.IsCoil();
      // If nothing is near the partner's box, the pair disappears.
      const std::vector<VekArcStretch> near = arc.FindNear(pair.on[1 - i].box, distance, byTurn);
      for (const VekArcStretch& part : near) {
        // Parts 2 to 3 and 7 to 8 become two pairs turn by turn, otherwise one pair from 2 to 8.
        // The parts must come in increasing order for this, and the joined box grows by the near
        // parts only.
        if (!byTurn && &part != &near.front()) {
          VekArcStretch& hull = narrowed.back().on[i];
          hull.high = part.high, hull.box.AddInside(part.box);
          continue;
        }
        stretch = part;
        narrowed.push_back(pair);
      }
    }
    pairs.swap(narrowed);
  }
}

// The parts of a stretch between places inside it, in increasing order.
std::vector<VekArcStretch> Cut(const VekCurve& curve, const VekArcStretch& whole, std::vector<double> places) {
  if (places.empty()) return {whole};
  // The end closes the last part: places 3 and 7 in a stretch from 0 to 10 give 0 to 3, 3 to 7 and
  // 7 to 10. Neighbours share exactly the same value, so no gap arises.
  places.push_back(whole.high);
  std::vector<VekArcStretch> parts;
  double from = whole.low;
  for (const double to : places) {
    VekArcStretch& part = parts.emplace_back(VekArcStretch{whole.arc, from, to, {}});
    curve.GetBoundingBox(VekCrvLimits(curve.CreateParam(from, part.arc), curve.CreateParam(to, part.arc)), part.box);
    from = to;
  }
  return parts;
}

// Cuts stretches where their curve bends sharply inside an arc, as curves on surfaces do at creases: solvers trust that
// a stretch is smooth.
void CutAtKinks(const VekCurve* const curves[2], double distance, std::vector<VekStretchPair>& pairs) {
  for (int i = 0; i < 2; ++i) {
    if (curves[i]->GetContinuityInArcs() >= 1) continue;
    // Keyed by the range as well as the arc, since narrowing can leave several stretches of one
    // arc. Each is searched for kinks once, however many pairs it is in.
    std::map<std::tuple<int, double, double>, std::vector<VekArcStretch>> known;
    std::vector<VekStretchPair> cut;
    for (const VekStretchPair& pair : pairs) {
      const VekArcStretch& whole = pair.on[i];
      const auto [place, isNew] = known.try_emplace({whole.arc, whole.low, whole.high});
      std::vector<VekArcStretch>& parts = place->second;
      if (isNew) {
        std::vector<double> kinks;
        curves[i]->FindKinks(whole.arc, 1, whole.low, whole.high, kinks);
        parts = Cut(*curves[i], whole, std::move(kinks));
      }
      for (const VekArcStretch& part : parts) {
        // A cut part has a smaller box than the whole and may no longer be near the partner.
        if (!part.box.IsIntersecting(pair.on[1 - i].box, distance)) continue;
        cut.push_back(pair);
        cut.back().on[i] = part;
      }
    }
    pairs.swap(cut);
  }
}

}  // namespace

std::vector<VekStretchPair> VekFindNearStretches(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                                 double distance, VekWindingArcs winding) {
  const ArcWalk walks[2] = {{curves[0], limits[0]}, {curves[1], limits[1]}};
  // The curves have boxes for their arcs, but not beyond their definition. That part is compared with everything.
  VekCurve::ArcRun inside[2];
  std::vector<int> beyond[2];
  for (int i = 0; i < 2; ++i) {
    inside[i] = {walks[i].curve, walks[i].first, walks[i].last};
    if (walks[i].GoesBeyond(inside[i].first)) beyond[i].push_back(inside[i].first++);
    // The first arc has already left the run, so a single arc 4 that goes beyond leaves 5 to 4, an
    // empty run, and is not listed twice.
    if (inside[i].first <= inside[i].last && walks[i].GoesBeyond(inside[i].last)) beyond[i].push_back(inside[i].last--);
  }
  std::vector<VekCurve::ArcPair> near = VekCurve::FindArcsNear(inside[0], inside[1], distance);
  for (const int i : beyond[0])
    for (int k = walks[1].first; k <= walks[1].last; ++k) near.push_back({i, k});
  // Only the inside arcs of the first curve, because its arcs beyond were paired with everything
  // above. With arcs 1 to 3 against 5 to 6, where 1 and 6 go beyond, the first loop gives (1,5)
  // and (1,6), this one (2,6) and (3,6).
  for (const int k : beyond[1])
    for (int i = inside[0].first; i <= inside[0].last; ++i) near.push_back({i, k});

  std::vector<VekStretchPair> pairs;
  std::optional<VekMathBox> ends[2][2];  // around the parts of the first and the last arcs, once they are needed
  for (const VekCurve::ArcPair& pair : near) {
    VekStretchPair both{{walks[0].Get(pair.first), walks[1].Get(pair.second)}};
    for (int i = 0; i < 2; ++i) {
      VekArcStretch& stretch = both.on[i];
      // Whole arcs have a box at the curve; a clipped or extended one needs its own, which is
      // computed once and then reused for all its pairs.
      if (!walks[i].IsPart(stretch.arc)) {
        curves[i]->GetArcBox(stretch.arc, stretch.box);
        continue;
      }
      std::optional<VekMathBox>& box = ends[i][stretch.arc == walks[i].first ? 0 : 1];
      if (!box)
        curves[i]->GetBoundingBox(VekCrvLimits(curves[i]->CreateParam(stretch.low, stretch.arc),
                                               curves[i]->CreateParam(stretch.high, stretch.arc)),
                                  box.emplace());
      stretch.box = *box;
    }
    // Needed although arcs were matched before: a clipped arc has a smaller box, and the pairs
    // beyond the definition were not tested at all.
    if (both.on[0].box.IsIntersecting(both.on[1].box, distance)) pairs.push_back(both);
  }
  // Narrowing must come before the cuts at kinks, since it relies on one common stretch per arc.
  NarrowLongArcs(curves, distance, winding, pairs);
  CutAtKinks(curves, distance, pairs);
  return pairs;
}

std::vector<VekStretchPair> VekHalveStretches(const VekCurve* const curves[2], const VekStretchPair& pair,
                                              double distance) {
  std::vector<VekStretchPair> halves;
  // Halving the one with the larger box keeps the two alike in size; at a tie the first is halved.
  const int longer = VekLongArc::GetSize(pair.on[0].box) >= VekLongArc::GetSize(pair.on[1].box) ? 0 : 1;
  const double low = pair.on[longer].low, high = pair.on[longer].high, middle = 0.5 * (low + high);
  // Between neighbouring doubles the middle rounds to an end, and halving would go on without
  // progress. An empty result thus means that the pair can't be divided, or that neither half is
  // near.
  if (!(middle > low && middle < high)) return halves;
  for (const VekArcStretch& part : Cut(*curves[longer], pair.on[longer], {middle})) {
    if (!part.box.IsIntersecting(pair.on[1 - longer].box, distance)) continue;
    halves.push_back(pair);
    halves.back().on[longer] = part;
  }
  return halves;
}

std::vector<VekStretchPair> VekCutAtCusps(const VekCurve* const curves[2], const VekStretchPair& pair) {
  std::vector<VekArcStretch> parts[2];
  for (int i = 0; i < 2; ++i) {
    std::vector<double> cusps;
    VekFindCusps(*curves[i], pair.on[i].arc, pair.on[i].low, pair.on[i].high, cusps);
    parts[i] = Cut(*curves[i], pair.on[i], std::move(cusps));
  }
  std::vector<VekStretchPair> pairs;
  // One part each means no cusps: the empty result tells the caller that the pair stays as it is.
  if (parts[0].size() + parts[1].size() == 2) return pairs;
  // Each part meets each, without a test of the boxes: one cusp on the first curve and two on the
  // second give 2 times 3 pairs.
  for (const VekArcStretch& a : parts[0])
    for (const VekArcStretch& b : parts[1]) pairs.push_back({{a, b}});
  return pairs;
}

std::vector<VekArcStretch> VekGetArcStretchesUV(const VekPCurve* curve, const VekCrvLimits& limits) {
  const ArcWalk walk(curve, limits);
  std::vector<VekArcStretch> stretches;
  for (int arc = walk.first; arc <= walk.last; ++arc) {
    VekArcStretch stretch = walk.Get(arc);
    // Empty arcs in between are left out, but the end ones stay, so limits that shrink to a point
    // still give a stretch.
    if (stretch.low == stretch.high && arc != walk.first && arc != walk.last) continue;
    const VekSurLimits range =
        curve->GetBoxUV(VekCrvLimits(curve->CreateParam(stretch.low, arc), curve->CreateParam(stretch.high, arc)));
    double low[2], high[2];
    range.GetExtremities(low[0], low[1], high[0], high[1]);
    // A flat box with u as x and v as y. The values are regrouped, because the range lists both
    // lows first and the box takes low and high by axis.
    stretch.box.SetExtremities(low[0], high[0], low[1], high[1], 0, 0);
    stretches.push_back(stretch);
  }
  return stretches;
}

bool VekGetsNearerNextDoor(const VekCurve* curve, const VekCrvParam& place, const VekMathVector& between,
                           const VekCrvLimits& limits) {
  const VekTolerance& tolerance = curve->GetToleranceObject();
  const double epsilon = tolerance.Epsg(), t = place.GetParam();
  // What lies inside its arc is nearer than all around it, however close the end is.
  const double same = (std::fabs(t) + tolerance.Scale()) * tolerance.RelativeEpsilon();
  VekCrvLimits span = curve->GetInternalArcLimits(place.GetArc());
  if (span.IsEmpty()) return false;
  // An end of the arc counts only if the limits reach more than epsilon past it; a neighbour
  // outside the search doesn't matter.
  const bool atLow = t <= span.GetLowParam() + same && t > limits.GetLowParam() + epsilon;
  const bool atHigh = t >= span.GetHighParam() - same && t < limits.GetHighParam() - epsilon;
  const auto getsNearer = [&](int sense, double local, int arc) {
    constexpr double kFlat = 1e-6, kRounding = 1e-3;  // the latter: of the smallest length that counts
    // The sign test needs `between` to point towards the curve: a step along the speed then
    // shortens it if their product is negative. At a length of 10 and an epsilon of 0.001, the
    // gain per unit of length must exceed 0.00001. A zero speed gives false.
    const VekMathVector speed = curve->EvalFirstDeriv(curve->CreateParam(local, arc));
    // Arcs that were rounded meet with a slight kink: both may seem to get nearer there, and neither place would count.
    return sense * (between * speed) < -std::max(kFlat * between.Norm(), kRounding * epsilon) * speed.Norm();
  };
  if (!atLow && !atHigh) {  // a kink inside the arc has neighbours on both sides
    const double local = place.GetLocalParam();
    std::vector<double> kinks;
    curve->FindKinks(place.GetArc(), 1, local - epsilon, local + epsilon, kinks);
    // The slopes are taken one epsilon outside the kinks, where the direction is clear: for a kink
    // at 5 and an epsilon of 0.001, at 4.999 backwards and at 5.001 forwards.
    return !kinks.empty() && (getsNearer(-1, kinks.front() - epsilon, place.GetArc()) ||
                              getsNearer(1, kinks.back() + epsilon, place.GetArc()));
  }
  // If the arc is so short that both ends match, the following arc is taken.
  const int next = place.GetArc() + (atHigh ? 1 : -1);
  curve->GetInternalArcLimits(next, span);
  // No neighbour, as at the end of an open curve.
  if (span.IsEmpty()) return false;
  // The neighbour is entered at the end that touches this arc: from the end of arc 3, arc 4 at its
  // low going up; from its start, arc 2 at its high going down.
  return getsNearer(atHigh ? 1 : -1, (atHigh ? span.GetLow() : span.GetHigh()).GetLocalParam(), next);
}
