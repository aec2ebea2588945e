/*
 * Traces a line of one surface, on which one unknown stays fixed, over the other surface. Follow
 * makes a node at the given place, grows the list towards the low end, turns it round, grows it
 * towards the high end, then refines it and makes a curve. Nodes come from MakeNode, which has
 * Project find the place on the other surface; only in a pole of that surface does ExtendToPole
 * extrapolate the last one instead. Throughout, k / 2 is the side of an unknown and k ^ 1 its
 * partner on the same surface.
 */
#include "VekOverlapFollower.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekMathVector.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

constexpr int kSteps = 32;         // to the nearest place, and along a line
constexpr double kExactly = 1e-4;  // in resolutions: shorter steps change nothing

}  // namespace

// Steps by the best combination of both tangents. A place on the surface is reached in a few steps.
bool VekOverlapFollower::Project(int side, double* x) const {
  const int other = 1 - side;
  const VekMathPoint goal = pair_->EvalPoint(side, x);
  for (int n = 0; n < kSteps; ++n) {
    double step[4] = {};
    const VekSurfaceTangentFrame frame(pair_->surface[other], pair_->CreateParam(other, x));
    frame.GetParamDirection(goal - pair_->EvalPoint(other, x), step + 2 * other);
    const double length = pair_->ComputeLength(step);
    if (!std::isfinite(length)) return false;  // in a pole
    for (int d = 2 * other; d < 2 * other + 2; ++d) x[d] += step[d];
    if (length < kExactly * pair_->resolution) break;
  }
  // The steps may also have run out, so the gap decides, not whether they settled. The place on
  // the other surface has moved even when this is false.
  return pair_->ComputeGap(x) <= pair_->resolution;
}

bool VekOverlapFollower::IsInside(int side, const double* x) const {
  for (int k = 2 * side; k < 2 * side + 2; ++k) {
    // The resolution in terms of this unknown: with 0.01 and a speed of 5, a place may lie 0.002
    // past a limit.
    const double near = pair_->resolution / pair_->speed[k];
    if (x[k] < pair_->domain.GetMin(k) - near || x[k] > pair_->domain.GetMax(k) + near) return false;
  }
  return true;
}

bool VekOverlapFollower::Move(int side, const double* goal, double* x) const {
  const double start[2] = {x[2 * side], x[2 * side + 1]};
  for (int i = 1; i <= kSteps; ++i) {
    for (int d = 0; d < 2; ++d) x[2 * side + d] = std::lerp(start[d], goal[d], static_cast<double>(i) / kSteps);
    // Each projection starts from the result of the one before, so the guess is near. Limits are
    // tested only at the goal; the way there may cross them.
    if (!Project(side, x)) return false;
  }
  return IsInside(1 - side, x);
}

bool VekOverlapFollower::MakeNode(int k, double value, const double* near, Node& node) const {
  // For k = 2, u2 is held and the line runs along v2 (unknown 3) of side 1, while u1 and v1 are
  // solved for.
  const int side = k / 2, other = 1 - side, along = k ^ 1;
  std::copy_n(near, 4, node.x);
  node.x[along] = node.param = value;
  if (!Project(side, node.x) || !IsInside(other, node.x)) return false;
  // IsInside lets places pass that are slightly beyond a limit; these are put on it.
  for (int d = 2 * other; d < 2 * other + 2; ++d)
    node.x[d] = std::clamp(node.x[d], pair_->domain.GetMin(d), pair_->domain.GetMax(d));
  VekMathVector first[2], second[3], uu, uv, vv;
  const VekSurParam at = pair_->CreateParam(side, node.x), there = pair_->CreateParam(other, node.x);
  pair_->surface[side]->EvalFirstDeriv(at, first[0], first[1]);
  pair_->surface[side]->EvalSecondDeriv(at, second[0], second[1], second[2]);
  pair_->surface[other]->EvalSecondDeriv(there, uu, uv, vv);
  node.first[along] = 1;
  double *const d = node.first + 2 * other, *const bend = node.second + 2 * other;
  const VekSurfaceTangentFrame frame(pair_->surface[other], there);
  frame.GetParamDirection(first[along % 2], d);
  // Both surfaces must bend alike along the line. What the other one already bends by moving along
  // d is taken off; the rest has to come from the second derivatives of its unknowns.
  frame.GetParamDirection(second[along % 2 ? 2 : 0] - uu * (d[0] * d[0]) - uv * (2 * d[0] * d[1]) - vv * (d[1] * d[1]),
                          bend);
  return std::isfinite(pair_->ComputeLength(node.first) + pair_->ComputeLength(node.second));
}

