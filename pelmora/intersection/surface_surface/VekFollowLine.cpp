#include "VekFollowLine.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCurveNode.h"
#include "VekFollowTrack.h"
#include "VekFormulaBreaks.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

using Nodes = std::vector<VekCurveNode>;  // their parameter is the unknown along the line

constexpr double kStray = 1e-3;  // of arcs, in resolutions; kArcTolerance for those within one

class Line {
 public:
  Line(const VekSurSurPair& pair, int k, const VekMathIntervalND& part, double apart, int leastSteps,
       const VekMeantLine* meant)
      : pair_(pair),
        part_(part),
        apart_(apart),
        stray_(meant ? meant->stray : kStray),
        bound_(meant ? meant->bound : -1),
        side_(k / 2),
        along_(k ^ 1),
        other_(2 - 2 * side_),
        leastSteps_(leastSteps) {}

  bool MakeNode(double value, const double* near, VekCurveNode& node) const;
  // Goes on to an end, or until the surfaces part.
  void Extend(double end, Nodes& nodes) const;
  // Stops at knots: where an arc leads over one, many are needed around it. But where speed or acceleration leap, one
  // arc leads from before the knot to behind it. Any shorter one would tell rounding as curvature. `start`, where the
  // line is entered, leaves such an arc.
  void StopAtKnots(const std::vector<double>& knots, const VekMathInterval& range, const double* place, double& start);
  // Gives ends at knots the derivatives that the line has beside them: a knot belongs to what begins behind it.
  void LeaveKnots(Nodes& nodes) const;
  // In between, a line may pass a border by what rounding has moved it. It would turn sharply if it kept to that.
  void KeepEndsInside(Nodes& nodes) const;
  // Rounding parts borders that were meant to be one: the line ends at the first of them.
  void MoveEndsToBorders(Nodes& nodes) const;

 private:
  void ExtendOverSurface(double end, Nodes& nodes) const;
  bool KeepOffFolds(double* x) const;              // returns whether it moved the place
  bool IsInPole(const VekCurveNode& node) const {  // of the other surface
    return pair_.IsPole(other_, node.x[other_]) || pair_.IsPole(other_ + 1, node.x[other_ + 1]);
  }
  bool ProjectAlong(double* x) const;  // only the unknown that is not bound
  bool DeriveAlong(VekCurveNode& node) const;
  bool Project(double* x) const {
    if (bound_ >= 0) return ProjectAlong(x);
    return pair_.Project(side_, x) || (apart_ > 1 && pair_.ComputeGap(x) <= apart_ * pair_.resolution);
  }

  const VekSurSurPair& pair_;
  const VekMathIntervalND& part_;  // of the other surface
  const double apart_, stray_;     // in resolutions
  const int bound_;                // an unknown of the other surface, or none: -1
  const int side_, along_;
  const int other_;       // the first unknown of the other surface
  const int leastSteps_;  // to each end: a gap between two of them is passed over
  std::vector<double> stops_;
  bool endsAtKnot_[2] = {};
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
  KeepOffFolds(node.x);
  std::fill_n(node.first, 4, 0.), std::fill_n(node.second, 4, 0.);
  node.first[along_] = 1;
  return bound_ < 0 ? VekDeriveOnOther(pair_, side_, node) : DeriveAlong(node);
}

bool Line::ProjectAlong(double* x) const {
  constexpr int kMostSteps = 8;
  const int moving = bound_ ^ 1;
  const VekMathPoint goal = pair_.EvalPoint(side_, x);
  for (int n = 0; n < kMostSteps; ++n) {
    VekSurEvalLocal here;
    pair_.surface[1 - side_]->Eval(pair_.CreateParam(1 - side_, x), VekSurEvalCommand::EvalFirstDeriv, here);
    const VekMathVector along(here.values + 3 + 3 * (moving % 2)), away = goal - VekMathPoint(here.values);
    const double step = (away * along) / along.SquareNorm();
    if (!std::isfinite(step)) return false;
    x[moving] += step;
    if (std::abs(step) * pair_.speed[moving] < pair_.exact) return away.Norm() <= apart_ * pair_.resolution;
  }
  return false;
}

