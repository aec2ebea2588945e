#include "VekRingFollower.h"

#include <algorithm>
#include <cmath>

#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathHermite.h"
#include "VekNurbsSurface.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"

VekCutterMap::Motion VekRingFollower::GetMotion(double angle) const {
  const double c = std::cos(angle), s = std::sin(angle);
  const VekMathVector out = ring_.first * c + ring_.second * s;
  return {ring_.centre + out, ring_.second * c - ring_.first * s, -out};
}

// By the shapes alone. `isEnd`: where derivatives leap, those before the angle.
VekCurveNode VekRingFollower::Derive(double angle, bool isEnd) const {
  VekCurveNode node;
  node.param = angle;
  const VekCutterMap::Motion motion = GetMotion(angle);
  for (const size_t i : {0, 1}) {
    const size_t k = 2 * i;
    if (sides_[i].map) {
      const VekCutterMap::Jet jet = sides_[i].map->Derive(motion, isEnd);
      std::ranges::copy(jet.at, node.x + k), std::ranges::copy(jet.way, node.first + k);
      std::ranges::copy(jet.bend, node.second + k);
    } else {
      sides_[i].onExact.Eval(angle, from_, node.x + k, node.first + k, node.second + k);
    }
    const size_t fixed = k + static_cast<size_t>(1 - on_[i].moving);
    if (on_[i].isBound) node.x[fixed] = on_[i].fixed, node.first[fixed] = node.second[fixed] = 0;
  }
  return node;
}

// At an end of the arc, where a seam may lie: as it is seen from a place inside.
VekCurveNode VekRingFollower::DeriveEnd(double angle, bool isStart) const {
  constexpr double kBeside = 4;  // in resolutions
  const double step = (isStart ? -1 : 1) * kBeside * pair_.resolution / ring_.first.Norm();
  const VekCurveNode before = Derive(angle - 2 * step);
  VekCurveNode node = Derive(angle - step);
  node.param = angle;
  for (int k = 0; k < 4; ++k) {
    const double bend = node.second[k], change = bend - before.second[k];
    node.x[k] += step * (node.first[k] + 0.5 * step * bend), node.first[k] += step * (bend + 0.5 * change);
    node.second[k] += change;
    const VekCutterMap* const map = sides_[k / 2].map;
    if (!map || !on_[k / 2].isBound || k % 2 != on_[k / 2].moving) continue;
    const VekCutterMap::Motion motion = GetMotion(angle);
    if (map->GetWayToPole(motion.at) > kBeside * pair_.resolution) continue;
    const VekCutterMap::Jet jet = map->DeriveInPole(motion, isStart);
    const auto d = static_cast<size_t>(k % 2);
    node.x[k] = jet.at[d], node.first[k] = jet.way[d], node.second[k] = jet.bend[d];
  }
  return node;
}

VekRingFollower::VekRingFollower(const VekSurSurPair& pair, const VekRing& ring, const VekRingSide* sides)
    : pair_(pair), ring_(ring), sides_(sides) {
  constexpr int kMany = 32;  // patches: nodes lie in one each, or nearly so, and none is made for them
  for (const int i : {0, 1}) {
    if (!pair.surface[i]->IsATypeOf(VekNurbsSurface::kType)) continue;
    const VekNurbsBiparData& data = static_cast<const VekNurbsSurface*>(pair.surface[i])->GetDefinition();
    if (data.u.GetNumberOfArcs() * data.v.GetNumberOfArcs() >= kMany) readers_[i].emplace(data);
  }
}

VekRingFollower::Jet VekRingFollower::Eval(int side, const double* x) {
  Jet jet;
  if (readers_[side]) {
    const VekSpot spot = readers_[side]->EvalSpot(x[2 * side], x[2 * side + 1]);
    jet.at = spot.at, std::ranges::copy(spot.ways, jet.d);
  } else {
    VekSurEvalLocal here;
    pair_.surface[side]->Eval(pair_.CreateParam(side, x), VekSurEvalCommand::EvalFirstDeriv, here);
    jet.at = VekMathPoint(here.values);
    jet.d[0] = VekMathVector(here.values + 3), jet.d[1] = VekMathVector(here.values + 6);
  }
  jet.normal = jet.d[0] ^ jet.d[1], jet.normal.Normalize();
  return jet;
}

double VekRingFollower::ComputeGap(const double* x) {
  const auto eval = [&](int side) {
    return readers_[side] ? readers_[side]->Eval(x[2 * side], x[2 * side + 1]) : pair_.EvalPoint(side, x);
  };
  return eval(0).DistanceTo(eval(1));
}

