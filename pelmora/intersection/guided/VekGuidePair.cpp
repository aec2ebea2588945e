#include "VekGuidePair.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekPLine.h"
#include "VekSpreadOverArcs.h"
#include "VekSurParam.h"
#include "VekSurSurPair.h"

namespace {

constexpr int kMatches = 64;       // intervals of the table from which the search on the second curve starts
constexpr int kMostSteps = 30;     // of Newton's method
constexpr double kSteady = 1e-15;  // change that ends it, relative to the parameter and to the coordinates

}  // namespace

VekGuidePair::VekGuidePair(const VekPCurve* const curves[2], const double bounds[4])
    : curves_{curves[0], curves[1]}, bounds_{{bounds[0], bounds[1]}, {bounds[2], bounds[3]}} {
  if (!FindMatches()) matches_.clear();
}

bool VekGuidePair::FindMatches() {
  VekMathPoint before;
  double param = bounds_[1][0], former = param;
  for (int i = 0; i <= kMatches; ++i) {
    const VekCrvParam at = curves_[0]->CreateParam(std::lerp(bounds_[0][0], bounds_[0][1], double(i) / kMatches));
    const VekMathPoint point = curves_[0]->EvalPoint(at);
    if (i > 0) length_ += point.DistanceTo(before);
    before = point;
    VekMathVector along = curves_[0]->EvalFirstDeriv(at);
    if (!(along.Norm() > 0)) return false;
    along.Normalize();
    const double guess = i > 1 ? 2 * param - former : std::lerp(bounds_[1][0], bounds_[1][1], double(i) / kMatches);
    former = param;
    param = guess;
    if (!Match(point, along, param)) {
      param = std::lerp(bounds_[1][0], bounds_[1][1], double(i) / kMatches);
      if (!Match(point, along, param)) return false;
    }
    matches_.push_back(param);
  }
  // A curve that turns back cannot be paired.
  for (size_t i = 1; i < matches_.size(); ++i)
    if (!((matches_[i] - matches_[i - 1]) * (bounds_[1][1] - bounds_[1][0]) > 0)) return false;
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
  const double position = std::clamp(t * kMatches, 0., kMatches - 1.);
  const auto i = static_cast<size_t>(position);
  params[1] = std::lerp(matches_[i], matches_[i + 1], t * kMatches - double(i));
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
  double best = 0, least = 1e300;
  for (int i = 0; i <= kMatches; ++i) {
    const double t = double(i) / kMatches;
    const VekCrvParam at = curves_[0]->CreateParam(std::lerp(bounds_[0][0], bounds_[0][1], t));
    if (const double distance = curves_[0]->EvalPoint(at).DistanceTo(point); distance < least)
      least = distance, best = t;
  }
  return FindStation(point, best);
}

std::vector<double> VekGuidePair::FindInArcs() const {
  constexpr size_t kOfOneArc = 5;
  std::vector<double> stations;
  for (int side = 0; side < 2; ++side) {
    const std::vector<double> places = VekSpreadOverArcs(curves_[side], bounds_[side][0], bounds_[side][1], 1);
    for (size_t i = 1; i + 1 < places.size() && places.size() > kOfOneArc; ++i) {
      const double t = (places[i] - bounds_[side][0]) / (bounds_[side][1] - bounds_[side][0]);
      stations.push_back(side == 0 ? t : FindStation(curves_[1]->EvalPoint(curves_[1]->CreateParam(places[i])), t));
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
      if (side == 1) t = FindStation(curves_[1]->EvalPoint(limits.GetLow()));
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
