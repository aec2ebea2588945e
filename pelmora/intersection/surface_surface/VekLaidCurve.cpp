/*
 * Turns a stretch of an exact guide curve into nodes with parameters on two surfaces and their
 * first and second derivatives, although rounding keeps these surfaces from meeting exactly on the
 * guide. The constructor samples the guide and finds out which sides are bound to a fixed
 * parameter; the later methods depend on that. Lay() solves both ends and the middle, has the rest
 * refined through Solve() and checks the result with KeepsToBoth(). FindCuts() divides the stretch
 * at creases and given points.
 */
#include "VekLaidCurve.h"

#include <algorithm>
#include <cmath>

#include "VekMathHermite.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"

using Nodes = std::vector<VekCurveNode>;

VekLaidCurve::VekLaidCurve(const VekSurSurPair& pair, const Twins& twins, const VekEdgeCurve& guide, double from,
                           double to)
    : pair_(pair), twins_(twins), guide_(guide), start_(from), end_(to) {
  for (const size_t i : {0, 1}) sides_[i] = guide.GetCurveOn(twins[i] ? twins[i]->Get() : pair.surface[i]);

  constexpr double kNear = 2, kStill = 0.01;  // in resolutions
  // 0.5 has to stay first, since it starts low and high. The ends themselves are not sampled here.
  constexpr double kShares[] = {0.5, 0.01, 0.25, 0.75, 0.99};
  double x[4], low[4], high[4], ends[2][4] = {};
  for (const double share : kShares) {
    Guess(std::lerp(start_, end_, share), x);
    for (int k = 0; k < 4; ++k) {
      low[k] = share == 0.5 ? x[k] : std::min(low[k], x[k]);
      high[k] = share == 0.5 ? x[k] : std::max(high[k], x[k]);
    }
    const VekMathPoint at = EvalGuide(std::lerp(start_, end_, share)).at;
    for (const int i : {0, 1}) rounding_ = std::max(rounding_, pair.EvalPoint(i, x).DistanceTo(at));
  }
  for (const int isEnd : {0, 1}) {
    Guess(isEnd ? end_ : start_, x);
    for (int k = 0; k < 4; ++k)
      for (const double border : {pair.domain.GetMin(k), pair.domain.GetMax(k)})
        on_[k / 2].meetsPole[isEnd] |=
            pair.IsPole(k, border) && std::abs(border - x[k]) * pair.speed[k] <= kNear * pair.resolution;
  }
  Guess(std::lerp(start_, end_, 0.5), x);
  part_ = VekGetSmoothPart(pair.domain, pair.creases, x);
  for (const int i : {0, 1}) {
    const auto getWay = [&](int k) { return (high[k] - low[k]) * pair.speed[k]; };
    Side& on = on_[i];
    // The parameter that covers the longer way is the moving one. `moving ^ 1` is its partner on
    // the same surface: 2 gives 3, 3 gives 2.
    on.moving = getWay(2 * i) > getWay(2 * i + 1) ? 0 : 1;
    const int moving = 2 * i + on.moving, fixed = moving ^ 1;
    on.fixed = x[fixed];
    // A second parameter that drifts by more than a hundredth of a resolution cannot be bound. A
    // steady one is bound if an end meets a pole, or if it lies beside a border, whose exact value
    // it then takes.
    if (getWay(fixed) > kStill * pair.resolution) continue;
    on.isBound = on.meetsPole[0] || on.meetsPole[1];
    for (const double border : {pair.domain.GetMin(fixed), pair.domain.GetMax(fixed)})
      if (std::abs(border - x[fixed]) * pair.speed[fixed] <= kNear * pair.resolution)
        on.isBound = on.isBorder = true, on.fixed = border;
  }
  // FollowLaw() adds moved_ itself, so the differences are gathered aside and copied when both
  // ends are done. From then on, the law agrees with Guess() at both ends.
  for (const int isEnd : {0, 1}) {
    VekCurveNode node;
    node.param = isEnd ? end_ : start_;
    Guess(node.param, x);
    for (const int i : {0, 1}) {
      if (!on_[i].HasLaw()) continue;
      FollowLaw(i, node);
      for (int k = 2 * i; k < 2 * i + 2; ++k) ends[isEnd][k] = x[k] - node.x[k];
    }
  }
  std::copy_n(ends[0], 8, moved_[0]);
}

