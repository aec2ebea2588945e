// Whether a step keeps to the curve: not too long, not on another branch, and not over a bend or a jump.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>
#include <vector>

#include "VekMathIntervalND.h"
#include "VekMathMarcher.h"
#include "VekMathSystem.h"

namespace {

constexpr double kMaxTurn = 0.2618;   // 15 degrees
constexpr double kCalmTurn = 0.0524;  // 3 degrees: two such steps in a row need no look at the middle
constexpr double kSlowGroup = 0.05;   // groups that move less than this part of the fastest may turn as they like
constexpr double kTarget = 0.9;       // the next step aims at this part of the longest that the chord error allows
constexpr double kMaxGrowth = 2;      // from one step to the next
constexpr double kSameWay = 1.03;     // squared inverse cosine of 10 degrees

}  // namespace

// Chord error and turn of each group, as parts of what is allowed. `factor` leads to the next step, or to a new
// attempt.
VekMathMarcher::Verdict VekMathMarcher::Judge(const Node& next, double& factor) {
  const double length = ArcLength(now_.x, now_.t, next.x, next.t);
  double ahead = 0;
  for (int k = 0; k < n_; ++k) ahead += (next.x[k] - now_.x[k]) * now_.t[k];
  const double cosine = VekMathDot(n_, now_.t, next.t);
  if (next.border < 0 && (ahead <= 0 || cosine <= 0)) return kFailed;
  if (length <= 10 * epsg_ && next.border >= 0) {
    factor = 1;
    return kAccepted;
  }
  double worst = 0, turn = 0, speeds[2][kVekRoom] = {}, fastest = 0;
  for (int g = 0, first = 0; g < settings_.nbGroups; first = settings_.groupEnd[g++]) {
    const int end = settings_.groupEnd[g];
    double chord[kVekRoom], a[kVekRoom], b[kVekRoom], cc = 0, ac = 0, bc = 0, aa = 0, bb = 0, ab = 0;
    for (int k = first; k < end; ++k) {
      const double d = settings_.distortion[k];
      chord[k] = (next.x[k] - now_.x[k]) * d;
      a[k] = now_.t[k] * d;
      b[k] = next.t[k] * d;
      cc += chord[k] * chord[k];
      ac += a[k] * chord[k];
      bc += b[k] * chord[k];
      aa += a[k] * a[k];
      bb += b[k] * b[k];
      ab += a[k] * b[k];
    }
    // Parts of the two tangents across the chord: the cubic leaves it by a mixture of them. The outer places catch a
    // double bend.
    const double inverse = cc > 0 ? 1 / cc : 0;
    const double ap = aa - ac * ac * inverse, bp = bb - bc * bc * inverse, mixed = ab - ac * bc * inverse;
    for (const double s : {0.2113, 0.35, 0.5, 0.65, 0.7887}) {
      const double p = s * (1 - s) * (1 - s), q = -s * s * (1 - s);
      worst = std::max(worst, p * p * ap + 2 * p * q * mixed + q * q * bp);
    }
    speeds[0][g] = std::sqrt(std::max(aa, bb));
    fastest = std::max(fastest, speeds[0][g]);
    const double cosine = aa > 0 && bb > 0 ? ab / std::sqrt(aa * bb) : 1, apart = std::max(0.0, 2 - 2 * cosine);
    speeds[1][g] = std::sqrt(apart) * (1 + apart / 24);  // the angle, for all that matter
  }
  for (int g = 0; g < settings_.nbGroups; ++g)
    if (speeds[0][g] > kSlowGroup * fastest) turn = std::max(turn, speeds[1][g] / kMaxTurn);
  const double error = length * std::sqrt(worst) / settings_.sag;
  calmSteps_ = turn * kMaxTurn < kCalmTurn ? calmSteps_ + 1 : 0;
  chordError_ = error;
  const double fits = error > 0 ? kTarget / std::sqrt(error) : DBL_MAX;
  const double turns = turn > 0 ? kTarget / turn : DBL_MAX;
  if (error > 1 || turn > 1) {
    calmSteps_ = 0;
    factor = std::clamp(std::min(fits, turns), 0.1, 0.9);
    return turn < 4 ? kTooLong : kFailed;
  }
  // A bend that grows makes the next step shorter before it fails.
  const double bend = error / (length * length);
  const double trend = bendBefore_ > 0 && bend > 0 ? std::clamp(std::sqrt(bend / bendBefore_), 0.9, 1.4) : 1;
  factor = std::clamp(std::min(fits, turns) / trend, 0.3, kMaxGrowth);
  bendBefore_ = bend;
  return kAccepted;
}

