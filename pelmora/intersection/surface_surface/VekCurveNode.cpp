/*
 * Builds curves on two surfaces from nodes in the four unknowns, joined by arcs of fifth degree.
 * VekDeriveOnOther completes the derivatives of a node, VekRefine inserts nodes until the arcs
 * follow the curve, and VekLeaveOut thins them out. VekMakeCurve and VekMakeLine turn nodes into a
 * result curve, both through FollowTrack, and VekMeasureGapOfArcs evaluates a finished one.
 * Deviations in the unknowns are turned into lengths by the pair and compared with its resolution.
 */
#include "VekCurveNode.h"

#include <cmath>

#include "VekMathHermite.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekQuinticMiddle.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

bool VekDeriveOnOther(const VekSurSurPair& pair, int side, VekCurveNode& node) {
  const int other = 2 - 2 * side;
  const double *const way = node.first + 2 * side, *const turn = node.second + 2 * side;
  VekMathVector u, v, uu, uv, vv;
  const auto eval = [&](int i) {
    VekSurEvalLocal here;
    pair.surface[i]->Eval(pair.CreateParam(i, node.x), VekSurEvalCommand::EvalSecondDeriv, here);
    here.GetFirstDeriv(u, v), here.GetSecondDeriv(uu, uv, vv);
  };
  eval(side);
  const auto getBend = [&](const double* d) {
    return uu * (d[0] * d[0]) + uv * (2 * d[0] * d[1]) + vv * (d[1] * d[1]);
  };
  // By the chain rule the second derivative in space is S_uu u'^2 + 2 S_uv u'v' + S_vv v'^2 + S_u
  // u'' + S_v v''. Both vectors must be complete before the next eval, which overwrites u, v and
  // the second derivatives that getBend reads.
  const VekMathVector first = u * way[0] + v * way[1], second = getBend(way) + u * turn[0] + v * turn[1];
  eval(1 - side);
  const VekSurfaceTangentFrame frame(u, v);
  frame.GetParamDirection(first, node.first + other);
  // What the other surface bends by itself along the way is taken off; the rest has to come from
  // its u'' and v''. This needs the first derivatives from the line above.
  frame.GetParamDirection(second - getBend(node.first + other), node.second + other);
  return std::isfinite(pair.ComputeLength(node.first) + pair.ComputeLength(node.second));
}

void VekRefine(const VekSurSurPair& pair, double least, std::vector<VekCurveNode>& nodes,
               const std::function<bool(const VekCurveNode& guess, VekCurveNode& node)>& find, double tolerance) {
  // The index moves on only when an arc is good enough. After an insertion the left half is
  // examined next, with the same i. The new node goes in as find left it, so find has to set its
  // param, too.
  for (size_t i = 0; i + 1 < nodes.size();) {
    VekMathInterruption::Check();
    const VekCurveNode &a = nodes[i], &b = nodes[i + 1];
    const double h = b.param - a.param;
    VekCurveNode middle, node;
    middle.param = 0.5 * (a.param + b.param);
    for (int k = 0; k < 4; ++k) {
      const VekQuinticMiddle arc(h, a.x[k], a.first[k], a.second[k], b.x[k], b.first[k], b.second[k]);
      middle.x[k] = arc.value, middle.first[k] = arc.slope;
    }
    // Beside a pole an arc may swing so far out that nothing is found from there, or what lies a turn away.
    const auto findMiddle = [&] {
      VekCurveNode between = middle, other;
      for (int k = 0; k < 4; ++k) between.x[k] = 0.5 * (a.x[k] + b.x[k]);
      const auto getWay = [&](const double* from, const double* to) {
        const double way[] = {to[0] - from[0], to[1] - from[1], to[2] - from[2], to[3] - from[3]};
        return pair.ComputeLength(way);
      };
      bool isFound = find(middle, node);
      const double away = isFound ? getWay(node.x, between.x) : HUGE_VAL;
      // The guess from the arc is doubted when it led nowhere, or farther from the middle of the
      // chord than the chord is long. Then the search starts from that middle, and its result
      // counts only if it is nearer.
      if (away > getWay(a.x, b.x) && find(between, other) && getWay(other.x, between.x) < away)
        node = other, isFound = true;
      return isFound;
    };
    // Where a surface leaps there is a gap between neighbouring numbers.
    double away[4], turn[4], error = 0;
    // Without a node the error stays 0 and the arc is kept as it is. This also ends the halving at
    // a leap, once the mean of both params rounds to one of them.
    if (middle.param != a.param && middle.param != b.param && findMiddle()) {
      for (int k = 0; k < 4; ++k) away[k] = node.x[k] - middle.x[k], turn[k] = node.first[k] - middle.first[k];
      error = VekGetStray(h, pair.ComputeLength(away), pair.ComputeLength(turn)) / pair.resolution;
    }
    const auto isNear = [&](const VekCurveNode& end) {
      return pair.EvalPoint(0, end.x).DistanceTo(pair.EvalPoint(0, node.x)) <= least;
    };
    if (error <= tolerance || (isNear(a) && isNear(b)))
      ++i;
    else
      nodes.insert(nodes.begin() + static_cast<long>(i) + 1, node);
  }
}