// The result rises from start_ to end_, with the cuts in between: feet of given points close to
// the guide, and places where it crosses a crease.
std::vector<double> VekLaidCurve::FindCuts(const std::vector<VekMathPoint>& ends) const {
  constexpr int kSteps = 64;
  constexpr double kNear = 4;  // in resolutions
  std::vector<double> cuts;
  for (const VekMathPoint& end : ends) {
    VekCrvParam foot;
    if (guide_.GetBoundingBox(guide_.GetLimits()).IsContaining(end, kNear * pair_.resolution) &&
        guide_.InvertPoint(end, guide_.GetLimits(), foot) &&
        guide_.EvalPoint(foot).DistanceTo(end) <= kNear * pair_.resolution)
      cuts.push_back(foot.GetParam());
  }
  const auto getHeight = [&](const VekCrease& crease, double param) {
    double x[4];
    Guess(param, x);
    return (x[crease.k] - crease.value) * pair_.speed[crease.k];
  };
  for (const VekCrease& crease : pair_.creases) {
    const auto isAbove = [&](double param) { return getHeight(crease, param) > 0; };
    for (int i = 0; i < kSteps; ++i) {
      double low = std::lerp(start_, end_, static_cast<double>(i) / kSteps),
             high = std::lerp(start_, end_, static_cast<double>(i + 1) / kSteps);
      // A change of sign counts if one of the heights exceeds a resolution. A guide that runs
      // along a crease would otherwise be cut wherever rounding makes it change sides.
      const double heights[] = {getHeight(crease, low), getHeight(crease, high)};
      if ((heights[0] > 0) == (heights[1] > 0) ||
          !(std::max(std::abs(heights[0]), std::abs(heights[1])) > pair_.resolution))
        continue;
      for (int round = 0; round < 50; ++round) {
        const double middle = 0.5 * (low + high);
        (isAbove(middle) == (heights[0] > 0) ? low : high) = middle;
      }
      cuts.push_back(low);
    }
  }
  std::ranges::sort(cuts);
  // The speed of the guide turns a length into a change of parameter: four resolutions of 0.001 at
  // a speed of 2 give 0.002.
  const double least = (ends.empty() ? 1 : kNear) * pair_.resolution / EvalGuide(start_).way.Norm();
  std::vector<double> apart = {start_};
  // This also drops doubles and feet outside the stretch, since the points were inverted on the
  // whole guide.
  for (const double cut : cuts)
    if (cut > apart.back() + least && cut < end_ - least) apart.push_back(cut);
  apart.push_back(end_);
  return apart;
}

void VekLaidCurve::EvalExact(double param, double* x) const {
  for (const int i : {0, 1}) {
    VekCrvParam on;
    guide_.GetEquivalentParam(guide_.CreateParam(param), &guide_, sides_[i], on);
    sides_[i]->GetSurParam(on).GetParams(x[2 * i], x[2 * i + 1]);
  }
}

// Takes the exact curve to the pair's own parameters. A bound side then gets its fixed value; the
// constructor samples before it binds a side, and so measures the plain curve.
void VekLaidCurve::Guess(double param, double* x) const {
  double exact[4];
  EvalExact(param, exact);
  for (const size_t i : {0, 1}) {
    double* const own = x + 2 * i;
    if (twins_[i])
      twins_[i]->Translate(exact + 2 * i, own);
    else
      std::copy_n(exact + 2 * i, 2, own);
    if (on_[i].isBound) own[1 - on_[i].moving] = on_[i].fixed;
  }
}

