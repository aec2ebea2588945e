// Circles of a known radius whose centres' paths touch without crossing, run together, or stand still.

#include <algorithm>
#include <cmath>

#include "VekContactSearch.h"
#include "VekHoldsBetween.h"
#include "VekMathSmallLinear.h"
#include "VekPCurve.h"
#include "VekSurParam.h"
#include "VekTolerance.h"

namespace {

constexpr double kArrived = 1e-9;     // half cells: Newton's method moves by less
constexpr double kNearEnough = 1e-2;  // ... or at last by as little as this
constexpr int kMostSteps = 60;        // a place where curves touch flatly is reached slowly
constexpr double kShortFamily = 10;   // resolutions: centres along no more than that are one
constexpr double kOneContact = 0.25;  // radii: contacts farther apart than that are two
constexpr double kNoTurn = 1e-12;     // radians

}  // namespace

// Two contacts, or one and the point, and the way to the first centre from the second one: along the tangent at the
// first contact, and across it.
struct VekContactSearch::Approach {
  State at[2];
  Centre centres[2];
  double along, across;
  double between;  // the tangents: an angle
};

VekContactSearch::Approach VekContactSearch::EvalApproach(const Cell& cell, const double* x) const {
  Approach here;
  for (int k = 0; k < 2; ++k) {
    here.at[k] = k < static_cast<int>(curves_.size()) ? EvalAt(k, Get(cell, k).arc, x[k]) : points_[0];
    here.centres[k] =
        k < static_cast<int>(curves_.size()) ? GetCentre(k, here.at[k]) : Centre{here.at[k].x, here.at[k].y, 0};
  }
  const double dx = here.centres[0].x - here.centres[1].x, dy = here.centres[0].y - here.centres[1].y;
  const double cosine = std::cos(here.at[0].angle), sine = std::sin(here.at[0].angle);
  here.along = dx * cosine + dy * sine, here.across = dy * cosine - dx * sine;
  here.between = curves_.size() == 1 ? 0 : here.at[1].angle - here.at[0].angle;
  return here;
}

// Where centres beside the curves come nearest to each other, or the centre nearest to the distance from the point, for
// places where they touch without crossing. False when they stay apart.
bool VekContactSearch::SolveApproach(const Cell& cell, double* x) const {
  const int n = static_cast<int>(curves_.size());
  for (int step = 0; step < kMostSteps; ++step) {
    const Approach here = EvalApproach(cell, x);
    double move[2], largest = 0;
    if (!FindApproachStep(cell, here, move)) return false;
    for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(move[k]) / Get(cell, k).half);
    const double part = largest > kNear ? kNear / largest : 1;
    for (int k = 0; k < n; ++k) x[k] -= part * move[k];
    // At a very flat contact rounding keeps it from coming nearer.
    if (largest <= (step + 1 < kMostSteps ? kArrived : kNearEnough)) return DoCentresTouch(here);
  }
  return false;
}

// A step towards parallel tangents between whose centres there is no distance along them. Returns false when nothing
// changes.
bool VekContactSearch::FindApproachStep(const Cell& cell, const Approach& here, double* move) const {
  const double slope = here.centres[0].speed + here.across * here.at[0].turn;
  if (curves_.size() == 1) {
    move[0] = here.along / slope;
    return slope != 0;
  }
  const double f[2] = {here.along, std::sin(here.between)}, cosine = std::cos(here.between);
  const double J[4] = {slope, -here.centres[1].speed * cosine, -here.at[0].turn * cosine, here.at[1].turn * cosine};
  // Between straight curves the angle depends on rounding only.
  const bool areStraight = std::max(std::fabs(J[2]) * Get(cell, 0).half, std::fabs(J[3]) * Get(cell, 1).half) < kNoTurn;
  VekMathLeastNorm(areStraight ? 1 : 2, 2, J, f, move, kNoInfluence);
  return true;
}

