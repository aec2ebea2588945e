/*
 * Pairs two curves so that one station, 0 to 1 between the bounds, stands for a point on the first
 * and the point of the second in the plane across it. The constructor fills a table of matches by
 * following the second curve; GetStation takes its start from there and makes it exact with Match.
 * FindStation leads back from a point to a station. GetParams needs a filled table, so GetStation
 * asks RunSideBySide first. VekStraightGuides makes such a pair from lines in the parameters of
 * two surfaces.
 */
#include "VekGuidePair.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekPLine.h"
#include "VekSpreadOverArcs.h"
#include "VekSurParam.h"
#include "VekSurSurPair.h"

namespace {

constexpr int kFewest = 64;        // intervals of the table from which the search on the second curve starts
constexpr int kMostSteps = 30;     // of Newton's method
constexpr double kSteady = 1e-15;  // change that ends it, relative to the parameter and to the coordinates

}  // namespace

// From one place of the table to the next, the second curve is followed: so these must not lie on different turns of a
// coil. They come closer until the chords between them are as long as the first curve, or stop growing. Inexact guides
// may turn back between close places, and are still good for a rougher table.
VekGuidePair::VekGuidePair(const VekPCurve* const curves[2], const double bounds[4])
    : curves_{curves[0], curves[1]}, bounds_{{bounds[0], bounds[1]}, {bounds[2], bounds[3]}} {
  constexpr int kGrowth = 4;
  constexpr double kAsLong = 0.99, kMore = 1.01;
  std::vector<Place> places;
  // A negative start keeps the first round from ending for lack of growth.
  double before = -1;
  for (intervals_ = kFewest;; intervals_ *= kGrowth, before = length_) {
    places = FindPlaces(intervals_);
    double way = 0;
    length_ = 0;
    for (size_t i = 1; i < places.size(); ++i) {
      length_ += places[i].point.DistanceTo(places[i - 1].point);
      way += 0.5 * std::fabs(bounds_[0][1] - bounds_[0][0]) / intervals_ *
             (places[i].speed.Norm() + places[i - 1].speed.Norm());
    }
    if (length_ >= kAsLong * way || !(length_ > kMore * before)) break;
  }
  for (const Place& place : places) points_.push_back(place.point);
  // The places are not computed again but thinned: of 1024 intervals, step 4 leaves 256 with 257
  // matches. intervals_ has to shrink along with the step, as GetParams relies on one match more
  // than intervals. If even the fewest fail, matches_ stays empty.
  for (size_t step = 1; !FindMatches(places, step); step *= kGrowth) {
    matches_.clear();
    if (intervals_ == kFewest) return;
    intervals_ /= kGrowth;
  }
}

VekGuidePair::Place VekGuidePair::FindPlace(double t) const {
  Place place;
  curves_[0]->Eval(curves_[0]->CreateParam(std::lerp(bounds_[0][0], bounds_[0][1], t)),
                   VekCrvEvalCommand::EvalUpToFirstDerivative, &place.point, &place.speed);
  return place;
}

std::vector<VekGuidePair::Place> VekGuidePair::FindPlaces(int intervals) const {
  std::vector<Place> places(static_cast<size_t>(intervals) + 1);
  for (int i = 0; i <= intervals; ++i) places[static_cast<size_t>(i)] = FindPlace(double(i) / intervals);
  return places;
}