// Gives a node the parameters of the exact curve on one side, and their changes. Rounding has moved borders and poles,
// too: at its ends, the curve lies in these.
void VekLaidCurve::FollowLaw(int side, VekCurveNode& node) const {
  const double share = (node.param - start_) / (end_ - start_);
  const auto locate = [&](double param) {
    VekCrvParam on;
    guide_.GetEquivalentParam(guide_.CreateParam(param), &guide_, sides_[side], on);
    return on;
  };
  const double pace = (locate(end_).GetParam() - locate(start_).GetParam()) / (end_ - start_);
  VekSurParam at;
  VekMathVector2D way, bend;
  sides_[side]->EvalUV(locate(node.param), VekCrvEvalCommand::EvalUpToSecondDerivative, &at, &way, &bend);
  double exact[2], low[2], high[2];
  at.GetParams(exact[0], exact[1]);
  const VekShapeTwin* const twin = twins_[static_cast<size_t>(side)].get();
  (twin ? *twin->Get() : *pair_.surface[side]).GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int j : {0, 1}) {
    // Each parameter depends on one of the exact surface. Borders lead to borders, beside which it may leap a little.
    constexpr double kStep = 1e-3;  // of the limits
    // With limits 0 to 1, the step is 0.001 and the middle stays between 0.002 and 0.998, so the
    // samples keep off the borders. A parabola later bridges `away`, which the clamp took.
    const double step = kStep * (high[j] - low[j]),
                 middle = twin ? std::clamp(exact[j], low[j] + 2 * step, high[j] - 2 * step) : exact[j],
                 away = exact[j] - middle;
    double own[3][2];
    for (const int i : {0, 1, 2}) {
      double place[2] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
      place[j] = middle + (i - 1) * step;
      twin ? twin->Translate(place, own[i]) : void(std::copy_n(place, 2, own[i]));
    }
    // The twin may swap the parameters, so the one that reacts more to j gets the result. On side
    // 1, d = 1 means k = 3.
    const int d = std::abs(own[2][0] - own[0][0]) > std::abs(own[2][1] - own[0][1]) ? 0 : 1, k = 2 * side + d;
    // `first` is carried from the middle to the exact place. For a square sampled about 1 with
    // away = 1, second is 2, first 4 and the value 1 + 1 * (4 - 1) = 4.
    const double second = (own[2][d] - 2 * own[1][d] + own[0][d]) / (step * step),
                 first = 0.5 * (own[2][d] - own[0][d]) / step + away * second, speed = way[j] * pace;
    node.x[k] = own[1][d] + away * (first - 0.5 * away * second) + std::lerp(moved_[0][k], moved_[1][k], share);
    // Chain rule. The correction changes evenly from one end to the other, so it adds a constant
    // here and nothing to the second derivative.
    node.first[k] = first * speed + (moved_[1][k] - moved_[0][k]) / (end_ - start_);
    node.second[k] = second * speed * speed + first * bend[j] * pace * pace;
  }
}

VekLaidCurve::Motion VekLaidCurve::EvalGuide(double param) const {
  VekCrvEvalLocal here;
  guide_.Eval(guide_.CreateParam(param), VekCrvEvalCommand::EvalUpToSecondDerivative, here);
  Motion motion;
  here.GetPoint(motion.at), here.GetFirstDeriv(motion.way), here.GetSecondDeriv(motion.bend);
  return motion;
}

// On the patches inside the part: a line between patches belongs to the next one.
VekLaidCurve::Jet VekLaidCurve::Eval(int side, const double* x) const {
  constexpr double kInside = 1e-9;  // of the part
  double at[2], rows[3 * 6];
  int patch[2];
  for (const int d : {0, 1}) {
    const int k = 2 * side + d;
    const double inside = kInside * part_.GetInterval(k).Length();
    at[d] = std::clamp(x[k], part_.GetMin(k) + inside, part_.GetMax(k) - inside);
  }
  const VekSurface& surface = *pair_.surface[side];
  surface.GetParamReference()->Locate(at[0], at[1], patch[0], patch[1]);
  // The clamped place just picks the patch. The surface is evaluated at x itself, so a node
  // slightly past the part is still computed on the patch inside.
  surface.EvalJet(patch[0], patch[1], x[2 * side], x[2 * side + 1], 2, rows);
  Jet jet;
  jet.at = VekMathPoint(rows);
  for (const int d : {0, 1}) jet.d[d] = VekMathVector(rows + 3 * (1 + d));
  // The pure second terms come as in a Taylor series, with the factor 1/2, and are doubled to
  // become derivatives; the mixed one is not.
  for (const int d : {0, 1, 2}) jet.dd[d] = VekMathVector(rows + 3 * (3 + d)) * (d == 1 ? 1 : 2);
  jet.normal = jet.d[0] ^ jet.d[1], jet.normal.Normalize();
  return jet;
}

