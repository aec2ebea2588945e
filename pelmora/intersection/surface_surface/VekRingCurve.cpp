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
  const int n = 1 + static_cast<int>(std::ceil((end - start) / kLongest));
  const double from = 0.5 * (start + end);
  std::vector<VekCurveNode> nodes;
  for (int i = 0; i < n; ++i)
    nodes.push_back(MakeNode(sides, std::lerp(start, end, static_cast<double>(i) / (n - 1)), from));
  const double radius = pair->EvalPoint(nodes[0].x).DistanceTo(pair->EvalPoint(nodes[1].x)) /
                        (2 * std::sin(0.5 * (nodes[1].param - nodes[0].param)));
  constexpr double kLeastAngle = 1e-9;
  VekRefine(*pair, kLeastAngle * radius, nodes, [&](const VekCurveNode& guess, VekCurveNode& node) {
    node = MakeNode(sides, guess.param, from);
    return true;
  });
  for (VekCurveNode& node : nodes) {
    node.param *= radius;  // a length, as every parameter of a curve
    for (int k = 0; k < 4; ++k) node.first[k] /= radius, node.second[k] /= radius * radius;
  }
  return VekMakeCurve(pair, nodes, VekIntersectionSurSurGen::CurveMarched);
}
