/*
 * Cuts the searched part of a curve into one stretch per arc, each with a box, and finds the
 * stretches of two curves whose boxes come near each other. GetStretches splits the search where
 * it runs over the end of the curve, AddRun makes the stretches, and the overloads of GetBox
 * choose between boxes in space and in the parameter plane. VekStretchTree is built from such a
 * list, and FindNear goes down two trees together and returns positions in their lists.
 * VekGetsNearerNextDoor stands apart and looks over the end of an arc at its neighbour.
 */
#include "VekArcStretches.h"

#include <algorithm>

#include "VekPCurve.h"
#include "VekSurLimits.h"
#include "VekTolerance.h"

namespace {

// Parts of the resolution below which the rest of an arc at an end of the search is left to its neighbour.
constexpr double kNothing = 0.01;

// Both the range of the parameter and the distance of the ends must be small, since a tiny range
// may still cover a long way in space. At a resolution of 0.001 the limit is 0.00001 for both.
bool IsNothing(const VekCurve* curve, const VekArcStretch& stretch) {
  const double small = kNothing * curve->GetToleranceObject().Resolution();
  if (stretch.high - stretch.low >= small) return false;
  const VekMathPoint low = curve->EvalPoint(curve->CreateParam(stretch.low, stretch.arc)),
                     high = curve->EvalPoint(curve->CreateParam(stretch.high, stretch.arc));
  return low.DistanceTo(high) <= small;
}

// A whole arc, whose box the curve keeps, or a part of it, also outside the definition.
void GetBox(const VekCurve* curve, const VekArcStretch& stretch, bool isWhole, VekMathBox& box) {
  // The box must come in empty. It is still empty for a part of an arc, or where the curve gave no
  // box for the whole arc, and is then worked out from the limits.
  if (isWhole) curve->GetArcBox(stretch.arc, box);
  if (box.IsEmpty())
    curve->GetBoundingBox(
        VekCrvLimits(curve->CreateParam(stretch.low, stretch.arc), curve->CreateParam(stretch.high, stretch.arc)), box);
}

void GetBox(const VekPCurve* curve, const VekArcStretch& stretch, bool /*isWhole*/, VekMathBox& box) {
  VekSurLimits range;
  curve->GetBoxUV(
      VekCrvLimits(curve->CreateParam(stretch.low, stretch.arc), curve->CreateParam(stretch.high, stretch.arc)), range);
  double low[2], high[2];
  range.GetExtremities(low[0], low[1], high[0], high[1]);
  // The range gives both low values and then both high ones, while the box takes low and high of
  // one direction after the other.
  box.SetExtremities(low[0], high[0], low[1], high[1], 0, 0);
}

template <class Curve>
void AddRun(const Curve* curve, const VekCrvLimits& limits, std::vector<VekArcStretch>& out) {
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  // The first arc begins at low, the last ends at high, and those between are taken whole. For
  // arcs 2 to 4 with low 0.3 and high 0.6, arc 2 runs from 0.3 to its end and arc 4 from its start
  // to 0.6. An empty arc is passed over between the two, but not at either end, where the limits
  // themselves give the values.
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    curve->GetInternalArcLimits(arc, span);
    if (span.IsEmpty() && arc != first && arc != last) continue;
    const double from = span.GetLow().GetLocalParam(), to = span.GetHigh().GetLocalParam();
    VekArcStretch stretch{arc, arc == first ? low : from, arc == last ? high : to, {}};
    GetBox(curve, stretch, !span.IsEmpty() && stretch.low == from && stretch.high == to, stretch.box);
    out.push_back(stretch);
  }
}

template <class Curve>
std::vector<VekArcStretch> GetStretches(const Curve* curve, const VekCrvParam& start, const VekCrvParam& end) {
  std::vector<VekArcStretch> stretches;
  // An end in an earlier arc than the start means a search over the end of the curve. From arc 4
  // to arc 2 of a curve with five arcs come the stretches of 4 and 5, then those from the first
  // arc to 2. The list keeps this order of travel. The trimming below works from both ends and
  // leaves one stretch at least.
  if (end.GetArc() < start.GetArc() && end < start) {
    const VekCrvLimits all = curve->GetMaxLimits();
    AddRun(curve, VekCrvLimits(start, all.GetHigh()), stretches);
    AddRun(curve, VekCrvLimits(all.GetLow(), end), stretches);
  } else {
    AddRun(curve, VekCrvLimits(start, end), stretches);
  }
  while (stretches.size() > 1 && IsNothing(curve, stretches.front())) stretches.erase(stretches.begin());
  while (stretches.size() > 1 && IsNothing(curve, stretches.back())) stretches.pop_back();
  return stretches;
}

}  // namespace

