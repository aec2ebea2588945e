#include "VekCrvSurSpline.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekCurve.h"
#include "VekHoldsBetween.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekReachOverKink.h"
#include "VekSmoothEdge.h"
#include "VekSurface.h"

namespace {

using Knot = VekCrvSurSpline::Knot;

constexpr double kLeast = 1e-3;      // parts of the tolerance between two knots: rounding would bend a shorter arc
constexpr double kDeviation = 0.02;  // parts of the tolerance by which the spline may leave the foot of the curve

// The quintic between two knots at a share of the way.
void Interpolate(const Knot& a, const Knot& b, double t, double uv[2]) {
  const double h = b.node.w - a.node.w, t3 = t * t * t, s = 1 - t, s3 = s * s * s;
  const double value0 = s3 * (1 + 3 * t + 6 * t * t), value1 = t3 * (1 + 3 * s + 6 * s * s);
  const double slope0 = s3 * t * (1 + 3 * t), slope1 = -t3 * s * (1 + 3 * s);
  const double bend0 = 0.5 * s3 * t * t, bend1 = 0.5 * t3 * s * s;
  for (int k = 0; k < 2; ++k)
    uv[k] = value0 * a.node.uv[k] + value1 * b.node.uv[k] + h * (slope0 * a.node.slope[k] + slope1 * b.node.slope[k]) +
            h * h * (bend0 * a.bend[k] + bend1 * b.bend[k]);
}

}  // namespace

VekCrvSurSpline::VekCrvSurSpline(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                                 const VekSurLimits& area, double tolerance)
    : curve_(curve), surface_(surface), tolerance_(tolerance) {
  follower_.Set(curve, limits, surface, area, tolerance);
  std::copy_n(follower_.low, 2, low_), std::copy_n(follower_.high, 2, high_);
  PassBorders();
  for (const double corner : follower_.FindCorners()) corners_.push_back({corner, 0});
}

const std::vector<Knot>& VekCrvSurSpline::Follow(const VekMathSetOfPointsND& track) {
  TakeTrack(track);
  LeaveCorners();
  for (const bool isStart : {true, false}) LeavePole(isStart), ReachEnd(isStart);
  knots_.push_back(waiting_.back()), waiting_.pop_back();
  Refine();
  for (const bool isStart : {true, false}) DropSwings(isStart);
  return knots_;
}

// Rounding may lead the curve over a border of the surface, and back. Its foot would turn sharply if it kept to that.
void VekCrvSurSpline::PassBorders() {
  double most[2][2];
  surface_.GetMaxLimits().GetExtremities(most[0][0], most[1][0], most[0][1], most[1][1]);
  const VekSurParam middle = surface_.CreateParam(std::midpoint(low_[0], high_[0]), std::midpoint(low_[1], high_[1]));
  VekMathVector tangents[2];
  surface_.EvalFirstDeriv(middle, tangents[0], tangents[1]);
  for (int k = 0; k < 2; ++k) {
    const double size = tangents[k].Norm();
    if (!(size > 0)) continue;
    // Behind an inner border, another wall may begin.
    const double room = tolerance_ / size;
    if (low_[k] <= most[k][0]) follower_.low[k] -= room;
    if (high_[k] >= most[k][1]) follower_.high[k] += room;
  }
}

bool VekCrvSurSpline::Complete(Knot& knot) {
  const bool isFound = follower_.Evaluate(knot.node);
  follower_.GetBend(knot.node, knot.bend);
  return isFound;
}

double VekCrvSurSpline::GetLength(const Knot& a, const Knot& b) const {
  return (b.node.w - a.node.w) * std::max(a.node.speed, b.node.speed);
}

bool VekCrvSurSpline::IsPole(const Knot& knot, int k, double around) const {
  return knot.node.size[k] * (follower_.high[k] - follower_.low[k]) <= around * tolerance_;
}

