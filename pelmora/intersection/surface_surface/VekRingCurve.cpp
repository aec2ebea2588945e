/*
 * Cuts a ring, a circle run through by angle, where it passes a limit of either surface, and keeps
 * the arcs that lie within both, or single places where only the cut itself does. An arc can then
 * become a curve, whose nodes are made and refined by angle and rescaled to length last. Angles
 * wrap round, so an arc may start below 0 or end above 2 pi.
 */
#include "VekRingCurve.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCurveNode.h"
#include "VekMathConstants.h"
#include "VekRingOnSurface.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// The parameter is the angle.
VekCurveNode MakeNode(const VekRingOnSurface sides[2], double angle, double from) {
  VekCurveNode node;
  node.param = angle;
  for (int i = 0; i < 2; ++i) sides[i].Eval(angle, from, node.x + 2 * i, node.first + 2 * i, node.second + 2 * i);
  return node;
}

}  // namespace

std::unique_ptr<VekSurSurResultCurve> VekMakeRingCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                       const VekRingOnSurface sides[2], double start, double end) {
  constexpr double kLongest = VekPI / 8;
  // The end must lie beyond the start, since equal angles would give one node and a division by
  // zero below. A half circle gets 8 steps, so 9 nodes.
  const int n = 1 + static_cast<int>(std::ceil((end - start) / kLongest));
  const double from = 0.5 * (start + end);
  std::vector<VekCurveNode> nodes;
  for (int i = 0; i < n; ++i)
    nodes.push_back(MakeNode(sides, std::lerp(start, end, static_cast<double>(i) / (n - 1)), from));
  // A chord is 2 r sin(half its angle), which yields the radius from two nodes.
  const double radius = pair->EvalPoint(nodes[0].x).DistanceTo(pair->EvalPoint(nodes[1].x)) /
                        (2 * std::sin(0.5 * (nodes[1].param - nodes[0].param)));
  constexpr double kLeastAngle = 1e-9;
  VekRefine(*pair, kLeastAngle * radius, nodes, [&](const VekCurveNode& guess, VekCurveNode& node) {
    node = MakeNode(sides, guess.param, from);
    return true;
  });
  // This must wait for the refinement, whose callback reads the parameter as an angle.
  for (VekCurveNode& node : nodes) {
    node.param *= radius;  // a length, as every parameter of a curve
    for (int k = 0; k < 4; ++k) node.first[k] /= radius, node.second[k] /= radius * radius;
  }
  return VekMakeCurve(pair, nodes, VekIntersectionSurSurGen::CurveMarched);
}

VekRingParts VekFindRingParts(const VekSurSurPair& pair, const VekRing& ring, const VekRingOnSurface sides[2]) {
  std::vector<double> angles;
  for (const int i : {0, 1}) angles.insert(angles.end(), sides[i].GetCuts().begin(), sides[i].GetCuts().end());
  if (angles.empty()) angles.push_back(0);
  // Rings may pass limits by up to a resolution. Between cuts closer than this, inside and outside are uncertain.
  constexpr double kOneCut = 4;  // in resolutions
  const double near = kOneCut * pair.resolution / ring.first.Norm();
  std::vector<VekRingCut> cuts = VekMergeRingCuts(angles, near);
  // Merging sorted angles misses neighbours across 0: with a large enough near, cuts at 0.0001 and
  // 6.2831 become one that begins at about -0.0001.
  if (cuts.size() > 1 && cuts.front().first + Vek2PI - cuts.back().last <= near) {
    cuts.front().first = cuts.back().first - Vek2PI;
    cuts.pop_back();
  }
  const auto isInside = [&](double angle) { return sides[0].IsInside(angle) && sides[1].IsInside(angle); };
  // Whether the parameters continue without a leap at a cut. Then the ring only touches there.
  const auto evaluate = [&](double angle, double from, double* x) {
    double first[2], second[2];
    for (int i = 0; i < 2; ++i) sides[i].Eval(angle, from, x + 2 * i, first, second);
  };
  const auto goesOn = [&](const VekRingCut& cut, double before, double after) {
    double arrival[4], leave[4], leap[4];
    evaluate(cut.first, before, arrival), evaluate(cut.last, after, leave);
    for (int k = 0; k < 4; ++k) leap[k] = arrival[k] - leave[k];
    // Across a wide cut the parameters also move with the ring, so the allowance grows with its
    // width.
    return pair.ComputeLength(leap) <= pair.resolution + 2 * (cut.last - cut.first) * ring.first.Norm();
  };
  const size_t n = cuts.size();
  VekRingParts parts;
  std::vector<VekRingParts::Arc>& arcs = parts.arcs;
  for (size_t i = 0; i < n; ++i) {
    const double start = cuts[i].last, end = i + 1 < n ? cuts[i + 1].first : cuts[0].first + Vek2PI,
                 middle = 0.5 * (start + end);
    const bool isNext = !arcs.empty() && arcs.back().end == cuts[i].first;
    if (isInside(middle)) {
      if (isNext && goesOn(cuts[i], 0.5 * (arcs.back().start + start), middle))
        arcs.back().end = end;
      else
        arcs.push_back({start, end});
    } else if (isInside(start) && !isNext) {
      // At the first cut no arc is collected yet, so the piece before it, reached by wrapping
      // round, is tested directly.
      const double before = 0.5 * (start + (i > 0 ? cuts[i - 1].last : cuts[n - 1].last - Vek2PI));
      std::array<double, 4> x;
      evaluate(start, start, x.data());
      if (!isInside(before)) parts.places.push_back(x);
    }
  }
  // The loop never joins across the first cut. With cuts at 1, 2 and 5, the arcs 1 to 2 and 5 to
  // 7.28 become one from -1.28 to 2. A lone full circle is left as it is.
  if (arcs.size() > 1 && arcs.front().start == cuts[0].last && arcs.back().end == cuts[0].first + Vek2PI &&
      goesOn(cuts[0], 0.5 * (arcs.back().start + arcs.back().end) - Vek2PI,
             0.5 * (arcs.front().start + arcs.front().end))) {
    arcs.front().start = arcs.back().start - Vek2PI;
    arcs.pop_back();
  }
  return parts;
}