// Brings a node to where the plane across the guide cuts both surfaces.
bool VekLaidCurve::Solve(double param, VekCurveNode& node) const {
  const Motion guide = EvalGuide(param);
  const double speed = guide.way.Norm();
  const VekMathVector across = guide.way * (1 / speed);
  Jet jets[2];
  // The vector across the guide whose products with both normals come nearest to these. Where the surfaces cross, that
  // is exact; where they touch, it leads between them, and nowhere far.
  const auto lead = [&](double onFirst, double onSecond) {
    // Keeps the system solvable where both normals agree: two equal unit vectors m give a = c =
    // 1.0025 and b = 1, so the divisor is about 0.005, not 0.
    constexpr double kTouch = 0.05;  // a sine
    VekMathVector m[2];
    for (const int i : {0, 1}) m[i] = jets[i].normal - across * (jets[i].normal * across);
    const double a = m[0] * m[0] + kTouch * kTouch, b = m[0] * m[1], c = m[1] * m[1] + kTouch * kTouch;
    const double x = (c * onFirst - b * onSecond) / (a * c - b * b), y = (a * onSecond - b * onFirst) / (a * c - b * b);
    return m[0] * x + m[1] * y;
  };
  const auto isFixed = [&](int i) { return on_[i].isBound || on_[i].HasLaw(); };
  const bool isFree = !isFixed(0) && !isFixed(1);
  node.param = param;
  constexpr int kMostRounds = 8;
  for (int round = 0;; ++round) {
    double step[4] = {};
    for (const int i : {0, 1}) {
      if (on_[i].HasLaw()) FollowLaw(i, node);
      jets[i] = Eval(i, node.x);
    }
    // Without a fixed side, both surfaces come to a place near the guide. Otherwise a fixed side
    // sets the goal for the free one; the first surface comes last, so its goal stays if both are
    // fixed.
    VekMathPoint goal = guide.at;
    if (isFree) goal += lead((jets[0].at - guide.at) * jets[0].normal, (jets[1].at - guide.at) * jets[1].normal);
    for (const int i : {1, 0}) {
      if (on_[i].HasLaw()) goal = jets[i].at;
      if (!on_[i].isBound) continue;
      const VekMathVector& along = jets[i].d[on_[i].moving];
      // Slides along the moving parameter to the plane: 0.6 short of it, at 2 per unit of the
      // parameter, gives 0.3.
      const double way = ((guide.at - jets[i].at) * across) / (along * across);
      step[2 * i + on_[i].moving] = way, goal = jets[i].at + along * way;
    }
    for (const int i : {0, 1})
      if (!isFixed(i))
        VekSurfaceTangentFrame(jets[i].d[0], jets[i].d[1]).GetParamDirection(goal - jets[i].at, step + 2 * i);
    const double length = pair_.ComputeLength(step);
    // At a slight kink, an offset is torn by as little: there the place goes to and fro.
    constexpr double kTorn = 2;  // times as far as rounding has moved the surfaces
    const bool isStill = length <= pair_.exact || (round == kMostRounds && length <= kTorn * rounding_);
    if (!std::isfinite(length) || (round == kMostRounds && !isStill)) return false;
    // The last small step is still taken, while the derivatives below use the jets from before it.
    for (int k = 0; k < 4; ++k) node.x[k] += step[k];
    if (isStill) break;
  }
  Motion motion = guide;
  // Differentiating the condition that the node stays in the plane across the guide gives this
  // speed along the guide. Differentiating twice gives getHaste(), without the term that holds the
  // guide's third derivative.
  const auto getPace = [&](const VekMathPoint& at) { return (speed * speed - (at - guide.at) * guide.bend) / speed; };
  const auto getHaste = [&](const VekMathVector& way) {
    return (3 * (guide.way * guide.bend) - 2 * (way * guide.bend)) / speed;
  };
  if (isFree) {
    const double pace = getPace(jets[0].at);
    // Where the surfaces cross, this brings the way into both tangent planes. The bend below is
    // corrected likewise, by what the curvature of both surfaces asks for along their normals.
    motion.way = across * pace + lead(-pace * (jets[0].normal * across), -pace * (jets[1].normal * across));
    const double haste = getHaste(motion.way);
    motion.bend = guide.bend + across * (haste - guide.bend * across);
    double bends[2];
    for (const int i : {0, 1}) {
      double way[2];
      VekSurfaceTangentFrame(jets[i].d[0], jets[i].d[1]).GetParamDirection(motion.way, way);
      bends[i] = (jets[i].GetBend(way) - motion.bend) * jets[i].normal;
    }
    motion.bend += lead(bends[0], bends[1]);
  }
  // Fixed sides have to come before free ones, which take their derivatives from `motion`. The
  // first surface is last again, so its motion stays.
  for (const int i : {1, 0}) {
    if (!isFixed(i)) continue;
    double *const first = node.first + 2 * i, *const second = node.second + 2 * i;
    if (on_[i].isBound) {
      const int d = on_[i].moving;
      const VekMathVector& along = jets[i].d[d];
      first[1 - d] = second[1 - d] = 0, first[d] = getPace(jets[i].at) / (along * across);
      second[d] = (getHaste(along * first[d]) - jets[i].GetBend(first) * across) / (along * across);
    }
    motion.way = jets[i].d[0] * first[0] + jets[i].d[1] * first[1];
    motion.bend = jets[i].GetBend(first) + jets[i].d[0] * second[0] + jets[i].d[1] * second[1];
  }
  for (const int i : {0, 1}) {
    if (isFixed(i)) continue;
    const VekSurfaceTangentFrame frame(jets[i].d[0], jets[i].d[1]);
    frame.GetParamDirection(motion.way, node.first + 2 * i);
    frame.GetParamDirection(motion.bend - jets[i].GetBend(node.first + 2 * i), node.second + 2 * i);
  }
  return std::isfinite(pair_.ComputeLength(node.first) + pair_.ComputeLength(node.second));
}