bool VekCrvSurSpline::IsNear(const double uv[2], const VekCrvSurNode& node) const {
  return surface_.EvalPoint(surface_.CreateParam(uv[0], uv[1])).DistanceTo(node.place) <= tolerance_;
}

void VekCrvSurSpline::TakeTrack(const VekMathSetOfPointsND& track) {
  for (int i = track.GetNumberOfPoints() - 1; i >= 0; --i) {
    Knot knot;
    follower_.PlaceAt(knot.node, track[i][0]);
    knot.node.uv[0] = track[i][1], knot.node.uv[1] = track[i][2];
    VekMathVector su, sv;
    surface_.EvalFirstDeriv(surface_.CreateParam(track[i][1], track[i][2]), su, sv);
    Complete(knot);
    constexpr double kNone = 1e-6;  // of the other derivative
    knot.isTip = std::min(su.Norm(), sv.Norm()) <= kNone * std::max(su.Norm(), sv.Norm());
    if (knot.isTip) {  // the foot of a curve a hair beside a tip would go round it
      knot.node.uv[0] = track[i][1], knot.node.uv[1] = track[i][2];
      knot.node.size[0] = su.Norm(), knot.node.size[1] = sv.Norm();
    }
    constexpr double kClose = 1;  // in tolerances: as on both sides of a corner
    if (!waiting_.empty() && GetLength(knot, waiting_.back()) <= (knot.isTip ? kLeast : kClose) * tolerance_) {
      if (i > 0) continue;
      if (waiting_.size() > 1) waiting_.pop_back();  // both ends of the track stay
    }
    waiting_.push_back(knot);
  }
}

// At a pole the curve leaves along a meridian: there a longitude has no derivatives.
void VekCrvSurSpline::LeavePole(bool isStart) {
  for (int k = 0; k < 2; ++k) {
    const auto getPlace = [&](int i) { return isStart ? waiting_.end() - 1 - i : waiting_.begin() + i; };
    if (waiting_.size() < 2 || !IsPole(*getPlace(0), k)) continue;
    constexpr double kAround = 5;  // in tolerances
    const double around = getPlace(0)->isTip ? kAround : 1;
    while (waiting_.size() > 2 && IsPole(*getPlace(1), k, around)) waiting_.erase(getPlace(1));
    Knot &end = *getPlace(0), &next = *getPlace(1);
    end.node.slope[k] = (next.node.uv[k] - end.node.uv[k]) / (next.node.w - end.node.w);
    VekMathVector su, sv;
    surface_.EvalFirstDeriv(surface_.CreateParam(end.node.uv[0], end.node.uv[1]), su, sv);
    const VekMathVector &meridian = k ? su : sv,
                        along = curve_.EvalFirstDeriv(curve_.CreateParam(end.node.local, end.node.arc));
    if (meridian.SquareNorm() > 0) end.node.slope[1 - k] = along * meridian / meridian.SquareNorm();
    end.bend[0] = end.bend[1] = 0;
  }
}