void VekMeasureGapOfArcs(VekSurSurResultCurve& curve, bool isSure) {
  const VekMathSetOfPointsND* const params = curve.GetConstructionParams();
  if (!params) return;  // a straight one
  const VekSurSurPair& pair = curve.GetPair();
  const VekMathSetOfPointsND &x = *curve.GetConstructionPoints(), &first = *curve.GetConstructionFirstDerivatives(),
                             &second = *curve.GetConstructionSecondDerivatives();
  double gap = pair.ComputeGap(x[0]);
  for (int i = 1; i < params->GetNumberOfPoints(); ++i) {
    double middle[4];
    for (int k = 0; k < 4; ++k)
      middle[k] = VekQuinticMiddle((*params)[i][0] - (*params)[i - 1][0], x[i - 1][k], first[i - 1][k],
                                   second[i - 1][k], x[i][k], first[i][k], second[i][k])
                      .value;
    gap = std::max({gap, pair.ComputeGap(middle), pair.ComputeGap(x[i])});
  }
  curve.SetGap(gap, isSure);
}

void VekLeaveOut(const VekSurSurPair& pair, std::vector<VekCurveNode>& nodes, double tolerance) {
  const auto eval = [&](size_t from, size_t to, double param, double* x) {
    const VekCurveNode &a = nodes[from], &b = nodes[to];
    const double h = b.param - a.param;
    for (int k = 0; k < 4; ++k)
      x[k] = VekMathEvalHermiteQuintic(a.x[k], h * a.first[k], h * h * a.second[k], b.x[k], h * b.first[k],
                                       h * h * b.second[k], (param - a.param) / h);
  };
  // The joint arc is compared with the arcs that were there at first, not with those already kept,
  // so deviations don't add up from step to step.
  const auto isAlike = [&](size_t from, size_t to) {
    for (size_t i = from; i < to; ++i)
      for (const double share : {0.5, 1.}) {
        const double param = std::lerp(nodes[i].param, nodes[i + 1].param, share);
        double x[4], own[4];
        eval(from, to, param, x), eval(i, i + 1, param, own);
        for (int k = 0; k < 4; ++k) x[k] -= own[k];
        if (!(pair.ComputeLength(x) <= tolerance * pair.resolution)) return false;
      }
    return true;
  };
  std::vector<VekCurveNode> kept;
  for (size_t from = 0; from < nodes.size();) {
    kept.push_back(nodes[from]);
    size_t step = 1;
    while (from + 2 * step < nodes.size() && isAlike(from, from + 2 * step)) step *= 2;
    // The step doubles while one arc will do and is then filled up by halves. If six arcs can be
    // joined but not seven, it grows to 1, 2 and 4, fails at 8, reaches 6 and fails at 7. The last
    // node is kept in any case, as no step leads beyond it.
    for (size_t more = step / 2; more > 0; more /= 2)
      if (from + step + more < nodes.size() && isAlike(from, from + step + more)) step += more;
    from += step;
  }
  nodes = std::move(kept);
}