// Takes every place whose number `step` divides.
bool VekGuidePair::FindMatches(const std::vector<Place>& places, size_t step) {
  const auto getStation = [&](size_t i) { return double(i) / double(places.size() - 1); };
  double param = bounds_[1][0], former = param;
  for (size_t i = 0; i < places.size(); i += step) {
    // From the third place on, the last two matches are carried on: 0.2 and 0.3 give 0.4. The
    // second place has only one match behind it and uses the tangents.
    const double before = param, even = std::lerp(bounds_[1][0], bounds_[1][1], getStation(i)),
                 guess = i > step ? 2 * param - former
                         : i > 0  ? param + ForetellWay(places[0], getStation(step), param)
                                  : even;
    former = param, param = guess;
    bool isFound = Match(places[i], param);
    constexpr double kAsForeseen = 0.5;  // of the way: what lies farther off may be another turn
    // A match far from the guess gives way to the one reached in short steps, if these succeed,
    // and stays otherwise. Follow gets a copy, because it may change the parameter even when it
    // fails.
    if (i > 0 && !(isFound && std::fabs(param - guess) <= kAsForeseen * std::fabs(guess - before)))
      if (double followed = before; Follow(getStation(i - step), getStation(i), followed))
        param = followed, isFound = true;
    if (!isFound) {
      // The last resort, as behind a corner, is a new start at an even share of the second curve.
      param = even;
      if (!Match(places[i], param)) return false;
    }
    matches_.push_back(param);
  }
  // A curve that turns back cannot be paired.
  for (size_t i = 1; i < matches_.size(); ++i)
    if (!((matches_[i] - matches_[i - 1]) * (bounds_[1][1] - bounds_[1][0]) > 0)) return false;
  return true;
}

// How far the match of a place moves when its station grows by `step`, by the tangents of both curves.
double VekGuidePair::ForetellWay(const Place& place, double step, double param) const {
  const VekMathVector speed = curves_[1]->EvalFirstDeriv(curves_[1]->CreateParam(param));
  // The way along the first tangent, divided by the speed of the second curve in that direction.
  // With parallel speeds 2 and 4, 0.1 of the first parameter gives 0.1 * 4 / 8 = 0.05 of the
  // second.
  return step * (bounds_[0][1] - bounds_[0][0]) * place.speed.SquareNorm() / (speed * place.speed);
}

// From the match of one station to that of another one, in steps so short that the tangents foretell each. False at a
// corner.
bool VekGuidePair::Follow(double from, double to, double& param) const {
  constexpr double kAsForeseen = 0.25, kShortest = 1e-3;  // of the step; of the way
  Place here = FindPlace(from);
  for (double at = from, step = to - from; at < to;) {
    // A rest barely longer than the step is taken whole, so that no tiny step remains.
    const double next = to - at > 1.001 * step ? at + step : to;
    const Place there = FindPlace(next);
    const double way = ForetellWay(here, next - at, param);
    double found = param + way;
    if (Match(there, found) && std::fabs(found - param - way) <= kAsForeseen * std::fabs(way)) {
      param = found, here = there, at = next, step *= 2;
    } else {
      step = 0.5 * (next - at);
      if (!(step > kShortest * (to - from))) return false;
    }
  }
  return true;
}

bool VekGuidePair::Match(const Place& place, double& param) const {
  VekMathVector along = place.speed;
  if (!(along.Norm() > 0)) return false;
  along.Normalize();
  return Match(place.point, along, param);
}

// Newton's method for the place where the second curve meets the plane through `point` square to
// `along`, a unit vector. param is start and result, and may be changed on failure, too. Where the
// curve meets the plane several times, the start decides which place is found.
bool VekGuidePair::Match(const VekMathPoint& point, const VekMathVector& along, double& param) const {
  const double width = std::fabs(bounds_[1][1] - bounds_[1][0]), size = (point - VekMathPoint()).Norm();
  double last = width;
  for (int i = 0; i < kMostSteps; ++i) {
    const VekCrvParam at = curves_[1]->CreateParam(param);
    VekMathPoint there;
    VekMathVector speed;
    curves_[1]->Eval(at, VekCrvEvalCommand::EvalUpToFirstDerivative, &there, &speed);
    const double slope = speed * along;
    if (slope == 0) return false;
    const double step = (point - there) * along / slope;
    param += step;
    constexpr double kFar = 2;  // in lengths of the curve
    // Matches may lie beyond the bounds: for 0 and 1 the search may go from -3 to 3.
    if (!(std::fabs(param - bounds_[1][0]) <= kFar * width + width)) return false;
    // The last term turns the rounding of coordinates into that of the parameter: size 1000 and
    // slope 10 add 100 to the sum.
    if (std::fabs(step) <= kSteady * (std::fabs(param) + width + size / std::fabs(slope))) return true;
    constexpr double kRounding = 1e-12;
    if (std::fabs(step) <= kRounding * width && std::fabs(step) >= last) return true;
    last = std::fabs(step);
  }
  return false;
}

