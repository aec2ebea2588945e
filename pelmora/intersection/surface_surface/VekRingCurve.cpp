#include "VekRingCurve.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathConstants.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekRingOnSurface.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// A place on the ring, with its derivatives by the angle.
struct Node {
  double angle, x[4], first[4], second[4];
};

Node MakeNode(const VekRingOnSurface sides[2], double angle, double from) {
  Node node;
  node.angle = angle;
  for (int i = 0; i < 2; ++i) sides[i].Eval(angle, from, node.x + 2 * i, node.first + 2 * i, node.second + 2 * i);
  return node;
}

// Adds nodes until the arcs of fifth degree between them follow the ring.
void Refine(const VekSurSurPair& pair, const VekRingOnSurface sides[2], double from, std::vector<Node>& nodes) {
  constexpr double kTolerance = 1e-3;  // in resolutions
  constexpr size_t kMostNodes = 2000;
  constexpr double kLeastAngle = 1e-9;  // where the ring passes a pole, the longitude leaps
  for (size_t i = 0; i + 1 < nodes.size() && nodes.size() < kMostNodes;) {
    const Node &a = nodes[i], &b = nodes[i + 1], between = MakeNode(sides, 0.5 * (a.angle + b.angle), from);
    const double h = b.angle - a.angle;
    double away[4];
    for (int k = 0; k < 4; ++k)
      away[k] = 0.5 * (a.x[k] + b.x[k]) + 5 * h / 32 * (a.first[k] - b.first[k]) +
                h * h / 64 * (a.second[k] + b.second[k]) - between.x[k];
    if (h <= kLeastAngle || pair.ComputeLength(away) <= kTolerance * pair.resolution)
      ++i;
    else
      nodes.insert(nodes.begin() + static_cast<long>(i) + 1, between);
  }
}

}  // namespace

std::unique_ptr<VekSurSurResultCurve> VekMakeRingCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                       const VekRingOnSurface sides[2], double start, double end,
                                                       int creatorFlag, const double* move) {
  constexpr double kLongest = VekPI / 8;
  const int n = 1 + static_cast<int>(std::ceil((end - start) / kLongest));
  const double from = 0.5 * (start + end);
  std::vector<Node> nodes;
  for (int i = 0; i < n; ++i)
    nodes.push_back(MakeNode(sides, std::lerp(start, end, static_cast<double>(i) / (n - 1)), from));
  const double radius = pair->EvalPoint(nodes[0].x).DistanceTo(pair->EvalPoint(nodes[1].x)) /
                        (2 * std::sin(0.5 * (nodes[1].angle - nodes[0].angle)));
  Refine(*pair, sides, from, nodes);
  for (Node& node : nodes)
    for (int k = 0; k < 4 && move; ++k) node.x[k] += move[k];
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  std::unique_ptr<VekMathSetOfPointsND> data[4];
  for (int i = 0; i < 4; ++i) data[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4);
  for (const Node& node : nodes) {
    double square = 0, unit[4];
    for (const double c : node.first) square += c * c;
    for (int k = 0; k < 4; ++k) unit[k] = node.first[k] / std::sqrt(square);
    track->AddPointWithVector(node.x, unit);
    const double length = radius * node.angle;  // a length, as every parameter of a curve
    double slope[4], bend[4];
    for (int k = 0; k < 4; ++k) slope[k] = node.first[k] / radius, bend[k] = node.second[k] / (radius * radius);
    data[0]->AddPoint(&length), data[1]->AddPoint(node.x), data[2]->AddPoint(slope), data[3]->AddPoint(bend);
  }
  auto curve = std::make_unique<VekSurSurResultCurve>(pair, std::move(track), creatorFlag);
  if (!curve->IsPLinePLine() && !curve->IsPLinePCircle())
    curve->SetConstructionData(data[0].release(), data[1].release(), data[2].release(), data[3].release());
  return curve;
}