static std::unique_ptr<VekSurSurResultCurve> FollowTrack(const std::shared_ptr<VekSurSurPair>& pair,
                                                         const std::vector<VekCurveNode>& nodes, int creatorFlag) {
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, static_cast<int>(nodes.size()));
  for (const VekCurveNode& node : nodes) {
    double square = 0, unit[4];
    for (const double c : node.first) square += c * c;
    // Unit length in the four unknowns, not in space. The first derivative must not be zero.
    for (int k = 0; k < 4; ++k) unit[k] = node.first[k] / std::sqrt(square);
    track->AddPointWithVector(node.x, unit);
  }
  return std::make_unique<VekSurSurResultCurve>(pair, std::move(track), creatorFlag);
}

std::unique_ptr<VekSurSurResultCurve> VekMakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                   const std::vector<VekCurveNode>& nodes, int creatorFlag) {
  auto curve = FollowTrack(pair, nodes, creatorFlag);
  // A recognised line or circle goes without arcs, so VekMeasureGapOfArcs may find no params.
  if (curve->IsPLinePLine() || curve->IsPLinePCircle()) return curve;
  std::unique_ptr<VekMathSetOfPointsND> sets[4];
  for (int i = 0; i < 4; ++i)
    sets[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4, static_cast<int>(nodes.size()));
  for (const VekCurveNode& node : nodes) {
    sets[0]->AddPoint(&node.param), sets[1]->AddPoint(node.x);
    sets[2]->AddPoint(node.first), sets[3]->AddPoint(node.second);
  }
  curve->SetConstructionData(sets[0].release(), sets[1].release(), sets[2].release(), sets[3].release());
  return curve;
}

std::unique_ptr<VekSurSurResultCurve> VekMakeLine(const std::shared_ptr<VekSurSurPair>& pair, const double* from,
                                                  const double* to, int creatorFlag) {
  constexpr int kPieces = 8;  // it may be closed in space
  // A crease belongs to what begins there. Where an offset is torn along it, a line that comes from below ends before.
  constexpr double kBefore = 1e-9;  // of the line
  double ends[2][4];
  std::copy_n(from, 4, ends[0]), std::copy_n(to, 4, ends[1]);
  for (const bool isLast : {false, true}) {
    double before[4];
    for (int k = 0; k < 4; ++k) before[k] = std::lerp(from[k], to[k], isLast ? 1 - kBefore : kBefore);
    // An end moves inwards only where the surfaces are apart at the end itself but not a billionth
    // of the line before it. A line from u = 0 to u = 2 that is torn at its end then stops at 2 -
    // 2e-9.
    if (pair->ComputeGap(ends[isLast]) > pair->resolution && pair->ComputeGap(before) <= pair->resolution)
      std::copy_n(before, 4, ends[isLast]);
  }
  std::vector<VekCurveNode> nodes(kPieces + 1);
  for (int i = 0; i <= kPieces; ++i)
    for (int k = 0; k < 4; ++k) {
      nodes[static_cast<size_t>(i)].x[k] = std::lerp(ends[0][k], ends[1][k], static_cast<double>(i) / kPieces);
      // The param stays 0 at these nodes, as FollowTrack reads only x and first.
      nodes[static_cast<size_t>(i)].first[k] = to[k] - from[k];
    }
  auto curve = FollowTrack(pair, nodes, creatorFlag);
  curve->SetPLineFromDefinitionPoints();
  return curve;
}