// Jumps to a branch close by are the worst failure of a march, because the result looks valid. Branches that are
// neighbours have opposite orientations; for the others the curve must be where the step's middle is expected. That is
// not looked at where the past foretold the point, or the steps hardly turn.
VekMathMarcher::Verdict VekMathMarcher::CheckMiddle(const Node& next, double& factor) {
  // A deviation from the prediction may be chord error that the cubic does not show.
  const bool nearLimit = chordError_ + surprise_ / settings_.sag > 0.93;
  if ((calmSteps_ >= 2 && !nearLimit) || singularStart_) return kAccepted;
  VekMathArc arc;
  arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
  if (!(arc.length > 10 * epsg_)) return kAccepted;
  if (!nearLimit && nbBefore_ > 0 && arc.length < 1.5 * before_[0].way && corrector_.total < kForetold * arc.length)
    return kAccepted;
  double middle[kVekRoom], along[kVekRoom], step[kVekRoom], t[kVekRoom] = {};
  arc.Point(0.5 * arc.length, middle);
  arc.Tangent(0.5 * arc.length, along);
  s_.Eval(middle, step, &corrector_.J);
  for (int i = 0; i + 1 < n_; ++i) step[i] = -step[i];
  step[n_ - 1] = 0;
  std::copy_n(along, n_, corrector_.J.GetData() + (n_ - 1) * n_);
  VekMathSmallLu lu;
  if (!lu.Factor(n_, corrector_.J.GetData())) return kFailed;
  lu.Solve(step, step);
  t[n_ - 1] = 1;
  lu.Solve(t, t);  // the curve's direction there: as long as the angle with the step's is small
  const double off = VekMathNorm(n_, step);
  if (!(off <= 0.05 * arc.length) || !(VekMathDot(n_, t, t) < kSameWay)) return kFailed;
  // Now there is a better estimate of the cubic's chord error.
  double turned[kVekRoom];  // by which the direction there misses the cubic's
  const double size = VekMathNorm(n_, t);
  for (int k = 0; k < n_; ++k) turned[k] = 0.0625 * arc.length * (t[k] / size - along[k]);
  const double error = chordError_ + (settings_.Length(step) + settings_.Length(turned)) / settings_.sag;
  if (error <= 1) return kAccepted;
  factor = std::clamp(kTarget / std::sqrt(error), 0.3, 0.9);
  return kTooLong;
}