void VekGuidePair::GetParams(double t, double params[2]) const {
  params[0] = std::lerp(bounds_[0][0], bounds_[0][1], t);
  // Beyond the ends the outer interval is continued straight. With 64 intervals, t = 1 is interval
  // 63 at ratio 1, and t = 1.01 is the same one at 1.64.
  const double position = std::clamp(t * intervals_, 0., intervals_ - 1.);
  const auto i = static_cast<size_t>(position);
  params[1] = std::lerp(matches_[i], matches_[i + 1], t * intervals_ - double(i));
}

bool VekGuidePair::GetStation(double t, Station& station) const {
  if (!RunSideBySide()) return false;
  double params[2];
  GetParams(t, params);
  VekMathPoint points[2];
  VekMathVector along;
  for (int i = 0; i < 2; ++i) {
    // The first round has set points[0] and along by now; the table gives only the start for this
    // match.
    if (i == 1 && !Match(points[0], along, params[1])) return false;
    const VekCrvParam at = curves_[i]->CreateParam(params[i]);
    const VekSurParam place = curves_[i]->GetSurParam(at);
    place.GetParams(station.x[2 * i], station.x[2 * i + 1]);
    points[i] = curves_[i]->EvalPoint(at);
    if (i == 1) break;
    // Points towards rising t, also when the bounds run down.
    along = curves_[0]->EvalFirstDeriv(at) * (bounds_[0][1] > bounds_[0][0] ? 1 : -1);
    if (!(along.Norm() > 0)) return false;
    along.Normalize();
  }
  station.middle = points[0] + (points[1] - points[0]) * 0.5;
  station.along = along;
  station.apart = points[0].DistanceTo(points[1]);
  return true;
}

double VekGuidePair::FindStation(const VekMathPoint& point, double near) const {
  double t = near, last = 1e300;
  const double width = bounds_[0][1] - bounds_[0][0];
  for (int i = 0; i < kMostSteps; ++i) {
    VekMathPoint there;
    VekMathVector speed, bend;
    curves_[0]->Eval(curves_[0]->CreateParam(std::lerp(bounds_[0][0], bounds_[0][1], t)),
                     VekCrvEvalCommand::EvalUpToSecondDerivative, &there, &speed, &bend);
    // Far on the inner side of a bend the true slope gets small or negative, and a step by it
    // could lead away from the nearest point. The square of the speed takes its place then.
    const double square = speed * speed, slope = square - (point - there) * bend;
    if (!(square > 0)) break;
    const double step = (point - there) * speed / (slope > 0.1 * square ? slope : square) / width;
    if (std::fabs(step) >= last && last < 1e-12) break;
    last = std::fabs(step);
    // Not clamped: points past the ends give stations below 0 or above 1.
    t += step;
    if (last <= kSteady) break;
  }
  return t;
}

// Starts at the nearest chord between places of the table: these may be farther apart than two turns of a coil.
double VekGuidePair::FindStation(const VekMathPoint& point) const {
  double near = 0, least = 1e300;
  for (size_t i = 1; i < points_.size(); ++i) {
    const VekMathVector chord = points_[i] - points_[i - 1];
    const double square = chord.SquareNorm(),
                 ratio = square > 0 ? std::clamp((point - points_[i - 1]) * chord / square, 0., 1.) : 0,
                 distance = point.SquareDistanceTo(points_[i - 1] + chord * ratio);
    // Stations count over points_, which may be finer than the table of matches: the middle of
    // chord 3 of 64 is 2.5 / 64.
    if (distance < least) least = distance, near = (double(i - 1) + ratio) / double(points_.size() - 1);
  }
  return FindStation(point, near);
}