// Where the line ends in a pole of the other surface, it arrives there with the longitude that it has beside it. False
// when it does not end in one.
bool VekOverlapFollower::ExtendToPole(int k, double end, std::vector<Node>& nodes) const {
  const int along = k ^ 1, side = k / 2, other = 1 - side;
  double x[4];
  std::copy_n(nodes.back().x, 4, x);
  x[along] = end;
  const VekMathPoint goal = pair_->EvalPoint(side, x);
  for (int d = 2 * other; d < 2 * other + 2; ++d)
    for (const bool isHigh : {false, true}) {
      if (!pair_->features[other].IsPole(d % 2, isHigh)) continue;
      const double pole = isHigh ? pair_->domain.GetMax(d) : pair_->domain.GetMin(d);
      x[d] = pole;
      if (pair_->EvalPoint(other, x).DistanceTo(goal) > pair_->resolution) continue;
      VekMathVector first[2];
      pair_->surface[side]->EvalFirstDeriv(pair_->CreateParam(side, x), first[0], first[1]);
      // Ordinary nodes stop about one resolution before the pole, as Project finds no finite step
      // in it. With 0.01 and a speed of 5, the last 0.002 of the unknown are left over.
      const double way = end - nodes.back().x[along], speed = first[along % 2].Norm(),
                   last = std::min(pair_->resolution / speed, std::fabs(way));
      Extend(k, end - std::copysign(last, way), nodes);
      Node node = nodes.back();
      const double step = end - node.x[along];
      for (int i = 0; i < 4; ++i) {
        // A second-order step from the last node covers the rest, which also carries the longitude
        // into the pole, where the point alone would not determine it.
        node.x[i] = std::clamp(node.x[i] + step * (node.first[i] + 0.5 * step * node.second[i]),
                               pair_->domain.GetMin(i), pair_->domain.GetMax(i));
        node.first[i] += step * node.second[i];
      }
      node.x[along] = node.param = end, node.x[d] = pole;
      nodes.push_back(node);
      return true;
    }
  return false;
}

void VekOverlapFollower::Extend(int k, double end, std::vector<Node>& nodes) const {
  const int along = k ^ 1;
  const double first = nodes.back().x[along];
  const double longest = (end - first) / kSteps, shortest = kExactly * pair_->resolution / pair_->speed[along];
  double step = longest;
  // Failed steps are halved until they change nothing, so the list ends close to where the line
  // leaves the other surface. When the end is already reached, the step is 0 and nothing is added.
  while (std::fabs(step) > shortest) {
    const Node& last = nodes.back();
    const double left = end - last.x[along];
    if (left == 0) return;
    // With 0.4 left and a step of 0.3, one step of 0.4 is taken; with 1 left, three of a third.
    const double way = left / std::max(1., std::round(left / step));  // which leaves no crumb
    double guess[4];
    for (int d = 0; d < 4; ++d) guess[d] = last.x[d] + way * last.first[d];
    Node next;
    if (MakeNode(k, way == left ? end : last.x[along] + way, guess, next)) {
      // This may move the nodes in memory, so `last` must not be used after it.
      nodes.push_back(next);
      if (std::fabs(step) < std::fabs(longest)) step *= 2;  // small steps were needed past a pole only
    } else {
      step *= 0.5;
    }
  }
}

std::unique_ptr<VekSurSurResultCurve> VekOverlapFollower::Follow(int k, const double* place) const {
  return Follow(k, place, pair_->domain.GetMin(k ^ 1), pair_->domain.GetMax(k ^ 1));
}

std::unique_ptr<VekSurSurResultCurve> VekOverlapFollower::Follow(int k, const double* place, double low, double high,
                                                                 bool isContact) const {
  const int along = k ^ 1;
  std::vector<Node> nodes(1);
  if (!MakeNode(k, place[along], place, nodes[0])) return nullptr;
  if (!ExtendToPole(k, low, nodes)) Extend(k, low, nodes);
  // Extend goes on from the back, so the starting node has to be there again.
  std::reverse(nodes.begin(), nodes.end());
  if (!ExtendToPole(k, high, nodes)) Extend(k, high, nodes);
  if (nodes.size() == 1) return nullptr;
  VekRefine(*pair_, pair_->resolution, nodes,
            [&](const Node& guess, Node& node) { return MakeNode(k, guess.param, guess.x, node); });
  // Only after refining, since MakeNode takes the parameter as the value of the unknown.
  const double start = nodes.front().param;
  for (Node& node : nodes) node.param -= start;
  using Engine = VekIntersectionSurSurGen;
  auto curve = VekMakeCurve(pair_, nodes, isContact ? Engine::CurveMarched : Engine::CurveOnBorder);
  if (!curve->IsPLinePLine()) VekSetArcs(nodes, *curve);
  return curve;
}