// False where the ring cannot be followed.
bool VekRingFollower::Prepare(const VekRingParts::Arc& arc) {
  constexpr double kNear = 2, kStraight = 2, kClear = 0.1;  // in resolutions; the last one is a sine
  from_ = 0.5 * (arc.start + arc.end), on_[0] = on_[1] = {};
  constexpr double kInside = 0.1;  // in a pole, rounding decides
  const VekCurveNode middle = Derive(from_),
                     others[] = {Derive(std::lerp(arc.start, from_, 0.5)), Derive(std::lerp(arc.end, from_, kInside))};
  cross_ = (Eval(0, middle.x).normal ^ Eval(1, middle.x).normal).Norm() > kClear;
  // A border that was meant to be where the surfaces touch: beside a contact they part so slowly that rounding moves
  // the contact far.
  const auto isMeant = [&](int k, double border) {
    constexpr double kFar = 100, kTyped = 0.125;  // in resolutions
    const double away = std::abs(border - middle.x[k]) * pair_.speed[k];
    if (cross_ || away > kFar * pair_.resolution) return false;
    double x[4];
    std::copy_n(middle.x, 4, x), x[k] = border;
    return pair_.Project(k / 2, x) && pair_.ComputeGap(x) <= kTyped * pair_.resolution;
  };
  for (const int i : {0, 1}) {
    const auto getWay = [&](int k) {
      const double period = sides_[i].map ? sides_[i].map->GetPeriod(static_cast<size_t>(k % 2)) : 0;
      double most = 0;
      for (const VekCurveNode& other : others) {  // on a seam, rounding leads from one of its sides to the other
        const double way = other.x[k] - middle.x[k];
        most = std::max(most, std::abs(period > 0 ? std::remainder(way, period) : way));
      }
      return most * pair_.speed[k];
    };
    OnSide& on = on_[i];
    on.moving = getWay(2 * i) > getWay(2 * i + 1) ? 0 : 1;
    const int moving = 2 * i + on.moving, fixed = moving ^ 1;
    const auto isBesideLine = [&](const VekCurveNode& other) {  // near a pole, a parameter says little
      double x[4];
      std::copy_n(other.x, 4, x), x[fixed] = middle.x[fixed];
      return pair_.EvalPoint(i, x).DistanceTo(pair_.EvalPoint(i, other.x)) <= kStraight * pair_.resolution;
    };
    if (getWay(fixed) > kStraight * pair_.resolution && !std::ranges::all_of(others, isBesideLine)) {
      const VekCutterMap* const map = sides_[i].map;
      const auto isInPole = [&](double angle) {
        return map && map->GetWayToPole(GetMotion(angle).at) <= kNear * pair_.resolution;
      };
      if (sides_[i].directions == VekRingSide::Lines || isInPole(arc.start) || isInPole(arc.end)) return false;
      on.isAskew = true, on.isUneven = sides_[i].directions == VekRingSide::Any;
      continue;
    }
    on.fixed = middle.x[fixed];
    for (const double border : {pair_.domain.GetMin(fixed), pair_.domain.GetMax(fixed)})
      if (std::abs(border - middle.x[fixed]) * pair_.speed[fixed] <= kNear * pair_.resolution || isMeant(fixed, border))
        on.isBound = true, on.fixed = border;
    on.isBound |=
        pair_.IsPole(moving, pair_.domain.GetMin(moving)) || pair_.IsPole(moving, pair_.domain.GetMax(moving));
  }
  return true;
}