// Of a place on the second curve.
double VekGuidePair::FindStationOfSecond(double param) const {
  // With the sense, falling matches are searched like rising ones.
  const double sense = bounds_[1][1] > bounds_[1][0] ? 1 : -1;
  double near = (param - bounds_[1][0]) / (bounds_[1][1] - bounds_[1][0]);
  if (!matches_.empty())
    near = double(std::partition_point(matches_.begin(), matches_.end(),
                                       [&](double match) { return (match - param) * sense < 0; }) -
                  matches_.begin()) /
           double(matches_.size() - 1);
  return FindStation(curves_[1]->EvalPoint(curves_[1]->CreateParam(param)), near);
}

std::vector<double> VekGuidePair::FindInArcs() const {
  constexpr size_t kOfOneArc = 5;
  std::vector<double> stations;
  for (int side = 0; side < 2; ++side) {
    const std::vector<double> places = VekSpreadOverArcs(curves_[side], bounds_[side][0], bounds_[side][1], 1);
    // Both ends are left out, and so is a curve with five places or fewer. The stations of the
    // second curve follow those of the first, so the result is not sorted.
    for (size_t i = 1; i + 1 < places.size() && places.size() > kOfOneArc; ++i) {
      const double t = (places[i] - bounds_[side][0]) / (bounds_[side][1] - bounds_[side][0]);
      stations.push_back(side == 0 ? t : FindStationOfSecond(places[i]));
    }
  }
  return stations;
}

std::vector<double> VekGuidePair::FindBreaks() const {
  std::vector<double> breaks;
  constexpr int kNeeded = 2;  // derivatives that arcs share
  for (int side = 0; side < 2; ++side) {
    if (curves_[side]->GetContinuityAcrossArcs() >= kNeeded) continue;
    double unused[2];
    int first, last;
    curves_[side]->GetMaxLimits().GetLocalExtremities(unused[0], unused[1], first, last);
    // The joints are the low ends of all arcs but the first.
    for (int arc = first + 1; arc <= last; ++arc) {
      const VekCrvLimits limits = curves_[side]->GetArcLimits(arc);
      if (limits.IsEmpty()) continue;
      double t = (limits.GetLowParam() - bounds_[side][0]) / (bounds_[side][1] - bounds_[side][0]);
      if (!(t > 0 && t < 1)) continue;
      if (side == 1) t = FindStationOfSecond(limits.GetLowParam());
      if (t > 0 && t < 1) breaks.push_back(t);
    }
  }
  // Joints of both curves may coincide. Such doubles stay in the list, and AddArcs passes over
  // them.
  std::ranges::sort(breaks);
  return breaks;
}

VekStraightGuides::VekStraightGuides(const VekSurSurPair& pair, const double* from, const double* to)
    : factory_(pair.factory->GetImplicitFactory()) {
  double bounds[4];
  for (int i = 0; i < 2; ++i) {
    // Leaving early keeps guides_ null; a line that is already made waits in lines_ for the
    // destructor.
    if (pair.EvalPoint(i, from).DistanceTo(pair.EvalPoint(i, to)) < pair.resolution) return;
    lines_[i] = factory_->CreatePLine(pair.CreateParam(i, from), pair.CreateParam(i, to), pair.surface[i]);
    if (!lines_[i]) return;
    lines_[i]->GetLimits().GetExtremities(bounds[2 * i], bounds[2 * i + 1]);
  }
  guides_ = std::make_unique<VekGuidePair>(lines_, bounds);
  if (!guides_->RunSideBySide()) guides_.reset();
}

VekStraightGuides::~VekStraightGuides() {
  // The pair keeps pointers to the lines, so it has to go before they are removed.
  guides_.reset();
  for (VekPCurve* const line : lines_) factory_->Remove(line);
}