// Rounding parts seams and borders that were meant to be one: the curve keeps inside all of them.
bool VekLaidCurve::SolveEnd(double param, bool isStart, VekCurveNode& node) const {
  constexpr int kRounds = 3;
  constexpr double kNear = 4;  // in resolutions
  Guess(param, node.x);
  int last = -1;
  double border = 0;
  for (int round = 0;; ++round) {
    if (!Solve(param, node)) return false;
    // An end at a pole is not shifted. After three shifts, the last solution stands.
    if (round == kRounds || on_[0].meetsPole[!isStart] || on_[1].meetsPole[!isStart]) break;
    double most = -HUGE_VAL;
    for (int k = 0; k < 4; ++k) {
      if (on_[k / 2].isBound && k % 2 != on_[k / 2].moving) continue;
      for (const double end : {part_.GetMin(k), part_.GetMax(k)}) {
        // The change of param that takes x[k] to the border; a positive `inward` shortens the
        // curve. A start at -0.002 with a rate of 2 and a border at 0 gives 0.001. The greatest
        // wins, and a rate of zero fails the tests below.
        const double turn = (end - node.x[k]) / node.first[k], inward = isStart ? turn : -turn;
        if (std::abs(end - node.x[k]) * pair_.speed[k] <= kNear * pair_.resolution &&
            std::abs(turn) * pair_.ComputeLength(node.first) <= 2 * kNear * pair_.resolution && inward > most)
          most = inward, last = k, border = end;
      }
    }
    if (last < 0) break;
    param += isStart ? most : -most;
  }
  // The shifts merely come close to the border; this puts the end exactly on it. The clamp then
  // removes what still lies past the part.
  if (last >= 0) node.x[last] = border;
  for (int k = 0; k < 4; ++k) node.x[k] = std::clamp(node.x[k], part_.GetMin(k), part_.GetMax(k));
  return true;
}

