/*
 * Collects the parts along which two curves run side by side within the tolerance, and joins them
 * into rows. Add takes pairs of stretches one after another, and AddPart turns each into a part
 * from the four ends of the arcs and their feet on the other arc. Parts that pass AreNear gather
 * in parts_, while areApart_ notes whether ends of such arcs missed each other by a little. Join
 * comes after all the calls of Add, because it links the gathered parts by where they start and
 * end.
 */
#include "VekArcsSideBySide.h"

#include <algorithm>
#include <cmath>

#include "VekArcStretches.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekFindFoot.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekPlacesInSpace.h"
#include "VekReturningCurves.h"

static constexpr double kCorner = 10;  // tolerances: at a sharp corner, stretches may end so far from it

double VekArcsSideBySide::GetGap(const double w[2]) const {
  return curve_[0]
      ->EvalPoint(curve_[0]->CreateParam(w[0]))
      .DistanceTo(curve_[1]->EvalPoint(curve_[1]->CreateParam(w[1])));
}

std::vector<VekArcsSideBySide::Stretch> VekArcsSideBySide::Add(const VekStretchPair& pair, bool areAlong) {
  std::vector<VekStretchPair> between;
  // No pieces from the cutting means that the pair is taken as a whole. Otherwise each piece is
  // tried as a part of its own.
  if (areAlong) between = VekCutAtCusps(curve_, pair);
  if (between.empty()) between.push_back(pair);
  std::vector<Stretch> shared;
  for (const VekStretchPair& part : between)
    if (AddPart(part)) shared.push_back(parts_.back());
  return shared;
}

// Returns whether the arcs share something.
bool VekArcsSideBySide::AddPart(const VekStretchPair& pair) {
  // The first index is the curve, the second the end of its arc: 0 for low, 1 for high.
  double w[2][2];  // of the ends of both arcs
  VekMathPoint at[2][2];
  for (const int i : {0, 1})
    for (const int k : {0, 1}) {
      const VekCrvParam end = curve_[i]->CreateParam(k ? pair.on[i].high : pair.on[i].low, pair.on[i].arc);
      w[i][k] = end.GetParam(), at[i][k] = curve_[i]->EvalPoint(end);
    }
  const auto isAside = [&](double gap) { return gap > kMeets * tolerance_ && gap <= kCorner * tolerance_; };
  Part part{};
  bool isNear[2][2], isFound = false, isApart = false;
  for (const int i : {0, 1})
    for (const int k : {0, 1}) {
      const int other = 1 - i;
      const VekMathVector along = at[other][1] - at[other][0];
      // The search for the foot starts from the end's place along the chord of the other arc,
      // clamped to it. A chord of length 0 starts it at the low end.
      const double square = along.SquareNorm(),
                   ratio = square > 0 ? std::clamp((at[i][k] - at[other][0]) * along / square, 0., 1.) : 0;
      double place[2];
      place[i] = w[i][k];
      place[other] = VekFindFoot(*curve_[other], at[i][k], std::lerp(w[other][0], w[other][1], ratio), w[other][0],
                                 w[other][1], kMeets * tolerance_);
      const double gap = GetGap(place);
      isNear[i][k] = gap <= tolerance_;
      // In the second test i and k both number ends, not curves: over the four rounds, each end of
      // the first arc is compared with each end of the second.
      isApart = isApart || isAside(gap) || isAside(at[0][i].DistanceTo(at[1][k]));
      if (!isNear[i][k]) continue;
      // Of the near places, from takes the one with the smallest parameter on the first curve and
      // to the one with the largest. If first arc 0 to 10 lies on x from 0 to 10, and second arc 0
      // to 10 runs back from x 14 to x 4, from is (4, 10) and to is (10, 4).
      if (!isFound || place[0] < part.from[0]) std::copy_n(place, 2, part.from);
      if (!isFound || place[0] > part.to[0]) std::copy_n(place, 2, part.to);
      isFound = true;
    }
  if (!isFound || !AreNear(part)) return false;
  const bool rises = part.to[1] > part.from[1];
  for (const int k : {0, 1}) {
    part.arc[k] = pair.on[k].arc;
    // The first index of reaches is the end of the part, the second the curve whose arc ends
    // there. When the second curve runs the other way, its high end belongs to from, so its ends
    // are exchanged. In the example above the part reaches the second curve's end at from and the
    // first curve's at to.
    part.reaches[k][0] = isNear[0][k], part.reaches[k][1] = isNear[1][rises ? k : 1 - k];
  }
  areApart_ = areApart_ || isApart;
  parts_.push_back(part);
  return true;
}