// The orientation of the equations changed: either the step crossed another branch at a singular point, or it jumped to
// a neighbour.
bool VekMathMarcher::MeetsOtherBranch(const Node& next) {
  VekMathArc arc;
  arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
  if (hasMissed_) {
    double way = 0;
    for (int k = 0; k < n_; ++k) way += (missed_[k] - now_.x[k]) * (missed_[k] - now_.x[k]);
    if (std::sqrt(way) < 2 * arc.length) return false;
  }
  double place[kVekRoom];
  const auto isOnArc = [&](double tolerance) {
    double nearest[kVekRoom], off = 0;
    arc.Point(arc.Nearest(place), nearest);
    for (int k = 0; k < n_; ++k) off += (place[k] - nearest[k]) * (place[k] - nearest[k]);
    return std::sqrt(off) <= tolerance;
  };
  bool found = false;
  if (s_.singularSystem_ && s_.singularSystem_->GetDimension() <= n_) {
    arc.Point(0.5 * arc.length, place);
    const int m = s_.singularSystem_->GetDimension();
    VekMathIntervalND box(m);
    for (int k = 0; k < m; ++k) {
      const double unit = settings_.unit[k];
      box.SetMin(k, (place[k] - 2 * arc.length) / unit);
      box.SetMax(k, (place[k] + 2 * arc.length) / unit);
      place[k] /= unit;
    }
    found = s_.singularSystem_->SolveSafeNewton(box, place);
    for (int k = 0; k < m; ++k) place[k] *= settings_.unit[k];
    if (found && m < n_) found = corrector_.RunLeastNorm(place);
    found = found && isOnArc(0.1 * arc.length);
  }
  for (const double part : {0.5, 0.15, 0.85}) {
    if (found) break;
    arc.Point(part * arc.length, place);
    found = VekMathFindSingularPlace(s_, arc.length, place) && isOnArc(0.3 * arc.length);
  }
  if (!found) return false;
  double f[kVekRoom], norm;
  s_.Eval(place, f, &corrector_.J);
  const double allowed = s_.GetCrossingResidual();
  if (s_.IsNull(place, f, norm, &corrector_.J) && norm <= allowed * allowed && s_.IsSingularPoint(place)) {
    if (!KeepsItsBranch(place, next)) return false;
    std::copy_n(place, n_, meeting_);
    hasMeeting_ = true;
    return true;
  }
  std::copy_n(place, n_, missed_);
  hasMissed_ = true;
  return false;
}

// Whether the shortest step turns because branches cross there: rounding may part them by less than that, so that each
// seems to go on in the other one. No group need turn for that, when one of them begins to move.
bool VekMathMarcher::TurnsAtCrossing(const Node& next) {
  if (singularStart_ || VekMathDot(n_, now_.t, next.t) > std::cos(kCalmTurn)) return false;
  double place[kVekRoom], f[kVekRoom], norm;
  std::copy_n(now_.x, n_, place);
  if (!VekMathFindSingularPlace(s_, ArcLength(now_.x, now_.t, next.x, next.t), place)) return false;
  s_.Eval(place, f, &corrector_.J);
  const double allowed = s_.GetCrossingResidual();
  return s_.IsNull(place, f, norm, &corrector_.J) && norm <= allowed * allowed;
}

// Whether the march leaves a crossing on the branch on which it came. Branches at a small angle are easily exchanged.
bool VekMathMarcher::KeepsItsBranch(const double* place, const Node& next) {
  std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
  int count = 0;
  s_.EvalSingularTangents(place, tangents.data(), count);
  if (count < 2) return true;
  int branch[2] = {0, 0};
  for (int side = 0; side < 2; ++side) {
    // The direction at the crossing, were the way to it an arc of a circle.
    const Node& node = side == 0 ? now_ : next;
    double way[kVekRoom], length = 0, best = -1;
    for (int k = 0; k < n_; ++k) {
      way[k] = side == 0 ? place[k] - node.x[k] : node.x[k] - place[k];
      length += way[k] * way[k];
    }
    length = std::sqrt(length);
    if (!(length > 10 * epsg_)) return true;
    for (int k = 0; k < n_; ++k) way[k] = 2 * way[k] / length - node.t[k];
    for (int i = 0; i < count; ++i) {
      const double cosine = std::fabs(VekMathDot(n_, way, &tangents[static_cast<size_t>(i * n_)]));
      if (cosine > best) best = cosine, branch[side] = i;
    }
  }
  return branch[0] == branch[1];
}

// Keeps the tangents that the equations give along the march, where their own orientation changes.
void VekMathMarcher::FollowOrientation(const Node& next) {
  double t[kVekRoom];
  if (s_.EvalTangent(next.x, t) == VekMathOK && VekMathDot(n_, t, next.t) < 0) s_.orientation_ = -s_.orientation_;
}