// How far the paths of the centres are from each other, and how fast they part. When they bend against each other, they
// cross twice nearby.
bool VekContactSearch::DoCentresTouch(const Approach& here) const {
  const double own = here.at[0].turn / here.centres[0].speed;
  double gap, bend;
  if (curves_.size() == 1) {
    const double length = std::hypot(here.along, here.across);
    gap = length - radius_->radius;
    bend = 1 / length + own * here.across / length;
  } else {
    gap = -here.across;
    bend = std::copysign(1, std::cos(here.between)) * here.at[1].turn / here.centres[1].speed - own;
  }
  return std::fabs(gap) < noise_ * radius_->radius && (!(gap * bend < 0) || std::fabs(gap) < tolerance_.MinLength());
}

// Moves the contact on the other curve so that its centre is the nearest to that of the given one.
void VekContactSearch::Follow(const Cell& cell, int given, double* x) const {
  if (curves_.size() == 1) return;
  const int other = 1 - given, arc = Get(cell, other).arc;
  const double start = x[other], reach = kNear * Get(cell, other).half;
  const Centre to = GetCentre(given, EvalAt(given, Get(cell, given).arc, x[given]));
  for (int step = 0; step < 20; ++step) {
    const State at = EvalAt(other, arc, x[other]);
    const Centre from = GetCentre(other, at);
    const double along = (to.x - from.x) * std::cos(at.angle) + (to.y - from.y) * std::sin(at.angle);
    const double across = (to.y - from.y) * std::cos(at.angle) - (to.x - from.x) * std::sin(at.angle);
    const double slope = from.speed - across * at.turn;
    if (slope == 0) return;
    const double next = std::clamp(x[other] + along / slope, start - reach, start + reach);
    const bool hasArrived = std::fabs(next - x[other]) < kArrived * reach;
    x[other] = next;
    if (hasArrived) return;
  }
}

// Whether the contact was beyond the limits of its curve.
bool VekContactSearch::MoveInside(const Cell& cell, int k, double* x) const {
  const Curve& curve = curves_[k];
  const double t = curve.curve->CreateParam(x[k], Get(cell, k).arc).GetParam();
  x[k] += std::clamp(t, curve.low, curve.high) - t;
  return t < curve.low || t > curve.high;
}

// By how much the centres of two contacts differ, or the one from its distance to the point.
double VekContactSearch::GetGap(const Cell& cell, const double* x) const {
  const Centre a = GetCentre(0, EvalAt(0, Get(cell, 0).arc, x[0]));
  if (curves_.size() == 1) return std::fabs(std::hypot(a.x - points_[0].x, a.y - points_[0].y) - radius_->radius);
  const Centre b = GetCentre(1, EvalAt(1, Get(cell, 1).arc, x[1]));
  return std::hypot(a.x - b.x, a.y - b.y);
}

VekMathPoint VekContactSearch::GetCentre(const Solution& solution) const {
  const double aside = radius_->radius * radius_->sides[0];
  const Contact& contact = solution[0];
  return {contact.point[0] - aside * contact.tangent[1], contact.point[1] + aside * contact.tangent[0], 0};
}

// Whether a circle that touches the curves about the same places was found. Simple solutions are the same only where a
// curve closes: there one may count as its end.
bool VekContactSearch::IsCircleKnown(const Solution& solution, bool isSingular) const {
  const double same = tolerance_.Resolution(), near = kShortFamily * same;
  const VekMathPoint centre = GetCentre(solution);
  bool isKnown = false;
  centres_.VisitNear(centre, near, [&](size_t i) {
    const bool areSimple = !isSingular && !areSingular_[i];
    bool isSame = GetCentre(solutions_[i]).DistanceTo(centre) <= (areSimple ? same : near);
    for (size_t k = 0; k < curves_.size(); ++k)
      isSame = isSame && solutions_[i][k].point.DistanceTo(solution[k].point) <=
                             (areSimple ? same : kOneContact * radius_->radius);
    isKnown = isKnown || isSame;
  });
  return isKnown;
}

