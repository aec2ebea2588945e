#include "VekMeantRings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekCoaxialSections.h"
#include "VekCurveNode.h"
#include "VekCuttingSurface.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathHermite.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRingCurve.h"
#include "VekSurSurPair.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekShapeTwin.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

using Twins = std::array<std::unique_ptr<VekShapeTwin>, 2>;
using Nodes = std::vector<VekCurveNode>;

// Follows one arc of a ring on the given surfaces. Its parameter is the angle at which a place lies around the axis.
class Follower {
 public:
  Follower(const VekSurSurPair& pair, const Twins& twins, const VekRing& ring, const VekRingOnSurface* sides,
           const VekRingParts::Arc& arc)
      : pair_(pair), twins_(twins), ring_(ring), sides_(sides), arc_(arc), from_(0.5 * (arc.start + arc.end)) {}

  Nodes Follow();  // empty where it leaves a surface

 private:
  struct Motion {
    VekMathPoint at;
    VekMathVector way, bend;
  };
  struct Jet {
    VekMathPoint at;
    VekMathVector d[2], dd[3], normal;
    VekMathVector GetBend(const double* way) const {
      return dd[0] * (way[0] * way[0]) + dd[1] * (2 * way[0] * way[1]) + dd[2] * (way[1] * way[1]);
    }
  };
  struct Side {
    int moving = 0;        // the parameter that runs around
    bool isBound = false;  // the other one stays what it is: along a border, and through poles
    double fixed = 0;
  };
  void Guess(double angle, double* x) const;
  bool Prepare();
  Jet Eval(int side, const double* x) const;
  bool Solve(double angle, VekCurveNode& node) const;
  bool SolveEnd(double angle, bool isStart, VekCurveNode& node) const;
  bool KeepsToBoth(const Nodes& nodes) const;

  const VekSurSurPair& pair_;
  const Twins& twins_;
  const VekRing& ring_;
  const VekRingOnSurface* const sides_;
  const VekRingParts::Arc arc_;
  const double from_;
  Side on_[2];
  bool cross_ = false;  // clearly: then the place where they do is sure
};

void Follower::Guess(double angle, double* x) const {
  for (const size_t i : {0, 1}) {
    double first[2], second[2], exact[2], *const own = x + 2 * i;
    sides_[i].Eval(angle, from_, exact, first, second);
    if (twins_[i])
      twins_[i]->Translate(exact, own);
    else
      std::copy_n(exact, 2, own);
    if (on_[i].isBound) own[1 - on_[i].moving] = on_[i].fixed;
  }
}

Follower::Jet Follower::Eval(int side, const double* x) const {
  VekSurEvalLocal here;
  pair_.surface[side]->Eval(
      pair_.CreateParam(side, x),
      VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalSecondDeriv, here);
  Jet jet;
  here.GetPoint(jet.at), here.GetFirstDeriv(jet.d[0], jet.d[1]), here.GetSecondDeriv(jet.dd[0], jet.dd[1], jet.dd[2]);
  jet.normal = jet.d[0] ^ jet.d[1], jet.normal.Normalize();
  return jet;
}

// False where the ring runs askew on a surface.
bool Follower::Prepare() {
  constexpr double kNear = 2, kStraight = 2, kClear = 0.1;  // in resolutions; the last one is a sine
  double x[4], ends[2][4];
  Guess(from_, x), Guess(std::lerp(arc_.start, from_, 0.5), ends[0]), Guess(arc_.end, ends[1]);
  for (const int i : {0, 1}) {
    const auto getWay = [&](int k) {
      return std::max(std::abs(ends[0][k] - x[k]), std::abs(ends[1][k] - x[k])) * pair_.speed[k];
    };
    Side& on = on_[i];
    on.moving = getWay(2 * i) > getWay(2 * i + 1) ? 0 : 1;
    const int moving = 2 * i + on.moving, fixed = moving ^ 1;
    if (getWay(fixed) > kStraight * pair_.resolution) return false;
    on.fixed = x[fixed];
    for (const double border : {pair_.domain.GetMin(fixed), pair_.domain.GetMax(fixed)})
      if (std::abs(border - x[fixed]) * pair_.speed[fixed] <= kNear * pair_.resolution)
        on.isBound = true, on.fixed = border;
    on.isBound |=
        pair_.IsPole(moving, pair_.domain.GetMin(moving)) || pair_.IsPole(moving, pair_.domain.GetMax(moving));
    x[fixed] = on.fixed;
  }
  cross_ = (Eval(0, x).normal ^ Eval(1, x).normal).Norm() > kClear;
  return true;
}