// Where no step succeeds: a singular point of the curve lies ahead, and the curve goes on behind it.
bool VekMathMarcher::StepAcross(Node& next) {
  const double reach = std::max(h_, 100 * settings_.minStep);
  double place[kVekRoom], way[kVekRoom], f[kVekRoom], norm;
  for (int k = 0; k < n_; ++k) place[k] = now_.x[k];
  if (!VekMathFindSingularPlace(s_, reach, place)) return false;
  for (int k = 0; k < n_; ++k) way[k] = place[k] - now_.x[k];
  const double distance = VekMathNorm(n_, way);
  s_.Eval(place, f, &corrector_.J);
  if (!s_.IsNull(place, f, norm, &corrector_.J)) return false;
  // A march that stands on it, but for rounding, may have it on any side.
  if (distance > epsg_ && VekMathDot(n_, way, now_.t) < 0.5 * distance) return false;
  const double shortest = std::max({distance, 10 * settings_.minStep, 1e-3 * h_});
  for (const double beyond : {1.0, 2.0, 4.0, 8.0, 16.0}) {
    next = Node();
    for (int k = 0; k < n_; ++k) next.x[k] = place[k] + beyond * shortest * now_.t[k];
    if (!corrector_.Run(next.x, now_.t)) continue;
    corrector_.Tangent(next.t);
    if (VekMathDot(n_, next.t, now_.t) < std::cos(kMaxTurn)) continue;
    next.sign = corrector_.sign;
    std::copy_n(place, n_, meeting_);
    hasMeeting_ = true;
    h_ = shortest;
    return true;
  }
  // A cusp: the curve turns back. With the attribute the point itself is the end.
  if (!settings_.singularity) return false;
  next = Node();
  std::copy_n(place, n_, next.x);
  for (int k = 0; k < n_; ++k) next.t[k] = distance > 0 ? way[k] / distance : now_.t[k];
  std::copy_n(place, n_, meeting_);
  hasMeeting_ = true;
  return true;
}

// Whether the derivatives of the equations jump between two places close together. At a singular point the direction of
// the curve changes at once, too, but the derivatives change evenly: beside both places as much.
bool VekMathMarcher::HaveJump(const double* from, const double* to) {
  constexpr double kBeside = 5, kMost = 2;  // ways between the places; times as much on the same way
  std::vector<VekMathNxNFullMatrix> J;
  for (const double at : {-kBeside, 0., 1., 1 + kBeside}) {
    double x[kVekRoom];
    for (int k = 0; k < n_; ++k) x[k] = std::lerp(from[k], to[k], at);
    J.emplace_back(n_);
    s_.Eval(x, corrector_.f, &J.back());
  }
  const auto measure = [&](size_t place) {
    double most = 0;
    for (int i = 0; i + 1 < n_; ++i) {
      double square = 0;
      for (int k = 0; k < n_; ++k) square += std::pow(J[place + 1].GetCoef(i, k) - J[place].GetCoef(i, k), 2);
      most = std::max(most, square);
    }
    return std::sqrt(most);
  };
  return measure(1) > kMost / kBeside * std::max(measure(0), measure(2));
}