// Rounding can let paths of centres cross twice where they were meant to touch, for an arc that just fits. On the way
// from one crossing to the next they keep as near to each other as the resolution: then one circle stands for both.
void VekContactSearch::JoinWhereCentresTouch() {
  const size_t n = curves_.size();
  bool areClosed[kRoom] = {};
  for (size_t k = 0; k < n; ++k) {
    const VekPCurve* const curve = curves_[k].curve;
    const VekSurParam low = curve->GetSurParam(curve->CreateParam(curves_[k].low));
    areClosed[k] = low.DistanceTo(curve->GetSurParam(curve->CreateParam(curves_[k].high))) <= tolerance_.Resolution();
  }
  const auto locate = [&](const Solution& a, const Solution& b, size_t k, double share) {
    const Curve& curve = curves_[k];
    const double from = a[k].param.GetParam(), length = curve.high - curve.low;
    double way = b[k].param.GetParam() - from;
    if (areClosed[k] && std::fabs(way) > 0.5 * length) way -= std::copysign(length, way);
    double at = from + share * way;
    if (at < curve.low || at > curve.high) at += at < curve.low ? length : -length;
    return curve.curve->CreateParam(at);
  };
  const auto getCentre = [&](size_t k, const VekCrvParam& at) {
    const Centre centre = GetCentre(static_cast<int>(k), EvalAt(static_cast<int>(k), at.GetArc(), at.GetLocalParam()));
    return VekMathPoint2D(centre.x, centre.y);
  };
  const auto touch = [&](const Solution& a, const Solution& b) {
    const VekMathPoint from = GetCentre(a), to = GetCentre(b);
    VekMathVector2D along(to[0] - from[0], to[1] - from[1]);
    if (!(along.Norm() > tolerance_.Resolution())) return false;  // the curve is as round as the circle
    along.Normalize();
    return VekHoldsBetween([&](double share) {
      const VekMathPoint2D one = getCentre(0, locate(a, b, 0, share));
      if (n == 1) {
        const double distance = one.DistanceTo({points_[0].x, points_[0].y});
        return std::fabs(distance - radius_->radius) <= tolerance_.Resolution();
      }
      return std::fabs(along ^ (getCentre(1, locate(a, b, 1, share)) - one)) <= tolerance_.Resolution();
    });
  };
  std::ranges::sort(solutions_, {}, [](const Solution& solution) { return solution[0].param.GetParam(); });
  std::vector<Solution> joined;
  for (const Solution& solution : solutions_) {
    if (joined.empty() || !touch(joined.back(), solution)) {
      joined.push_back(solution);
      continue;
    }
    const Solution before = joined.back();
    for (size_t k = 0; k < n; ++k) {
      const VekCrvParam at = locate(before, solution, k, 0.5);
      const State state = EvalAt(static_cast<int>(k), at.GetArc(), at.GetLocalParam());
      joined.back()[k] = {at, {state.x, state.y}, {std::cos(state.angle), std::sin(state.angle)}};
    }
  }
  solutions_ = std::move(joined);
}

// A circle as round as its curve: the centre stands still while the contact moves on. Where it does so in the whole
// cell, within the resolution, one circle is taken for everything near the cell.
bool VekContactSearch::TakeStandstill(const Cell& cell) {
  const double resolution = tolerance_.Resolution();
  for (int k = 0; k < static_cast<int>(curves_.size()); ++k) {
    const Piece& piece = Get(cell, k);
    double still[kRoom];
    if (!(piece.half * GetLargestSpeedOfCentre(cell, k) < resolution) || !FindStandstill(cell, k, still[k]) ||
        !IsSameCentre(cell, k, still[k], piece.middle))
      continue;
    for (int i = 0; i < static_cast<int>(curves_.size()); ++i)
      if (i != k) still[i] = Get(cell, i).middle;
    Follow(cell, k, still);
    const double gap = GetGap(cell, still);
    if (gap > tolerance_.MinLength() && TakeBesideStandstill(cell, k, still)) return true;
    if (gap < resolution) Take(cell, still, true);
    return true;
  }
  return false;
}

