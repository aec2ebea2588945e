#include "VekWholeBalls.h"

#include <algorithm>
#include <cmath>

#include "VekFollowLine.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// A place by its shares of the unknown that goes round and of the other one. `x` receives its parameters.
VekMathPoint EvalAt(const VekSurSurPair& pair, int side, int around, double share, double height, double* x) {
  const int k = 2 * side + around, up = k ^ 1;
  x[k] = std::lerp(pair.domain.GetMin(k), pair.domain.GetMax(k), share);
  x[up] = std::lerp(pair.domain.GetMin(up), pair.domain.GetMax(up), height);
  return pair.EvalPoint(side, x);
}

}  // namespace

bool VekWholeBalls::Ball::FindPoles(const VekSurSurPair& pair, int side) {
  const VekSurfaceFeatures& features = pair.features[side];
  const auto goesRound = [&](int k) {
    return features.IsClosed(k) && features.IsPole(1 - k, false) && features.IsPole(1 - k, true);
  };
  around = goesRound(0) ? 0 : 1;
  if (!goesRound(around)) return false;
  double x[4];
  for (const int end : {0, 1}) poles[end] = EvalAt(pair, side, around, 0, end, x);
  centre = poles[0] + (poles[1] - poles[0]) * 0.5;
  return true;
}

bool VekWholeBalls::Ball::FindSeam(const VekSurSurPair& pair, int side) {
  double at[4];
  const auto getWay = [&](double share, double height) {
    return EvalAt(pair, side, around, share, height, at) - centre;
  };
  z = poles[1] - centre, x = getWay(0, 0.5);
  if (!(z.Norm() > pair.resolution)) return false;
  z.Normalize(), x = x - z * (x * z);
  if (!(x.Norm() > pair.resolution)) return false;
  x.Normalize(), y = z ^ x;
  constexpr int kPlaces = 16;
  double turn = 0;
  for (int i = 0; i < kPlaces; ++i) {
    const double from = static_cast<double>(i) / kPlaces, to = (i + 1.) / kPlaces;
    const VekMathVector onSeam = getWay(0, from), a = getWay(from, 0.5), b = getWay(to, 0.5);
    // It may be any line from pole to pole.
    if (std::fabs(onSeam * y) > pair.resolution || onSeam * x < -pair.resolution) return false;
    turn += std::atan2((a ^ b) * z, a * b - (a * z) * (b * z));
  }
  if (std::fabs(std::fabs(turn) - Vek2PI) > 1) return false;  // a surface that leads there and back is closed, too
  const VekMathVector place = getWay(0.3713, 0.4127);
  VekMathVector du, dv;
  pair.surface[side]->EvalFirstDeriv(pair.CreateParam(side, at), du, dv);
  isUpright = (du ^ dv) * place > 0;
  return true;
}

// Whether they keep so near to the ball that they keep within the resolution of each other.
bool VekWholeBalls::LieOnBall(const VekSurSurPair& pair) const {
  constexpr int kPlaces = 5;  // each way in a cell, which has one formula
  double away[2] = {0, 0};
  for (const int side : {0, 1})
    for (const VekSmoothCell& cell : VekFindSmoothCells(*pair.surface[side], pair.limits[side]))
      for (int i = 0; i < kPlaces * kPlaces; ++i) {
        double x[4];
        x[2 * side] = std::lerp(cell.low[0], cell.high[0], (i % kPlaces + 0.5) / kPlaces);
        x[2 * side + 1] = std::lerp(cell.low[1], cell.high[1], (i / kPlaces + 0.5) / kPlaces);
        away[side] = std::max(away[side], std::fabs(pair.EvalPoint(side, x).DistanceTo(centre_) - radius_));
        if (!(away[0] + away[1] <= pair.resolution)) return false;
      }
  return true;
}