bool Line::DeriveAlong(VekCurveNode& node) const {
  const int moving = bound_ ^ 1;
  VekMathVector ways[2], bends[2];
  for (const int s : {0, 1}) {
    VekSurEvalLocal here;
    pair_.surface[s]->Eval(pair_.CreateParam(s, node.x), VekSurEvalCommand::EvalSecondDeriv, here);
    VekMathVector u, v, uu, uv, vv;
    here.GetFirstDeriv(u, v), here.GetSecondDeriv(uu, uv, vv);
    const bool isV = (s == side_ ? along_ : moving) % 2 != 0;
    ways[s] = isV ? v : u, bends[s] = isV ? vv : uu;
  }
  const VekMathVector& along = ways[1 - side_];
  const double square = along.SquareNorm(), pace = (ways[side_] * along) / square;
  node.first[moving] = pace, node.second[moving] = ((bends[side_] - bends[1 - side_] * (pace * pace)) * along) / square;
  return std::isfinite(pair_.ComputeLength(node.first) + pair_.ComputeLength(node.second));
}

void Line::StopAtKnots(const std::vector<double>& knots, const VekMathInterval& range, const double* place,
                       double& start) {
  // How far an arc strays that leads over a leap of a derivative by 1, when it is 1 long.
  constexpr double kOfSpeed = 0.094, kOfAcceleration = 0.0056;
  const double before = pair_.exact / pair_.speed[along_], least = pair_.resolution / pair_.speed[along_],
               stray = 0.5 * stray_ * pair_.resolution, most = kArcTolerance * pair_.resolution;
  const auto derive = [&](double value, VekMathVector& speed, VekMathVector& acceleration) {
    double x[2] = {place[2 * side_], place[2 * side_ + 1]};
    x[along_ % 2] = value;
    VekMathVector u, v, uu, uv, vv;
    const VekSurParam at = pair_.surface[side_]->CreateParam(x[0], x[1]);
    pair_.surface[side_]->EvalFirstDeriv(at, u, v), pair_.surface[side_]->EvalSecondDeriv(at, uu, uv, vv);
    speed = along_ % 2 ? v : u, acceleration = along_ % 2 ? vv : uu;
  };
  for (size_t i = 0; i < knots.size(); ++i) {
    const bool isLow = knots[i] - range.GetMin() <= before, isHigh = range.GetMax() - knots[i] <= before;
    if (isLow || isHigh) {
      endsAtKnot_[isHigh] = true;
      continue;
    }
    const double room = std::min(knots[i] - (i > 0 ? knots[i - 1] : range.GetMin()),
                                 (i + 1 < knots.size() ? knots[i + 1] : range.GetMax()) - knots[i]);
    VekMathVector speeds[2], accelerations[2];
    derive(knots[i] - before, speeds[0], accelerations[0]), derive(knots[i], speeds[1], accelerations[1]);
    const double leap = kOfSpeed * (speeds[1] - speeds[0]).Norm(),
                 turn = kOfAcceleration * (accelerations[1] - accelerations[0]).Norm(),
                 length = std::min(std::max(stray / leap, std::min(most / leap, least)), std::sqrt(stray / turn));
    if (length < room) {
      stops_.push_back(knots[i] - 0.5 * length), stops_.push_back(knots[i] + 0.5 * length);
      if (2 * std::fabs(start - knots[i]) < length) start = knots[i] - 0.5 * length;
    } else {
      stops_.push_back(knots[i]);
    }
  }
}

void Line::LeaveKnots(Nodes& nodes) const {
  for (const bool isHigh : {false, true}) {
    const double way = (isHigh ? -1 : 1) * pair_.exact / pair_.speed[along_];
    VekCurveNode &end = isHigh ? nodes.back() : nodes.front(), inside;
    if (!endsAtKnot_[isHigh] || IsInPole(end) || !MakeNode(end.param + way, end.x, inside)) continue;
    std::copy_n(inside.first, 4, end.first), std::copy_n(inside.second, 4, end.second);
  }
}

