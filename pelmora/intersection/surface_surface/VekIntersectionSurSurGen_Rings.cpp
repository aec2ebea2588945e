// Circles that both surfaces hold, in closed form.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCoaxialSections.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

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
  for (size_t i = 0; i + 1 < nodes.size() && nodes.size() < kMostNodes;) {
    const Node &a = nodes[i], &b = nodes[i + 1], between = MakeNode(sides, 0.5 * (a.angle + b.angle), from);
    const double h = b.angle - a.angle;
    double away[4];
    for (int k = 0; k < 4; ++k)
      away[k] = 0.5 * (a.x[k] + b.x[k]) + 5 * h / 32 * (a.first[k] - b.first[k]) +
                h * h / 64 * (a.second[k] + b.second[k]) - between.x[k];
    if (pair.ComputeLength(away) <= kTolerance * pair.resolution)
      ++i;
    else
      nodes.insert(nodes.begin() + static_cast<long>(i) + 1, between);
  }
}

std::unique_ptr<VekSurSurResultCurve> MakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                const VekRingOnSurface sides[2], double start, double end) {
  constexpr double kLongest = VekPI / 8;
  const int n = 1 + static_cast<int>(std::ceil((end - start) / kLongest));
  const double from = 0.5 * (start + end);
  std::vector<Node> nodes;
  for (int i = 0; i < n; ++i)
    nodes.push_back(MakeNode(sides, std::lerp(start, end, static_cast<double>(i) / (n - 1)), from));
  Refine(*pair, sides, from, nodes);
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  std::unique_ptr<VekMathSetOfPointsND> data[4];
  for (int i = 0; i < 4; ++i) data[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4);
  for (const Node& node : nodes) {
    double square = 0, unit[4];
    for (const double c : node.first) square += c * c;
    for (int k = 0; k < 4; ++k) unit[k] = node.first[k] / std::sqrt(square);
    track->AddPointWithVector(node.x, unit);
    data[0]->AddPoint(&node.angle), data[1]->AddPoint(node.x), data[2]->AddPoint(node.first);
    data[3]->AddPoint(node.second);
  }
  auto curve = std::make_unique<VekSurSurResultCurve>(pair, std::move(track), VekIntersectionSurSurGen::CurveMarched);
  if (!curve->IsPLinePLine() && !curve->IsPLinePCircle())
    curve->SetConstructionData(data[0].release(), data[1].release(), data[2].release(), data[3].release());
  return curve;
}

}  // namespace

bool VekIntersectionSurSurGen::ComputeCoaxialSections() {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekCoaxialSections> sections = VekFindCoaxialSections(pair);
  if (!sections) return false;
  for (const VekRing& ring : sections->rings)
    if (!StoreRing(ring)) {
      state_->points.clear(), state_->curves.clear();
      return false;
    }
  for (const VekMathPoint& place : sections->points) {
    VekSurParam on[2];
    double x[4];
    bool isShared = true;
    for (int i = 0; i < 2 && isShared; ++i) {
      isShared = pair.surface[i]->InvertPoint(place, pair.limits[i], on[i]) != 0;
      on[i].GetParams(x[2 * i], x[2 * i + 1]);
    }
    if (isShared) StorePointSolution(x, PtPlain, InitPole);
  }
  TurnCurvesToCircles();
  CleanPointSolutions();
  ComputeIndexes();
  return true;
}

bool VekIntersectionSurSurGen::StoreRing(const VekRing& ring) {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekRingOnSurface> found[2] = {VekRingOnSurface::Find(pair, 0, ring),
                                                    VekRingOnSurface::Find(pair, 1, ring)};
  if (!found[0] || !found[1]) return false;
  const VekRingOnSurface sides[2] = {*found[0], *found[1]};
  std::vector<double> cuts;
  for (const VekRingOnSurface& side : sides) cuts.insert(cuts.end(), side.GetCuts().begin(), side.GetCuts().end());
  std::sort(cuts.begin(), cuts.end());
  const double near = pair.resolution / ring.first.Norm();
  const auto isOne = [near](double a, double b) { return b - a <= near; };
  cuts.erase(std::unique(cuts.begin(), cuts.end(), isOne), cuts.end());
  if (cuts.size() > 1 && isOne(cuts.back() - Vek2PI, cuts.front())) cuts.pop_back();
  if (cuts.empty()) cuts.push_back(0);
  const auto isInside = [&](double angle) { return sides[0].IsInside(angle) && sides[1].IsInside(angle); };
  // Whether the parameters go on without a leap at a cut: it only touches there.
  const auto goesOn = [&](double angle, double before, double after) {
    const Node arrival = MakeNode(sides, angle, before), leave = MakeNode(sides, angle, after);
    double leap[4];
    for (int k = 0; k < 4; ++k) leap[k] = arrival.x[k] - leave.x[k];
    return pair.ComputeLength(leap) <= pair.resolution;
  };
  struct Arc {
    double start, end;
  };
  const size_t n = cuts.size();
  std::vector<Arc> arcs;
  for (size_t i = 0; i < n; ++i) {
    const double start = cuts[i], end = i + 1 < n ? cuts[i + 1] : cuts[0] + Vek2PI, middle = 0.5 * (start + end);
    if (isInside(middle)) {
      if (!arcs.empty() && arcs.back().end == start && goesOn(start, 0.5 * (arcs.back().start + start), middle))
        arcs.back().end = end;
      else
        arcs.push_back({start, end});
    } else if (isInside(start) && (arcs.empty() || arcs.back().end != start)) {
      const double before = i > 0 ? 0.5 * (cuts[i - 1] + start) : 0.5 * (cuts[n - 1] - Vek2PI + start);
      if (!isInside(before)) StorePointSolution(MakeNode(sides, start, start).x, PtPlain, InitBorderBorder);
    }
  }
  if (arcs.size() > 1 && arcs.back().end == arcs.front().start + Vek2PI &&
      goesOn(arcs.front().start, 0.5 * (arcs.back().start + arcs.back().end) - Vek2PI,
             0.5 * (arcs.front().start + arcs.front().end))) {
    arcs.front().start = arcs.back().start - Vek2PI;
    arcs.pop_back();
  }
  for (const Arc& arc : arcs) StoreCurveSolution(MakeCurve(state_->pair, sides, arc.start, arc.end).release());
  return true;
}