// The curve may end past a border of the surface, by less than the tolerance. The spline ends on that. Where the foot
// would stand still, it goes on instead. It makes up for both on a way on which nobody sees it.
void VekCrvSurSpline::ReachEnd(bool isStart) {
  constexpr double kStill = 0.5, kWay = 1000, kMostOfAll = 0.1;  // of the speed; in tolerances; of the track
  const auto getPlace = [&](int i) { return isStart ? waiting_.end() - 1 - i : waiting_.begin() + i; };
  Knot end = *getPlace(0);
  const auto getSpeed = [&](const double* slope) {
    return std::hypot(slope[0] * end.node.size[0], slope[1] * end.node.size[1]);
  };
  bool isHeld = false;
  for (int k = 0; k < 2; ++k) {
    const double free = std::exchange(end.node.uv[k], std::clamp(end.node.uv[k], low_[k], high_[k]));
    isHeld |= end.node.uv[k] != free;
  }
  if (waiting_.size() < 2 || end.isTip ||
      (!isHeld && getSpeed(end.node.slope) >= kStill * getSpeed(end.node.freeSlope)))
    return;
  const double all = waiting_.front().node.w - waiting_.back().node.w,
               way = std::min(kWay * tolerance_ / end.node.speed, kMostOfAll * all);
  while (waiting_.size() > 2 && std::fabs(getPlace(1)->node.w - end.node.w) <= way) waiting_.erase(getPlace(1));
  const Knot& inner = *getPlace(1);
  Knot next = end;
  const double share = way / std::fabs(inner.node.w - end.node.w);
  for (int k = 0; k < 2; ++k) next.node.uv[k] = std::lerp(end.node.uv[k], inner.node.uv[k], share);
  follower_.PlaceAt(next.node, isStart ? end.node.w + way : end.node.w - way);
  if (!Complete(next)) return;
  std::copy_n(end.node.freeSlope, 2, end.node.slope);
  follower_.GetBend(end.node, end.bend);
  end.isTip = true;  // there the foot does not count
  *getPlace(0) = end;
  waiting_.insert(isStart ? waiting_.end() - 1 : waiting_.begin() + 1, next);
}

// A spline has no corners, but it can turn between a knot just before one and another one just behind it. Both sides
// stay as they are. What rounding has made of a smooth curve is so slight a corner that the arc over it may be longer,
// and hardly bends. Leaves knots of the track out there.
void VekCrvSurSpline::LeaveCorners() {
  constexpr double kNear = 1.5;  // reaches
  for (Corner& corner : corners_) {
    // The last one waiting comes next.
    auto before = std::ranges::partition_point(waiting_, [&](const Knot& knot) { return knot.node.w >= corner.at; });
    if (before == waiting_.begin() || before == waiting_.end()) continue;
    auto behind = before - 1;
    corner.reach = FindReach(*before, *behind, corner.at);
    const auto isOver = [&](const Knot& knot) {
      return !knot.isTip && std::fabs(knot.node.w - corner.at) <= kNear * corner.reach;
    };
    while (before + 1 != waiting_.end() && isOver(*before)) ++before;
    while (behind != waiting_.begin() && isOver(*behind)) --behind;
    waiting_.erase(behind + 1, before);
  }
}

double VekCrvSurSpline::FindReach(const Knot& a, const Knot& b, double corner) {
  constexpr double kShare = 0.5;  // of the deviation
  const double least = 0.45 * kLeast * tolerance_ / std::max(a.node.speed, b.node.speed);
  Knot sides[2];
  for (const size_t i : {0, 1}) {
    VekCrvSurNode& node = sides[i].node;
    follower_.PlaceAt(node, i == 0 ? corner - least : corner + least);
    const double share = (node.w - a.node.w) / (b.node.w - a.node.w);
    for (int k = 0; k < 2; ++k) node.uv[k] = std::lerp(a.node.uv[k], b.node.uv[k], share);
    if (!Complete(sides[i])) return least;
  }
  const auto measure = [&](const double* before, const double* behind) {
    const double* const size = sides[0].node.size;
    return std::hypot((behind[0] - before[0]) * size[0], (behind[1] - before[1]) * size[1]);
  };
  const double change = measure(sides[0].node.slope, sides[1].node.slope);
  if (change > VekCornerSine * std::max(a.node.speed, b.node.speed)) return least;
  return std::max(least,
                  VekGetReachOverKink(change, measure(sides[0].bend, sides[1].bend), kShare * kDeviation * tolerance_));
}

// The next knot beside a corner between two others.
bool VekCrvSurSpline::FindBesideCorner(const Knot& a, const Knot& b, double& w) const {
  const double least = 0.45 * kLeast * tolerance_ / std::max(a.node.speed, b.node.speed);
  for (auto corner = std::ranges::lower_bound(corners_, a.node.w, {}, &Corner::at);
       corner != corners_.end() && corner->at <= b.node.w; ++corner)
    for (const double beside : {corner->reach, least})
      for (const double at : {corner->at - beside, corner->at + beside})
        if (at > a.node.w + 0.1 * beside && at < b.node.w - 0.1 * beside) {
          w = at;
          return true;
        }
  return false;
}