// Where the centre that belongs to a contact is slowest, near the cell. False when it still moves there.
bool VekContactSearch::FindStandstill(const Cell& cell, int k, double& still) const {
  constexpr double kStandstill = 1e-3;  // of the contact's speed
  constexpr int kDoublings = 10, kCuts = 60;
  const Piece& piece = Get(cell, k);
  const auto getSpeed = [&](double at) {
    const State state = EvalAt(k, piece.arc, at);
    return std::fabs(GetCentre(k, state).speed) / state.speed;
  };
  double at = piece.middle, step = piece.half;
  if (getSpeed(at - step) < getSpeed(at + step)) step = -step;
  for (int i = 0; i < kDoublings && getSpeed(at + step) < getSpeed(at); ++i, step *= 2) at += step;
  double low = at - std::fabs(step), high = at + std::fabs(step);
  for (int i = 0; i < kCuts; ++i) {
    const double third = (high - low) / 3;
    if (getSpeed(low + third) < getSpeed(high - third))
      high -= third;
    else
      low += third;
  }
  still = 0.5 * (low + high);
  return getSpeed(still) < kStandstill;
}

// Whether the centre stands at one place for two contacts on a curve.
bool VekContactSearch::IsSameCentre(const Cell& cell, int k, double contact, double other) const {
  const int arc = Get(cell, k).arc;
  const Centre a = GetCentre(k, EvalAt(k, arc, contact)), b = GetCentre(k, EvalAt(k, arc, other));
  return std::hypot(a.x - b.x, a.y - b.y) < 2 * tolerance_.Resolution();
}

// The paths of the centres may cross on both sides of the place where one stands still.
bool VekContactSearch::TakeBesideStandstill(const Cell& cell, int k, const double* still) {
  const Piece& piece = Get(cell, k);
  bool isFound = false;
  for (const int side : {-1, 1}) {
    double x[kRoom], flatness;
    std::copy_n(still, curves_.size(), x);
    x[k] = piece.middle + side * piece.half;
    Follow(cell, k, x);
    if (!Solve(cell, x, flatness) || !IsSameCentre(cell, k, still[k], x[k])) continue;
    Take(cell, x, flatness < kSingular);
    isFound = true;
  }
  return isFound;
}

// Returns whether the place where the centres touch is the only one in the cell: from there they must part steadily.
// Around a flat contact the centres stay close for long, so beyond its neighbourhood gaps within the resolution count
// as none.
bool VekContactSearch::IsOnlyTouch(const Cell& cell, const double* touch) const {
  constexpr int kSamples = 16;
  const Piece& piece = Get(cell, 0);
  const double end = piece.middle + std::copysign(piece.half, piece.middle - touch[0]);
  const double most = IsNear(cell, touch) ? HUGE_VAL : tolerance_.Resolution();
  double x[kRoom] = {touch[0], touch[1]}, last = GetGap(cell, touch);
  for (int i = 1; i <= kSamples; ++i) {
    x[0] = touch[0] + (end - touch[0]) * i / kSamples;
    Follow(cell, 0, x);
    const double gap = GetGap(cell, x);
    if (gap > most || gap < last - tolerance_.MinLength()) return false;
    last = gap;
  }
  return true;
}

// Takes the contact near a small cell. Returns false when the cell must be cut.
bool VekContactSearch::TakeNearTouch(const Cell& cell) {
  if (TakeStandstill(cell)) return true;
  const int n = static_cast<int>(curves_.size());
  bool isFound = false;
  for (const int side : {-1, 1}) {  // of a family of circles, two
    double x[kRoom];
    for (int k = 0; k < n; ++k) x[k] = Get(cell, k).middle;
    x[0] += side * Get(cell, 0).half;
    Follow(cell, 0, x);
    for (int k = 0; k < n; ++k)
      if (MoveInside(cell, k, x)) Follow(cell, k, x);
    if (!SolveApproach(cell, x) || !IsOnlyTouch(cell, x)) continue;
    Take(cell, x, true);
    isFound = true;
  }
  return isFound;
}