// Derivatives of the equations may jump across a surface in the space of the unknowns, as normals do at the creases of
// a support. The curve bends there by any angle. The first such place within reach becomes the next point, just before
// the bend: all rows of the Jacobian jump along the surface's normal, so that the curve can be solved for beside it.
bool VekMathMarcher::FindBend(double reach, Node& next) {
  constexpr double kLeastTurn = 0.05;  // radians
  VekMathArc arc;
  Predict(reach, arc);
  VekMathNxNFullMatrix J[2] = {VekMathNxNFullMatrix(n_), VekMathNxNFullMatrix(n_)};
  const auto turn = [&](double s, VekMathNxNFullMatrix& jacobian) {
    double x[kVekRoom], foretold[kVekRoom], t[kVekRoom];
    arc.Point(s, x);
    arc.Tangent(s, foretold);
    s_.Eval(x, corrector_.f, &jacobian);
    VekMathImplicitSystem::VectorialProduct(jacobian, n_, t);
    const double size = VekMathNorm(n_, t);
    return size > 0 ? std::acos(std::min(1.0, std::fabs(VekMathDot(n_, t, foretold)) / size)) : 0;
  };
  const double jump = turn(reach, J[1]);
  if (!(jump > kLeastTurn)) return false;
  double low = 0, high = reach, turns[2] = {turn(0, J[0]), jump};
  while (high - low > 1e-3 * settings_.minStep) {
    // A smooth curve turns less and less between places that come together.
    if (turns[1] - turns[0] < 0.5 * jump) return false;
    const double middle = 0.5 * (low + high);
    if (middle == low || middle == high) break;
    VekMathNxNFullMatrix there(n_);
    const double own = turn(middle, there);
    const int side = own > 0.5 * jump;
    (side ? high : low) = middle;
    turns[side] = own;
    J[side] = there;
  }
  double ends[2][kVekRoom];
  arc.Point(low, ends[0]), arc.Point(high, ends[1]);
  if (!HaveJump(ends[0], ends[1])) return false;
  if (low <= settings_.minStep) {  // the march stands on it
    // Where solutions fill a region there is a bend behind each bend.
    if (std::exchange(hasTurned_, true)) return false;
    return TurnAtBend() && TryStep(next);
  }
  double normal[kVekRoom], most = 0;
  for (int i = 0; i + 1 < n_; ++i) {
    double row[kVekRoom];
    for (int k = 0; k < n_; ++k) row[k] = J[1].GetCoef(i, k) - J[0].GetCoef(i, k);
    const double square = VekMathDot(n_, row, row);
    if (square > most) most = square, std::copy_n(row, n_, normal);
  }
  if (!(most > 0)) return false;
  for (int k = 0; k < n_; ++k) normal[k] /= std::sqrt(most);
  next = Node();
  double along[kVekRoom], factor = 1;
  arc.Point(low, next.x);
  arc.Tangent(low, along);
  if (!corrector_.Run(next.x, normal) || corrector_.total > kMaxCorrection * low) return false;
  corrector_.Tangent(next.t);
  const int sense = VekMathDot(n_, next.t, along) < 0 ? -1 : 1;
  for (int k = 0; k < n_; ++k) {
    next.t[k] *= sense;
    if (next.x[k] < settings_.wide[0][k] || next.x[k] > settings_.wide[1][k]) return false;
  }
  next.sign = sense * corrector_.sign;
  next.atBend = true;
  surprise_ = Surprise(along, next.t, low);
  return Judge(next, factor) == kAccepted && now_.sign * next.sign >= 0;
}

// Continues beyond a bend that the march has reached. The direction there follows from the equations just beyond it;
// its sense follows from the orientation, which a curve keeps when it bends.
bool VekMathMarcher::TurnAtBend() {
  constexpr double kStraight = 0.9998;  // 1 degree
  const auto orientation = [this](const double* x, const double* t) {
    s_.Eval(x, corrector_.f, &corrector_.J);
    std::copy_n(t, n_, corrector_.J.GetData() + (n_ - 1) * n_);
    VekMathSmallLu lu;
    return lu.Factor(n_, corrector_.J.GetData()) ? lu.DeterminantSign() : 0;
  };
  const int sign = now_.sign != 0 ? now_.sign : orientation(now_.x, now_.t);
  for (const double reach : {settings_.minStep, 10 * settings_.minStep, 100 * settings_.minStep}) {
    double beyond[kVekRoom], way[kVekRoom];
    for (int k = 0; k < n_; ++k) beyond[k] = now_.x[k] + reach * now_.t[k];
    if (!s_.HasTangent(beyond, way)) continue;
    const int sense = sign * orientation(beyond, way);
    for (int k = 0; k < n_; ++k) way[k] *= sense;
    if (sense == 0 || VekMathDot(n_, way, now_.t) > kStraight || !HaveJump(now_.x, beyond)) continue;
    std::copy_n(way, n_, now_.t);
    nbBefore_ = calmSteps_ = 0;
    bendBefore_ = 0;
    return true;
  }
  return false;
}