// How far the arc between two knots leaves the foot of the curve. Gives the place half way.
double VekCrvSurSpline::MeasureError(const Knot& a, const Knot& b, Knot& middle) {
  double worst = 0;
  for (const double share : {0.25, 0.75, 0.5}) {
    double uv[2];
    Interpolate(a, b, share, uv);
    follower_.PlaceAt(middle.node, a.node.w + share * (b.node.w - a.node.w));
    middle.node.uv[0] = uv[0], middle.node.uv[1] = uv[1];
    bool isFound = follower_.Evaluate(middle.node);
    // Beside a tip, the guess may lie on the other side of the surface, or rounding has bent it away.
    for (const double other : {1., share, 0.}) {
      if (isFound && middle.node.distance <= tolerance_) break;
      VekCrvSurNode node = middle.node;
      for (int k = 0; k < 2; ++k) node.uv[k] = std::lerp(a.node.uv[k], b.node.uv[k], other);
      if (follower_.Evaluate(node) && (!isFound || node.distance < 0.1 * middle.node.distance))
        middle.node = node, isFound = true;
    }
    if (!isFound || ((a.isTip || b.isTip) && IsNear(uv, middle.node))) continue;
    for (int k = 0; k < 2; ++k) worst = std::max(worst, std::fabs(middle.node.uv[k] - uv[k]) * middle.node.size[k]);
  }
  return worst;
}

void VekCrvSurSpline::Refine() {
  while (!waiting_.empty()) {
    VekMathInterruption::Check();
    const Knot a = knots_.back(), b = waiting_.back();
    Knot middle;
    if (MeasureError(a, b, middle) <= kDeviation * tolerance_ || GetLength(a, b) <= kLeast * tolerance_) {
      knots_.push_back(b);
      waiting_.pop_back();
      continue;
    }
    if (double w; FindBesideCorner(a, b, w)) {
      const double share = (w - a.node.w) / (b.node.w - a.node.w);
      for (int k = 0; k < 2; ++k) middle.node.uv[k] = std::lerp(a.node.uv[k], b.node.uv[k], share);
      follower_.PlaceAt(middle.node, w);
    }
    Complete(middle);
    waiting_.push_back(middle);
  }
}

// In a corner between tangent sides the surface has no normal. There a foot has no derivatives but what rounding makes
// of them, and the shortest arc may swing out as far as the surface is wide.
void VekCrvSurSpline::DropSwings(bool isStart) {
  constexpr double kShort = 0.1;  // in tolerances
  const auto getKnot = [&](size_t i) -> Knot& { return knots_[isStart ? i : knots_.size() - 1 - i]; };
  size_t sound = 0;  // the first knot behind such arcs
  for (size_t i = 1; i < knots_.size() && std::fabs(GetLength(getKnot(0), getKnot(i))) <= kShort * tolerance_; ++i) {
    const Knot &a = getKnot(i - 1), &b = getKnot(i);
    if (!VekHoldsBetween([&](double share) {
          double uv[2];
          Interpolate(a, b, share, uv);
          return IsNear(uv, b.node);
        }))
      sound = i;
  }
  if (sound == 0) return;
  Knot& end = getKnot(0);
  const Knot& next = getKnot(sound);
  for (int k = 0; k < 2; ++k) {
    end.node.slope[k] = (next.node.uv[k] - end.node.uv[k]) / (next.node.w - end.node.w);
    end.bend[k] = 0;
  }
  const auto inner = isStart ? knots_.begin() + 1 : knots_.end() - static_cast<long>(sound);
  knots_.erase(inner, inner + static_cast<long>(sound) - 1);
}