// Brings a node to where the half plane at an angle cuts both surfaces.
bool Follower::Solve(double angle, VekCurveNode& node) const {
  const double c = std::cos(angle), s = std::sin(angle);
  const VekMathVector out = ring_.first * c + ring_.second * s, around = ring_.second * c - ring_.first * s;
  const VekMathVector away = out * (1 / out.Norm()), across = around * (1 / around.Norm());
  const Motion ring{ring_.centre + out, around, -out};
  Jet jets[2];
  // A vector by its products with both normals and across the half plane.
  const auto combine = [&](double onFirst, double onSecond, double along) {
    const VekMathVector &m = jets[0].normal, &n = jets[1].normal;
    return ((n ^ across) * onFirst + (across ^ m) * onSecond + (m ^ n) * along) * (1 / ((m ^ n) * across));
  };
  const bool isFree = !on_[0].isBound && !on_[1].isBound;
  node.param = angle;
  constexpr int kMostRounds = 8;
  for (int round = 0;; ++round) {
    double step[4] = {};
    for (const int i : {0, 1}) jets[i] = Eval(i, node.x);
    VekMathPoint goal = ring.at;
    if (isFree && cross_)
      goal += combine((jets[0].at - ring.at) * jets[0].normal, (jets[1].at - ring.at) * jets[1].normal, 0);
    for (const int i : {1, 0}) {
      if (!on_[i].isBound) continue;
      const VekMathVector& along = jets[i].d[on_[i].moving];
      const double way = ((ring_.centre - jets[i].at) * across) / (along * across);
      step[2 * i + on_[i].moving] = way, goal = jets[i].at + along * way;
    }
    for (const int i : {0, 1})
      if (!on_[i].isBound)
        VekSurfaceTangentFrame(jets[i].d[0], jets[i].d[1]).GetParamDirection(goal - jets[i].at, step + 2 * i);
    const double length = pair_.ComputeLength(step);
    if (!std::isfinite(length) || round == kMostRounds) return false;
    for (int k = 0; k < 4; ++k) node.x[k] += step[k];
    if (length <= pair_.exact) break;
  }
  Motion motion = ring;
  if (isFree && cross_) {
    motion.way = combine(0, 0, (jets[0].at - ring_.centre) * away);
    double bends[2];
    for (const int i : {0, 1}) {
      double way[2];
      VekSurfaceTangentFrame(jets[i].d[0], jets[i].d[1]).GetParamDirection(motion.way, way);
      bends[i] = jets[i].GetBend(way) * jets[i].normal;
    }
    motion.bend = combine(bends[0], bends[1], 2 * (motion.way * away));
  }
  std::fill_n(node.first, 4, 0.), std::fill_n(node.second, 4, 0.);
  for (const int i : {1, 0}) {
    if (!on_[i].isBound) continue;
    const int d = on_[i].moving, k = 2 * i + d;
    const VekMathVector &along = jets[i].d[d], &bend = jets[i].dd[2 * d];
    const double speed = along * across, way = ((jets[i].at - ring_.centre) * away) / speed;
    node.first[k] = way, node.second[k] = (2 * way * (along * away) - way * way * (bend * across)) / speed;
    motion.way = along * way, motion.bend = bend * (way * way) + along * node.second[k];
  }
  for (const int i : {0, 1}) {
    if (on_[i].isBound) continue;
    const VekSurfaceTangentFrame frame(jets[i].d[0], jets[i].d[1]);
    frame.GetParamDirection(motion.way, node.first + 2 * i);
    frame.GetParamDirection(motion.bend - jets[i].GetBend(node.first + 2 * i), node.second + 2 * i);
  }
  return std::isfinite(pair_.ComputeLength(node.first) + pair_.ComputeLength(node.second));
}