// Moves a node to where the half plane at its angle cuts both surfaces, with the slopes that the curve has there.
bool VekRingFollower::BringToBoth(VekCurveNode& node) {
  const VekCutterMap::Motion ring = GetMotion(node.param);
  const VekMathVector across = ring.way * (1 / ring.way.Norm()), away = ring.bend * (-1 / ring.bend.Norm());
  const bool isFree = !on_[0].isBound && !on_[1].isBound;
  constexpr int kMostRounds = 8;
  // In resolutions: behind so short a step the next one would not count. Some rings on balls have short arcs.
  const double close = (on_[0].isUneven || on_[1].isUneven ? 0.01 : 0.3) * pair_.resolution;
  for (int round = 0;; ++round) {
    const Jet jets[2] = {Eval(0, node.x), Eval(1, node.x)};
    double step[4] = {};
    VekMathPoint goal = ring.at;
    VekMathVector along = ring.way;  // of the curve, by the angle
    const auto getTurn = [&](const Jet& jet) { return (jet.at - ring_.centre) * away; };
    if (isFree && cross_) {
      const VekMathVector &m = jets[0].normal, &n = jets[1].normal, edge = m ^ n;
      const double scale = 1 / (edge * across);
      goal += ((n ^ across) * ((jets[0].at - ring.at) * m) + (across ^ m) * ((jets[1].at - ring.at) * n)) * scale;
      along = edge * (getTurn(jets[0]) * scale);
    }
    for (const int i : {1, 0}) {
      if (!on_[i].isBound) continue;
      const int k = 2 * i + on_[i].moving;
      const VekMathVector& line = jets[i].d[on_[i].moving];
      const double speed = line * across;
      step[k] = ((ring_.centre - jets[i].at) * across) / speed, goal = jets[i].at + line * step[k];
      node.first[k] = getTurn(jets[i]) / speed, along = line * node.first[k];
    }
    for (const int i : {0, 1}) {
      if (on_[i].isBound) continue;
      const VekSurfaceTangentFrame frame(jets[i].d[0], jets[i].d[1]);
      frame.GetParamDirection(goal - jets[i].at, step + 2 * i), frame.GetParamDirection(along, node.first + 2 * i);
    }
    const double length = pair_.ComputeLength(step);
    if (!std::isfinite(length) || round == kMostRounds) return false;
    for (int k = 0; k < 4; ++k) node.x[k] += step[k];
    if (length > close) continue;
    const auto arrive = [&](int i) { return jets[i].at + jets[i].d[0] * step[2 * i] + jets[i].d[1] * step[2 * i + 1]; };
    gap_ = std::max(gap_, arrive(0).DistanceTo(arrive(1)));
    return true;
  }
}