std::vector<VekArcStretch> VekGetArcStretches(const VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end) {
  return GetStretches(curve, start, end);
}

std::vector<VekArcStretch> VekGetArcStretchesUV(const VekPCurve* curve, const VekCrvParam& start,
                                                const VekCrvParam& end) {
  return GetStretches(curve, start, end);
}

bool VekGetsNearerNextDoor(const VekCurve* curve, const VekCrvParam& place, const VekMathVector& between,
                           const VekCrvLimits& limits) {
  const double epsilon = curve->GetToleranceObject().Epsg(), t = place.GetParam();
  VekCrvLimits span;
  curve->GetInternalArcLimits(place.GetArc(), span);
  if (span.IsEmpty()) return false;
  // The place must stand on an end of its arc, within epsilon, but not on the same end of the
  // limits.
  const bool atLow = t <= span.GetLowParam() + epsilon && t > limits.GetLowParam() + epsilon;
  const bool atHigh = t >= span.GetHighParam() - epsilon && t < limits.GetHighParam() - epsilon;
  if (!atLow && !atHigh) return false;
  const int next = place.GetArc() + (atHigh ? 1 : -1);
  curve->GetInternalArcLimits(next, span);
  if (span.IsEmpty()) return false;
  // The neighbour is looked at where it joins: at its low end when going up, at its high end when
  // going down.
  const VekMathVector speed =
      curve->EvalFirstDeriv(curve->CreateParam((atHigh ? span.GetLow() : span.GetHigh()).GetLocalParam(), next));
  constexpr double kFlat = 1e-6;
  // Along the neighbour the square distance changes by twice between times speed, with the sign
  // turned when going down. With between (1, 0, 0) and speed (-1, 1, 0), going up gives -1 and
  // comes nearer, while going down gives 1 and does not. A change within kFlat of a right angle
  // does not count.
  return (atHigh ? 1 : -1) * (between * speed) < -kFlat * between.Norm() * speed.Norm();
}

VekStretchTree::VekStretchTree(const std::vector<VekArcStretch>& stretches) {
  if (stretches.empty()) return;
  // A tree over n stretches has 2n - 1 nodes. The root is number 0 and nobody's child, which
  // leaves 0 free to mean no children.
  nodes_.reserve(2 * stretches.size());
  nodes_.push_back({{}, 0, static_cast<int>(stretches.size()) - 1, 0});
  Build(0, stretches);
}

void VekStretchTree::Build(int node, const std::vector<VekArcStretch>& stretches) {
  const int first = nodes_[node].first, last = nodes_[node].last;
  if (first == last) {
    nodes_[node].box = stretches[first].box;
    return;
  }
  // Both children are added before either is built, so they stay neighbours and one number is
  // enough for the two. Three stretches give a root over 0 to 2 with children over 0 to 1 and over
  // 2. The box of a node can be joined only after both calls, when those of its children are
  // complete.
  const int middle = (first + last) / 2, children = static_cast<int>(nodes_.size());
  nodes_.push_back({{}, first, middle, 0});
  nodes_.push_back({{}, middle + 1, last, 0});
  nodes_[node].children = children;
  Build(children, stretches), Build(children + 1, stretches);
  nodes_[node].box = nodes_[children].box;
  nodes_[node].box.AddInside(nodes_[children + 1].box);
}

std::vector<VekStretchTree::Pair> VekStretchTree::FindNear(const VekStretchTree& a, const VekStretchTree& b,
                                                           double tolerance) {
  std::vector<Pair> found, open;
  if (a.nodes_.empty() || b.nodes_.empty()) return found;
  open.push_back({0, 0});
  while (!open.empty()) {
    const Pair pair = open.back();
    open.pop_back();
    const Node &x = a.nodes_[pair.first], &y = b.nodes_[pair.second];
    // The box of a node holds those of all stretches below it, so a pair of nodes too far apart
    // drops all their pairs at once.
    if (!x.box.IsIntersecting(y.box, tolerance)) continue;
    if (!x.children && !y.children) {
      found.push_back({x.first, y.first});
    } else if (x.children && (!y.children || x.last - x.first >= y.last - y.first)) {
      open.push_back({x.children, pair.second}), open.push_back({x.children + 1, pair.second});
    } else {
      // This branch is reached only when y has children: either x has none, or y covers the longer
      // run. Halving the longer run keeps both nodes of a pair at a like size.
      open.push_back({pair.first, y.children}), open.push_back({pair.first, y.children + 1});
    }
  }
  // The stack yields the pairs in an order of its own, so the promised one is made here.
  std::sort(found.begin(), found.end(),
            [](const Pair& p, const Pair& q) { return p.first != q.first ? p.first < q.first : p.second < q.second; });
  return found;
}