void Line::KeepEndsInside(Nodes& nodes) const {
  for (VekCurveNode* const node : {&nodes.front(), &nodes.back()})
    for (int d = other_; d < other_ + 2; ++d)
      node->x[d] = std::clamp(node->x[d], pair_.domain.GetMin(d), pair_.domain.GetMax(d));
}

void Line::MoveEndsToBorders(Nodes& nodes) const {
  constexpr double kNear = 4, kClear = 0.1;  // in resolutions; a sine: what runs beside a border does not end there
  for (const bool isHigh : {false, true}) {
    VekCurveNode& node = isHigh ? nodes.back() : nodes.front();
    const VekCurveNode& next = isHigh ? nodes[nodes.size() - 2] : nodes[1];
    if (IsInPole(node)) continue;
    double most = -HUGE_VAL, border = 0;
    int unknown = -1;
    for (const int k : {along_, other_, other_ + 1}) {
      if (k == bound_ || std::abs(node.first[k]) * pair_.speed[k] < kClear * pair_.speed[along_]) continue;
      for (const double end : {pair_.domain.GetMin(k), pair_.domain.GetMax(k)}) {
        const double turn = (end - node.x[k]) / node.first[k], inward = isHigh ? -turn : turn;
        if (std::abs(end - node.x[k]) * pair_.speed[k] <= kNear * pair_.resolution && inward > most)
          most = inward, unknown = k, border = end;
      }
    }
    if (unknown < 0) continue;
    VekCurveNode moved;
    const double at = node.param + (isHigh ? -most : most);
    if ((at < next.param) != (node.param < next.param) || !MakeNode(at, node.x, moved)) continue;
    node = moved, node.x[unknown] = border;
    if (unknown == along_) node.param = border;
  }
}

void Line::ExtendOverSurface(double end, Nodes& nodes) const {
  const double longest = (end - nodes.back().param) / leastSteps_, shortest = pair_.exact / pair_.speed[along_];
  double step = longest;
  while (std::fabs(step) > shortest && nodes.back().param != end) {
    const VekCurveNode& last = nodes.back();
    double next = end;
    for (const double stop : stops_)  // the first place may miss one by rounding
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
  for (int d = other_; d < other_ + 2 && bound_ < 0; ++d)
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
                                                    const VekMathIntervalND* part, double apart,
                                                    const VekMeantLine* meant) {
  constexpr int kToFindGaps = 32, kWithoutGaps = 2;
  Line line(*pair, k, part ? *part : pair->domain, apart, part ? kWithoutGaps : kToFindGaps, meant);
  double middle = place[k ^ 1];
  if (part) {
    const double beside = pair->exact / pair->speed[k ^ 1];
    line.StopAtKnots(
        VekFindFormulaBreaks(*pair->surface[k / 2], (k ^ 1) % 2, range.GetMin() - beside, range.GetMax() + beside),
        range, place, middle);
  }
  Nodes nodes(1);
  double first[4];
  std::copy_n(place, 4, first);
  if (meant && meant->bound >= 0 && !pair->IsOnBorder(pair->domain, meant->bound, place[meant->bound], pair->exact)) {
    first[k ^ 1] = middle;
    if (!pair->Project(k / 2, first)) std::copy_n(place, 4, first);  // else where it is in the middle
  }
  if (!line.MakeNode(middle, first, nodes[0])) return nullptr;
  line.Extend(range.GetMin(), nodes);
  std::reverse(nodes.begin(), nodes.end());
  line.Extend(range.GetMax(), nodes);
  if (nodes.size() == 1) return nullptr;
  if (meant) line.MoveEndsToBorders(nodes);
  line.LeaveKnots(nodes);
  VekRefine(
      *pair, pair->resolution, nodes,
      [&](const VekCurveNode& guess, VekCurveNode& node) { return line.MakeNode(guess.param, guess.x, node); },
      meant ? meant->stray : kStray);
  line.KeepEndsInside(nodes);
  const double start = nodes.front().param;
  for (VekCurveNode& node : nodes) node.param -= start;
  return VekMakeCurve(pair, nodes, creatorFlag);
}
