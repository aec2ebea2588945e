#include "VekFollowLine.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCurveNode.h"
#include "VekFormulaBreaks.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

using Nodes = std::vector<VekCurveNode>;  // their parameter is the unknown along the line

class Line {
 public:
  Line(const VekSurSurPair& pair, int k, const VekMathIntervalND& part, double apart, int leastSteps)
      : pair_(pair),
        part_(part),
        apart_(apart),
        side_(k / 2),
        along_(k ^ 1),
        other_(2 - 2 * side_),
        leastSteps_(leastSteps) {}

  bool MakeNode(double value, const double* near, VekCurveNode& node) const;
  // Goes on to an end, or until the surfaces part.
  void Extend(double end, Nodes& nodes) const;
  // With two stops where the speed leaps: an arc as short as nothing leads from one speed to the other.
  void StopAtLeaps(const double* place);

  std::vector<double> stops;  // knots: where an arc leads over one, many are needed around it

 private:
  void ExtendOverSurface(double end, Nodes& nodes) const;
  bool KeepOffFolds(double* x) const;  // returns whether it moved the place
  bool Project(double* x) const {
    return pair_.Project(side_, x) || (apart_ > 1 && pair_.ComputeGap(x) <= apart_ * pair_.resolution);
  }

  const VekSurSurPair& pair_;
  const VekMathIntervalND& part_;  // of the other surface
  const double apart_;             // in resolutions
  const int side_, along_;
  const int other_;       // the first unknown of the other surface
  const int leastSteps_;  // to each end: a gap between two of them is passed over
};

// At a fold begins what lies beyond it.
bool Line::KeepOffFolds(double* x) const {
  bool isMoved = false;
  for (int d = other_; d < other_ + 2; ++d) {
    const double low = part_.GetMin(d), high = part_.GetMax(d), given = x[d];
    if (low > pair_.domain.GetMin(d)) x[d] = std::max(x[d], low);
    if (high < pair_.domain.GetMax(d)) x[d] = std::min(x[d], std::nextafter(high, -HUGE_VAL));
    isMoved |= x[d] != given;
  }
  return isMoved;
}

bool Line::MakeNode(double value, const double* near, VekCurveNode& node) const {
  std::copy_n(near, 4, node.x);
  node.x[along_] = node.param = value;
  KeepOffFolds(node.x);
  // A step over a fold leads nowhere, but from there the next one is shorter.
  if (!Project(node.x) && !(KeepOffFolds(node.x) && Project(node.x))) return false;
  if (!pair_.IsInside(1 - side_, node.x, apart_ * pair_.resolution)) return false;
  for (int d = other_; d < other_ + 2; ++d)
    node.x[d] = std::clamp(node.x[d], pair_.domain.GetMin(d), pair_.domain.GetMax(d));
  KeepOffFolds(node.x);
  std::fill_n(node.first, 4, 0.), std::fill_n(node.second, 4, 0.);
  node.first[along_] = 1;
  return VekDeriveOnOther(pair_, side_, node);
}

void Line::StopAtLeaps(const double* place) {
  constexpr double kSame = 1e-6;  // of the speed. Arcs of one circle have the same, also where they are patches
  const double gap = pair_.exact / pair_.speed[along_];
  const auto getSpeed = [&](double value) {
    double x[2] = {place[2 * side_], place[2 * side_ + 1]};
    x[along_ % 2] = value;
    VekMathVector u, v;
    pair_.surface[side_]->EvalFirstDeriv(pair_.surface[side_]->CreateParam(x[0], x[1]), u, v);
    return along_ % 2 ? v : u;
  };
  for (size_t i = 0, count = stops.size(); i < count; ++i) {
    const VekMathVector before = getSpeed(stops[i] - gap), behind = getSpeed(stops[i]);
    if ((behind - before).Norm() > kSame * behind.Norm()) stops.push_back(stops[i] - gap);
  }
}

void Line::ExtendOverSurface(double end, Nodes& nodes) const {
  const double longest = (end - nodes.back().param) / leastSteps_, shortest = pair_.exact / pair_.speed[along_];
  double step = longest;
  while (std::fabs(step) > shortest && nodes.back().param != end) {
    const VekCurveNode& last = nodes.back();
    double next = end;
    for (const double stop : stops)  // the first place may miss one by rounding
      if ((stop - last.param) * (next - stop) > 0 && 2 * std::fabs(stop - last.param) > shortest) next = stop;
    const double left = next - last.param, way = left / std::max(1., std::round(left / step));  // which leaves no crumb
    double guess[4];
    for (int d = 0; d < 4; ++d) guess[d] = last.x[d] + way * (last.first[d] + 0.5 * way * last.second[d]);
    VekCurveNode node;
    if (MakeNode(way == left ? next : last.param + way, guess, node)) {
      nodes.push_back(node);
      if (std::fabs(step) < std::fabs(longest)) step *= 2;  // small steps were needed past a pole only
    } else {
      step *= 0.5;
    }
  }
}

// In a pole of the other surface the line arrives with the longitude that it has beside it.
void Line::Extend(double end, Nodes& nodes) const {
  for (int d = other_; d < other_ + 2; ++d)
    for (const double pole : {pair_.domain.GetMin(d), pair_.domain.GetMax(d)}) {
      double x[4];
      std::copy_n(nodes.back().x, 4, x);
      x[along_] = end, x[d] = pole;
      if (!pair_.IsPole(d, pole) || pair_.ComputeGap(x) > pair_.resolution) continue;
      const double way = end - nodes.back().param,
                   last = std::min(pair_.resolution / pair_.speed[along_], std::fabs(way));
      ExtendOverSurface(end - std::copysign(last, way), nodes);
      VekCurveNode node = nodes.back();
      const double step = end - node.param;
      for (int i = 0; i < 4; ++i) {
        node.x[i] = std::clamp(node.x[i] + step * (node.first[i] + 0.5 * step * node.second[i]), pair_.domain.GetMin(i),
                               pair_.domain.GetMax(i));
        node.first[i] += step * node.second[i];
      }
      node.x[along_] = node.param = end, node.x[d] = pole;
      return nodes.push_back(node);
    }
  ExtendOverSurface(end, nodes);
}

}  // namespace

std::unique_ptr<VekSurSurResultCurve> VekFollowLine(const std::shared_ptr<VekSurSurPair>& pair, int k,
                                                    const double* place, const VekMathInterval& range, int creatorFlag,
                                                    const VekMathIntervalND* part, double apart) {
  constexpr int kToFindGaps = 32, kWithoutGaps = 2;
  const bool isSmooth = part && pair->surface[k / 2]->GetContinuityAcrossPatches() > 0;
  Line line(*pair, k, part ? *part : pair->domain, apart, isSmooth ? kWithoutGaps : kToFindGaps);
  if (part) line.stops = VekFindFormulaBreaks(*pair->surface[k / 2], (k ^ 1) % 2, range.GetMin(), range.GetMax());
  line.StopAtLeaps(place);
  Nodes nodes(1);
  if (!line.MakeNode(place[k ^ 1], place, nodes[0])) return nullptr;
  line.Extend(range.GetMin(), nodes);
  std::reverse(nodes.begin(), nodes.end());
  line.Extend(range.GetMax(), nodes);
  if (nodes.size() == 1) return nullptr;
  VekRefine(*pair, pair->resolution, nodes,
            [&](const VekCurveNode& guess, VekCurveNode& node) { return line.MakeNode(guess.param, guess.x, node); });
  const double start = nodes.front().param;
  for (VekCurveNode& node : nodes) node.param -= start;
  return VekMakeCurve(pair, nodes, creatorFlag);
}