std::unique_ptr<VekWholeBalls> VekWholeBalls::Find(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return nullptr;
  std::unique_ptr<VekWholeBalls> found(new VekWholeBalls);
  Ball* const balls = found->balls_;
  double radii[2];
  for (const int side : {0, 1}) {
    if (!balls[side].FindPoles(pair, side)) return nullptr;
    radii[side] = balls[side].centre.DistanceTo(balls[side].poles[0]);
  }
  if (balls[0].centre.DistanceTo(balls[1].centre) + std::fabs(radii[0] - radii[1]) > pair.resolution) return nullptr;
  found->centre_ = balls[0].centre + (balls[1].centre - balls[0].centre) * 0.5;
  found->radius_ = 0.5 * (radii[0] + radii[1]);
  if (!balls[0].FindSeam(pair, 0) || !balls[1].FindSeam(pair, 1)) return nullptr;
  if (!found->LieOnBall(pair)) return nullptr;
  found->factory_ = pair.factory;
  VekSurLimits limits[2];
  for (const int side : {0, 1}) {
    const Ball& ball = balls[side];
    found->spheres_[side] =
        pair.factory->CreateSphere(VekMathAxis(found->centre_, ball.x, ball.y, ball.z), found->radius_);
    limits[side] = found->spheres_[side]->GetLimits();
  }
  found->exact_ =
      std::make_unique<const VekSurSurPair>(pair.factory, pair.configuration.Get(), found->spheres_, limits);
  return found;
}

VekWholeBalls::~VekWholeBalls() {
  exact_.reset();
  for (VekSurface* const sphere : spheres_)
    if (sphere) factory_->Remove(sphere);
}

std::unique_ptr<VekSurSurResultCurve> VekWholeBalls::MakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                               const VekSharedBall::Edge& edge,
                                                               const VekMathPoint& inside) const {
  const auto evaluate = [&](double angle) {
    return edge.ring.centre + edge.ring.first * std::cos(angle) + edge.ring.second * std::sin(angle);
  };
  const VekMathPoint ends[2] = {evaluate(edge.start), evaluate(edge.end)},
                     middle = evaluate(0.5 * (edge.start + edge.end));
  // All edges run along seams.
  const auto getWayFromSeam = [&](int side) {
    const VekMathVector away = middle - centre_;
    return away * balls_[side].x > 0 ? std::fabs(away * balls_[side].y) : HUGE_VAL;
  };
  const double ways[2] = {getWayFromSeam(0), getWayFromSeam(1)};
  const int own = ways[0] <= ways[1] ? 0 : 1;
  const auto find = [&](int side, const VekMathPoint& place, double* x) {
    VekSurParam at;
    if (!pair->surface[side]->InvertPoint(place, pair->limits[side], at)) return false;
    at.GetParams(x[2 * side], x[2 * side + 1]);
    return true;
  };
  double x[4], beside[4];
  for (const int side : {0, 1}) {
    if (!find(side, middle, x) || !find(side, inside, beside)) return nullptr;
    constexpr double kBesideSeam = 4;  // in resolutions: all that lies on it, of either surface
    const int k = 2 * side + balls_[side].around;
    if (ways[side] > kBesideSeam * pair->resolution) continue;
    const double low = pair->domain.GetMin(k), high = pair->domain.GetMax(k);
    x[k] = high - beside[k] < beside[k] - low ? high : low;
  }
  const int k = 2 * own + balls_[own].around, along = k ^ 1;
  double range[2];
  for (const int end : {0, 1}) {
    const double low = pair->domain.GetMin(along), high = pair->domain.GetMax(along);
    double at[4];
    if (ends[end].DistanceTo(balls_[own].poles[0]) <= pair->resolution)
      range[end] = low;
    else if (ends[end].DistanceTo(balls_[own].poles[1]) <= pair->resolution)
      range[end] = high;
    else if (find(own, ends[end], at))
      range[end] = at[along];
    else
      return nullptr;
  }
  constexpr double kApart = 2;  // in resolutions: a border has no gaps
  std::unique_ptr<VekSurSurResultCurve> curve =
      VekFollowLine(pair, k, x, VekMathInterval(std::min(range[0], range[1]), std::max(range[0], range[1])),
                    VekIntersectionSurSurGen::CurveOnBorder, nullptr, kApart);
  if (!curve) return nullptr;
  if (range[0] > range[1]) curve->Reverse();
  double reached[2][4];
  curve->GetExtremities(reached[0], reached[1]);
  constexpr double kArrived = 4;  // in resolutions
  for (const int end : {0, 1})
    if (pair->EvalPoint(own, reached[end]).DistanceTo(ends[end]) > kArrived * pair->resolution) return nullptr;
  return curve;
}