// Rounding parts seams and borders that were meant to be one: the arc keeps inside all of them.
bool Follower::SolveEnd(double angle, bool isStart, VekCurveNode& node) const {
  constexpr int kRounds = 3;
  constexpr double kNear = 4;  // in resolutions
  Guess(angle, node.x);
  int last = -1;
  double border = 0;
  for (int round = 0;; ++round) {
    if (!Solve(angle, node)) return false;
    if (round == kRounds) break;
    double most = -HUGE_VAL;
    for (const int i : {0, 1}) {
      const int k = 2 * i + on_[i].moving;
      for (const double end : {pair_.domain.GetMin(k), pair_.domain.GetMax(k)}) {
        const double turn = (end - node.x[k]) / node.first[k], inward = isStart ? turn : -turn;
        if (std::abs(end - node.x[k]) * pair_.speed[k] <= kNear * pair_.resolution && inward > most)
          most = inward, last = k, border = end;
      }
    }
    if (last < 0) break;
    angle += isStart ? most : -most;
  }
  if (last >= 0) node.x[last] = border;
  for (int k = 0; k < 4; ++k) node.x[k] = std::clamp(node.x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
  return true;
}

bool Follower::KeepsToBoth(const Nodes& nodes) const {
  for (size_t i = 0; i < nodes.size(); ++i) {
    const VekCurveNode& b = nodes[i];
    if (!(pair_.ComputeGap(b.x) <= pair_.resolution)) return false;
    if (i == 0) continue;
    const VekCurveNode& a = nodes[i - 1];
    const double h = b.param - a.param;
    double x[4];
    for (int k = 0; k < 4; ++k)
      x[k] = VekMathEvalHermiteQuintic(a.x[k], h * a.first[k], h * h * a.second[k], b.x[k], h * b.first[k],
                                       h * h * b.second[k], 0.5);
    if (!(pair_.ComputeGap(x) <= pair_.resolution)) return false;
  }
  return true;
}

Nodes Follower::Follow() {
  constexpr double kLongest = VekPI / 8, kLeast = 10, kTolerance = 0.02;  // the last ones in resolutions
  VekCurveNode start, end;
  if (!Prepare() || !SolveEnd(arc_.start, true, start) || !SolveEnd(arc_.end, false, end)) return {};
  const double turn = end.param - start.param;
  if (!(turn * ring_.first.Norm() > kLeast * pair_.resolution)) return {};
  Nodes nodes = {start};
  const int steps = static_cast<int>(std::ceil(turn / kLongest));
  for (int i = 1; i < steps; ++i) {
    const double angle = std::lerp(start.param, end.param, static_cast<double>(i) / steps);
    VekCurveNode node;
    Guess(angle, node.x);
    if (!Solve(angle, node)) return {};
    nodes.push_back(node);
  }
  nodes.push_back(end);
  bool isFound = true;
  VekRefine(
      pair_, kLeast * pair_.resolution, nodes,
      [&](const VekCurveNode& guess, VekCurveNode& node) {
        node = guess;
        return isFound = isFound && Solve(guess.param, node);
      },
      kTolerance);
  return isFound && KeepsToBoth(nodes) ? nodes : Nodes();
}

// What was meant to touch may cross in two rings beside the contact, between which it dips by less than a resolution.
void MergeContacts(const VekSurSurPair& exact, std::vector<VekRing>& rings) {
  const auto isContact = [&](const VekRing& ring) {
    double gap = 0;
    for (const int i : {0, 1}) {
      const VekSurface& basic = *exact.surface[i]->GetBasicSurface();
      const VekMathPoint place = ring.centre + ring.first;
      VekSurParam on;
      if (!basic.InvertPoint(place, basic.GetMaxLimits(), on)) return false;
      gap += basic.EvalPoint(on).DistanceTo(place);
    }
    return gap <= exact.resolution;
  };
  for (size_t i = 0; i < rings.size(); ++i)
    for (size_t k = i + 1; k < rings.size(); ++k) {
      const VekRing &a = rings[i], &b = rings[k];
      VekRing between{a.centre + (b.centre - a.centre) * 0.5, (a.first + b.first) * 0.5, (a.second + b.second) * 0.5};
      for (const int s : {0, 1}) between.profile[s] = 0.5 * (a.profile[s] + b.profile[s]);
      if (!isContact(between)) continue;
      rings[i] = between, rings.erase(rings.begin() + static_cast<long>(k--));
    }
}

// Whether all of the first surface lies on the other one, if that went on. Rounding lets such cones cross in a ring,
// but they share an area.
bool LieOnEachOther(const VekSurSurPair& exact) {
  constexpr double kNear = 3;  // in resolutions: cones differ by more at one end than in the middle
  const std::optional<VekCuttingSurface> other = VekCuttingSurface::Make(*exact.surface[1]);
  if (!other) return false;
  for (const double u : {0., 0.25, 0.5, 0.75, 1.})
    for (const double v : {0., 0.25, 0.5, 0.75, 1.}) {
      const double x[] = {std::lerp(exact.domain.GetMin(0), exact.domain.GetMax(0), u),
                          std::lerp(exact.domain.GetMin(1), exact.domain.GetMax(1), v)};
      if (std::abs(other->GetDistance(exact.EvalPoint(0, x))) > kNear * exact.resolution) return false;
    }
  return true;
}

}  // namespace

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekFindMeantRings(const std::shared_ptr<VekSurSurPair>& pair) {
  const auto isA = [&](int i, auto type) { return pair->surface[i]->GetBasicSurface()->IsATypeOf(type); };
  if (isA(0, VekPlane::kType) || isA(1, VekPlane::kType)) return {};
  if (!isA(0, VekNurbsSurface::kType) && !isA(1, VekNurbsSurface::kType)) return {};
  const Twins twins = VekShapeTwin::FindPair(pair->factory->GetImplicitFactory(), pair->surface, pair->limits);
  VekSurface* surfaces[2];
  VekSurLimits limits[2];
  for (const size_t i : {0, 1}) {
    if (!twins[i] && isA(static_cast<int>(i), VekNurbsSurface::kType)) return {};
    surfaces[i] = twins[i] ? twins[i]->Get() : pair->surface[i];
    limits[i] = twins[i] ? surfaces[i]->GetLimits() : pair->limits[i];
  }
  const VekSurSurPair exact(pair->factory, pair->configuration.Get(), surfaces, limits);
  std::optional<VekCoaxialSections> sections = VekFindCoaxialSections(exact);
  if (!sections || !sections->points.empty() || LieOnEachOther(exact)) return {};
  MergeContacts(exact, sections->rings);
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  for (const VekRing& ring : sections->rings) {
    const std::optional<VekRingOnSurface> found[2] = {VekRingOnSurface::Find(exact, 0, ring),
                                                      VekRingOnSurface::Find(exact, 1, ring)};
    if (!found[0] || !found[1]) return {};
    const VekRingOnSurface sides[2] = {*found[0], *found[1]};
    const VekRingParts parts = VekFindRingParts(exact, ring, sides);
    if (!parts.places.empty()) return {};
    for (const VekRingParts::Arc& arc : parts.arcs) {
      Nodes nodes = Follower(*pair, twins, ring, sides, arc).Follow();
      if (nodes.empty()) return {};
      const double radius = ring.first.Norm();
      for (VekCurveNode& node : nodes) {
        node.param *= radius;  // a length, as every parameter of a curve
        for (int k = 0; k < 4; ++k) node.first[k] /= radius, node.second[k] /= radius * radius;
      }
      curves.push_back(VekMakeCurve(pair, nodes, VekIntersectionSurSurGen::CurveMarched));
    }
  }
  return curves;
}
