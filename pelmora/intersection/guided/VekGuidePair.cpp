#include "VekGuidePair.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekPLine.h"
#include "VekSpreadOverArcs.h"
#include "VekSurParam.h"
#include "VekSurSurPair.h"

namespace {

constexpr int kMatches = 64;       // even stations that must have a place on the second curve
constexpr int kMostSteps = 30;     // of Newton's method
constexpr double kSteady = 1e-15;  // change that ends it, relative to the parameter and to the coordinates

}  // namespace

VekGuidePair::VekGuidePair(const VekPCurve* const curves[2], const double bounds[4])
    : curves_{curves[0], curves[1]}, bounds_{{bounds[0], bounds[1]}, {bounds[2], bounds[3]}} {
  if (!FindMatches()) matches_.clear();
}

// Where the curves have many arcs there are stations between those that must match: the search on the second curve, and
// that for a station, start near by, in the right one of many waves.
bool VekGuidePair::FindMatches() {
  constexpr size_t kOfArc = 4;  // places
  size_t arcs = 0;
  for (int side = 0; side < 2; ++side)
    arcs = std::max(arcs, VekSpreadOverArcs(curves_[side], bounds_[side][0], bounds_[side][1], 1).size() / kOfArc);
  const int between = 1 + static_cast<int>(arcs) / kMatches, count = kMatches * between;
  const auto locate = [&](int i) {
    return curves_[0]->CreateParam(std::lerp(bounds_[0][0], bounds_[0][1], double(i) / count));
  };
  for (int i = 0; i <= count; ++i) {
    points_.push_back(curves_[0]->EvalPoint(locate(i)));
    if (i > 0) length_ += points_.back().DistanceTo(points_.end()[-2]);
  }
  double param = bounds_[1][0], former = param;
  for (int i = 0; i <= count; ++i) {
    const bool isNeeded = i % between == 0;
    const VekMathPoint& point = points_[size_t(i)];
    VekMathVector along = curves_[0]->EvalFirstDeriv(locate(i));
    const double even = std::lerp(bounds_[1][0], bounds_[1][1], double(i) / count),
                 guess = i > 1 ? 2 * param - former : even;
    former = param;
    param = guess;
    const auto match = [&] {
      if (!(along.Norm() > 0)) return false;
      along.Normalize();
      if (Match(point, along, param)) return true;
      param = even;
      return Match(point, along, param);
    };
    if (!match()) {
      if (isNeeded) return false;
      param = guess;
    }
    matches_.push_back(param);
  }
  // A curve that turns back cannot be paired.
  const auto step = static_cast<size_t>(between);
  for (size_t i = step; i < matches_.size(); i += step)
    if (!((matches_[i] - matches_[i - step]) * (bounds_[1][1] - bounds_[1][0]) > 0)) return false;
  return true;
}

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
    if (!(std::fabs(param - bounds_[1][0]) <= kFar * width + width)) return false;
    if (std::fabs(step) <= kSteady * (std::fabs(param) + width + size / std::fabs(slope))) return true;
    constexpr double kRounding = 1e-12;
    if (std::fabs(step) <= kRounding * width && std::fabs(step) >= last) return true;
    last = std::fabs(step);
  }
  return false;
}

void VekGuidePair::GetParams(double t, double params[2]) const {
  params[0] = std::lerp(bounds_[0][0], bounds_[0][1], t);
  const auto count = static_cast<double>(matches_.size() - 1);
  const auto i = static_cast<size_t>(std::clamp(t * count, 0., count - 1));
  params[1] = std::lerp(matches_[i], matches_[i + 1], t * count - double(i));
}

bool VekGuidePair::GetStation(double t, Station& station) const {
  if (!RunSideBySide()) return false;
  double params[2];
  GetParams(t, params);
  VekMathPoint points[2];
  VekMathVector along;
  for (int i = 0; i < 2; ++i) {
    if (i == 1 && !Match(points[0], along, params[1])) return false;
    const VekCrvParam at = curves_[i]->CreateParam(params[i]);
    VekSurParam place;
    curves_[i]->GetSurParam(at, place);
    place.GetParams(station.x[2 * i], station.x[2 * i + 1]);
    points[i] = curves_[i]->EvalPoint(at);
    if (i == 1) break;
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
    const double square = speed * speed, slope = square - (point - there) * bend;
    if (!(square > 0)) break;
    const double step = (point - there) * speed / (slope > 0.1 * square ? slope : square) / width;
    if (std::fabs(step) >= last && last < 1e-12) break;
    last = std::fabs(step);
    t += step;
    if (last <= kSteady) break;
  }
  return t;
}

double VekGuidePair::FindStation(const VekMathPoint& point) const {
  const auto nearest =
      std::min_element(points_.begin(), points_.end(), [&](const VekMathPoint& a, const VekMathPoint& b) {
        return a.SquareDistanceTo(point) < b.SquareDistanceTo(point);
      });
  return FindStation(point, double(nearest - points_.begin()) / double(points_.size() - 1));
}

// Of a place on the second curve.
double VekGuidePair::FindStationOfSecond(double param) const {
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
    for (int arc = first + 1; arc <= last; ++arc) {
      VekCrvLimits limits;
      curves_[side]->GetArcLimits(arc, limits);
      if (limits.IsEmpty()) continue;
      double t = (limits.GetLowParam() - bounds_[side][0]) / (bounds_[side][1] - bounds_[side][0]);
      if (!(t > 0 && t < 1)) continue;
      if (side == 1) t = FindStationOfSecond(limits.GetLowParam());
      if (t > 0 && t < 1) breaks.push_back(t);
    }
  }
  std::sort(breaks.begin(), breaks.end());
  return breaks;
}

VekStraightGuides::VekStraightGuides(const VekSurSurPair& pair, const double* from, const double* to)
    : factory_(pair.factory->GetImplicitFactory()) {
  double bounds[4];
  for (int i = 0; i < 2; ++i) {
    if (pair.EvalPoint(i, from).DistanceTo(pair.EvalPoint(i, to)) < pair.resolution) return;
    lines_[i] = factory_->CreatePLine(pair.CreateParam(i, from), pair.CreateParam(i, to), pair.surface[i]);
    if (!lines_[i]) return;
    lines_[i]->GetLimits().GetExtremities(bounds[2 * i], bounds[2 * i + 1]);
  }
  guides_ = std::make_unique<VekGuidePair>(lines_, bounds);
  if (!guides_->RunSideBySide()) guides_.reset();
}

VekStraightGuides::~VekStraightGuides() {
  guides_.reset();
  for (VekPCurve* const line : lines_) factory_->Remove(line);
}