// Whether a part is more than a place at a corner, and the arcs stay within the tolerance all along it.
bool VekArcsSideBySide::AreNear(const Part& part) const {
  // Equal parameters on either curve mean that the arcs share a single place.
  if (part.from[0] == part.to[0] || part.from[1] == part.to[1]) return false;
  const auto look = [&](int i, double w) { return curve_[i]->EvalPoint(curve_[i]->CreateParam(w)); };
  for (const int i : {0, 1})
    if (look(i, part.from[i]).DistanceTo(look(i, part.to[i])) <= kCorner * tolerance_) return false;
  // Besides the ends, five places of the first curve are compared with their feet on the second.
  // The search for a foot stays between the ends of the part and is finer than the tolerance it
  // serves.
  for (const double ratio : {0.5, 0.1, 0.9, 0.3, 0.7}) {
    double place[2] = {std::lerp(part.from[0], part.to[0], ratio), std::lerp(part.from[1], part.to[1], ratio)};
    place[1] = VekFindFoot(*curve_[1], look(0, place[0]), place[1], part.from[1], part.to[1], 1e-3 * tolerance_);
    if (GetGap(place) > tolerance_) return false;
  }
  return true;
}

// Whether both curves come over the corners between two parts that meet there, and over tiny arcs that made no part.
bool VekArcsSideBySide::GoesOn(const Part& part, const Part& next) const {
  for (const int i : {0, 1}) {
    if (part.arc[i] == next.arc[i]) continue;
    // It is enough that one of the two parts reaches the end of its arc here.
    if (!part.reaches[1][i] && !next.reaches[0][i]) return false;
    const VekMathPoint other = curve_[1 - i]->EvalPoint(curve_[1 - i]->CreateParam(part.to[1 - i]));
    // The next arc may have the lower number, so the two are put in order first. Between arcs 3
    // and 6, both ends of arcs 4 and 5 must lie within two tolerances of the place on the other
    // curve.
    const auto [first, last] = std::minmax(part.arc[i], next.arc[i]);
    for (int arc = first + 1; arc < last; ++arc) {
      const VekCrvLimits tiny = curve_[i]->GetArcLimits(arc);
      for (const VekCrvParam& end : {tiny.GetLow(), tiny.GetHigh()})
        if (curve_[i]->EvalPoint(end).DistanceTo(other) > 2 * tolerance_) return false;
    }
  }
  return true;
}

std::vector<std::vector<VekArcsSideBySide::Stretch>> VekArcsSideBySide::Join(const VekReturningCurves& ways) const {
  // An empty answer means here that no joining was needed, not that no parts were found.
  if (!areApart_ && !ways.DoBoth()) return {};
  const size_t n = parts_.size();
  // The ways on both curves become x and y of a place, so two parts are close only if they are
  // close on both curves.
  const auto getWays = [&](const double w[2]) { return VekMathPoint(ways.GetWay(0, w[0]), ways.GetWay(1, w[1]), 0); };
  const auto rises = [&](size_t i) { return parts_[i].to[1] > parts_[i].from[1]; };
  VekPlacesInSpace starts;
  std::vector<VekMathPoint> start;
  for (const Part& part : parts_) start.push_back(getWays(part.from)), starts.Add(start.back());
  // n stands for no follower. A follower is the part whose start lies nearest to this one's end,
  // other than the part itself, if the second curve runs the same way in both and GoesOn agrees.
  std::vector<size_t> next(n, n);
  std::vector<bool> isLater(n, false);
  for (size_t i = 0; i < n; ++i) {
    const VekMathPoint end = getWays(parts_[i].to);
    double nearest = kCorner * tolerance_;
    starts.VisitNear(end, nearest, [&](size_t k) {
      const double apart = end.DistanceTo(start[k]);
      if (apart <= nearest && k != i && rises(k) == rises(i) && GoesOn(parts_[i], parts_[k]))
        nearest = apart, next[i] = k;
    });
    if (next[i] < n) isLater[next[i]] = true;
  }
  std::vector<std::vector<Stretch>> rows;
  for (size_t i = 0; i < n; ++i) {
    // A part that follows another is reached from the head of its row and starts none of its own.
    if (isLater[i]) continue;
    rows.emplace_back();
    for (size_t k = i; k < n; k = next[k]) rows.back().push_back(parts_[k]);
  }
  return rows;
}