bool VekLaidCurve::KeepsToBoth(const Nodes& nodes, double most) const {
  // Tests the nodes and three places between neighbours, with derivatives scaled to a span of 1: h
  // = 0.5 halves the first and quarters the second. The negated comparisons reject NaN, too.
  for (size_t i = 0; i < nodes.size(); ++i) {
    const VekCurveNode& b = nodes[i];
    if (!(pair_.ComputeGap(b.x) <= most)) return false;
    if (i == 0) continue;
    const VekCurveNode& a = nodes[i - 1];
    const double h = b.param - a.param;
    for (const double share : {0.25, 0.5, 0.75}) {
      double x[4];
      for (int k = 0; k < 4; ++k)
        x[k] = VekMathEvalHermiteQuintic(a.x[k], h * a.first[k], h * h * a.second[k], b.x[k], h * b.first[k],
                                         h * h * b.second[k], share);
      if (!(pair_.ComputeGap(x) <= most)) return false;
    }
  }
  return true;
}

bool VekLaidCurve::Crosses(bool isInner) const {
  constexpr double kClear = 0.1;  // a sine
  constexpr int kSteps = 16;
  // Tests 17 places, or 15 if isInner leaves out both ends, on the exact surfaces. A place without
  // a normal counts as no clear crossing.
  for (int i = isInner; i <= kSteps - isInner; ++i) {
    double x[4];
    EvalExact(std::lerp(start_, end_, static_cast<double>(i) / kSteps), x);
    VekMathVector normals[2];
    for (const int s : {0, 1}) {
      const VekSurface& exact = *sides_[s]->GetSurface();
      if (!exact.EvalNormal(exact.CreateParam(x[2 * s], x[2 * s + 1]), normals[s])) return false;
    }
    if (!((normals[0] ^ normals[1]).Norm() > kClear)) return false;
  }
  return true;
}

bool VekLaidCurve::IsClear() const {
  return std::ranges::none_of(on_, [](const Side& on) { return on.isBound || on.HasLaw(); }) && Crosses(false);
}

// An empty result means failure: an end or the middle has no solution, the shifted ends have
// passed each other, or neither try keeps close enough.
Nodes VekLaidCurve::Lay() const {
  VekCurveNode start, end, middle;
  if (!SolveEnd(start_, true, start) || !SolveEnd(end_, false, end) || !(end.param > start.param)) return {};
  const double between = 0.5 * (start.param + end.param);
  Guess(between, middle.x);
  if (!Solve(between, middle)) return {};
  // Arcs follow the surfaces a few times closer than rounding has left them: else each wave of that would get its own.
  // Where patches meet at a slight kink, short ones would bend sharply.
  constexpr double kOfRounding = 0.2, kClosest = 1e-3, kLeast = 10;  // the latter in resolutions
  constexpr double kShortest = 0.05;                                 // of the curve
  const double rounding = std::min(1., rounding_ / pair_.resolution),
               length = (end.param - start.param) * EvalGuide(between).way.Norm();
  // Long arcs are tried first, then ones down to ten resolutions. If rounding is 0.3 resolutions,
  // arcs are refined to 0.06; the gap may reach 0.601 in a try with long arcs and 1 in the second.
  for (const double shortest : {kShortest * length, kLeast * pair_.resolution}) {
    Nodes nodes = {start, middle, end};
    bool isFound = true;
    const auto find = [&](const VekCurveNode& guess, VekCurveNode& node) {
      Guess(guess.param, node.x);
      // A failure sticks: later calls no longer solve, and the nodes of this try are dropped.
      return isFound = isFound && Solve(guess.param, node);
    };
    VekRefine(pair_, shortest, nodes, find, std::max(kClosest, kOfRounding * rounding));
    const double most = shortest > kLeast * pair_.resolution ? std::min(1., 2 * rounding + kClosest) : 1;
    if (isFound && KeepsToBoth(nodes, most * pair_.resolution)) return nodes;
  }
  return {};
}