// Rounding parts seams and borders that were meant to be one: the arc keeps inside all of them.
bool VekRingFollower::FindEnd(double angle, bool isStart, VekCurveNode& node) {
  constexpr int kRounds = 3;
  constexpr double kNear = 4, kStill = 1e-3;  // in resolutions
  constexpr double kClear = 0.1;              // a sine: what runs beside a border does not end there
  int last = -1;
  double border = 0;
  for (int round = 0;; ++round) {
    node = DeriveEnd(angle, isStart);
    if (!BringToBoth(node)) return false;
    if (round == kRounds) break;
    double most = -HUGE_VAL;
    for (int k = 0; k < 4; ++k) {
      const OnSide& on = on_[k / 2];
      if (k % 2 != on.moving && !(on.isAskew && std::abs(node.first[k]) * pair_.speed[k] > kClear * ring_.first.Norm()))
        continue;
      for (const double end : {pair_.domain.GetMin(k), pair_.domain.GetMax(k)}) {
        const double turn = (end - node.x[k]) / node.first[k], inward = isStart ? turn : -turn;
        if (std::abs(end - node.x[k]) * pair_.speed[k] <= kNear * pair_.resolution && inward > most)
          most = inward, last = k, border = end;
      }
    }
    if (last < 0 || std::abs(most) * ring_.first.Norm() <= kStill * pair_.resolution) break;
    angle += isStart ? most : -most;
  }
  if (last >= 0) node.x[last] = border;
  for (int k = 0; k < 4; ++k) node.x[k] = std::clamp(node.x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
  return true;
}

// The angles at which a parameter of a rounded surface changes its speed at once.
std::vector<double> VekRingFollower::FindLeaps(const std::vector<VekCurveNode>& nodes) const {
  constexpr int kSteps = 4;
  std::vector<double> leaps;
  for (int k = 0; k < 4; ++k) {
    const VekSurface& surface = *pair_.surface[k / 2];
    const bool isMoving = k % 2 == on_[k / 2].moving || on_[k / 2].isAskew;
    if (!isMoving || !sides_[k / 2].map || surface.GetContinuityAcrossPatches() >= 2) continue;
    const VekKnotVector* const knots = k % 2 == 0 ? surface.GetKnotVectorU() : surface.GetKnotVectorV();
    if (!knots) continue;
    for (size_t i = 1; i < nodes.size(); ++i) {
      const VekCurveNode &a = nodes[i - 1], &b = nodes[i];
      const auto [low, high] = std::minmax(a.x[k], b.x[k]);
      for (int n = 1; n + 1 < knots->GetNumberOfKnots(); ++n) {
        const double knot = knots->GetKnots()[n];
        if (!(low < high && knot >= low && knot <= high)) continue;
        double angle = std::lerp(a.param, b.param, (knot - a.x[k]) / (b.x[k] - a.x[k]));
        for (int step = 0; step < kSteps; ++step) {
          const VekCurveNode at = Derive(angle);
          if (at.x[k] == knot) break;  // a ring that only touches it stands still there
          const double turn = (knot - at.x[k]) / at.first[k];
          angle = std::clamp(angle + turn, a.param, b.param);
          if (!(std::abs(turn) * ring_.first.Norm() > pair_.resolution)) break;
        }
        leaps.push_back(angle);
      }
    }
  }
  std::ranges::sort(leaps);
  return leaps;
}

// Nodes from which quintics follow the ring, by the shapes alone. A leap of the speed lies between two of them, as near
// as it takes to lose nothing there. All arcs are as long as may be: in short ones, rounding would bend the curve.
std::vector<VekCurveNode> VekRingFollower::Spread(double from, double to) const {
  constexpr double kLongest = VekPI / 8, kShortest = 0.25;  // the latter: of a step
  constexpr double kLeast = 10, kBesideLeap = 2,
                   kOneLeap = 1.5;  // the first ones in resolutions, the last in such steps
  constexpr double kOfWay = 0.6;    // so far from a leap an arc strays by a hundredth of the resolution, and only along
  const bool isUneven = on_[0].isUneven || on_[1].isUneven;
  const double tolerance = isUneven ? 6e-3 : 0.02;  // in resolutions: the former has short arcs
  const double length = pair_.resolution / ring_.first.Norm(),
               beside = isUneven ? kBesideLeap * length : kOfWay * std::sqrt(length);
  const int steps = static_cast<int>(std::ceil((to - from) / kLongest));
  const double step = (to - from) / steps;
  std::vector<VekCurveNode> even = {DeriveEnd(from, true)}, nodes;
  for (int i = 1; i < steps; ++i) even.push_back(Derive(from + i * step));
  even.push_back(DeriveEnd(to, false));
  auto next = even.begin();
  const auto addUpTo = [&](double angle) {
    for (; next != even.end() && next->param < angle; ++next)
      if (nodes.empty() || next->param > nodes.back().param + kShortest * step) nodes.push_back(*next);
  };
  for (const double leap : FindLeaps(even)) {
    const double known = nodes.empty() ? from : nodes.back().param;
    if (leap - known < kOneLeap * beside || to - leap < kOneLeap * beside) continue;
    addUpTo(std::max(leap - kShortest * step, std::nextafter(from, to)));
    nodes.push_back(Derive(leap - beside, true)), nodes.push_back(Derive(leap + beside));
    constexpr double kSmooth = 0.01;  // of the speed; on a ball, an arc over more would lead aside
    const VekCurveNode &before = nodes.end()[-2], &behind = nodes.back();
    for (int k = 0; isUneven && k < 4; ++k) {
      const double steady = beside * (before.second[k] + behind.second[k]);
      if (std::abs(behind.first[k] - before.first[k] - steady) * pair_.speed[k] > kSmooth * ring_.first.Norm())
        return {};
    }
  }
  addUpTo(to), nodes.push_back(even.back());
  VekRefine(
      pair_, kLeast * pair_.resolution, nodes,
      [&](const VekCurveNode& guess, VekCurveNode& node) {
        node = Derive(guess.param);
        return true;
      },
      tolerance);
  return nodes;
}

bool VekRingFollower::KeepsToBoth(const std::vector<VekCurveNode>& nodes) {
  for (const VekCurveNode* const end : {&nodes.front(), &nodes.back()}) gap_ = std::max(gap_, ComputeGap(end->x));
  for (size_t i = 1; i < nodes.size(); ++i) {
    const VekCurveNode &a = nodes[i - 1], &b = nodes[i];
    const double h = b.param - a.param;
    double x[4];
    for (int k = 0; k < 4; ++k)
      x[k] = VekMathEvalHermiteQuintic(a.x[k], h * a.first[k], h * h * a.second[k], b.x[k], h * b.first[k],
                                       h * h * b.second[k], 0.5);
    gap_ = std::max(gap_, ComputeGap(x));
  }
  return gap_ <= pair_.resolution || gap_ <= pair_.GetMostGap();
}

VekRingFollower::Track VekRingFollower::Follow(const VekRingParts::Arc& arc) {
  constexpr double kLeast = 10;  // in resolutions
  VekCurveNode start, end;
  if (!Prepare(arc) || !FindEnd(arc.start, true, start) || !FindEnd(arc.end, false, end)) return {};
  if (!((end.param - start.param) * ring_.first.Norm() > kLeast * pair_.resolution)) return {};
  Track track{Spread(start.param, end.param)};
  if (track.nodes.empty()) return {};
  track.nodes.front() = start, track.nodes.back() = end;
  gap_ = 0;
  for (size_t i = 1; i + 1 < track.nodes.size(); ++i)
    if (!BringToBoth(track.nodes[i])) return {};
  if (!KeepsToBoth(track.nodes)) return {};
  track.gap = gap_;
  return track;
}
