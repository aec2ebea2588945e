/*
 * Recognises two surfaces that are the same ball and turns edges on it into curves on both. Find
 * reads each ball from its poles or its exact formula, compares the two, checks the surfaces
 * against the mean ball and makes two exact spheres with one centre and radius. MakeCurve takes an
 * edge back to the given surfaces: it looks up the border on which the edge runs and the range
 * along it, and follows that line. A place `x` holds four parameters: 0 and 1 belong to side 0, 2
 * and 3 to side 1.
 */
#include "VekWholeBalls.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "VekBallMap.h"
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
  // Flipping the lowest bit leads to the other unknown of the same surface: on side 1 with
  // `around` 0, k is 2 and `up` is 3. The parameters of the other side are not written.
  const int k = 2 * side + around, up = k ^ 1;
  x[k] = std::lerp(pair.domain.GetMin(k), pair.domain.GetMax(k), share);
  x[up] = std::lerp(pair.domain.GetMin(up), pair.domain.GetMax(up), height);
  return pair.EvalPoint(side, x);
}

}  // namespace

// Leaves the poles unset, so code that reads them must ask for isExact first, as FindRange does.
bool VekWholeBalls::Ball::ReadExact(const VekSurSurPair& pair, int side) {
  const std::optional<VekBallMap> map = VekBallMap::Find(pair, side);
  if (!map) return false;
  around = map->order[0], centre = map->centre, radius = map->radius, x = map->x, y = map->y, z = map->z;
  for (const int d : {0, 1}) {
    const int k = 2 * side + map->order[d];
    low[d] = map->maps[d].ToNatural(pair.domain.GetMin(k)), high[d] = map->maps[d].ToNatural(pair.domain.GetMax(k));
    // An angle may fall while its unknown grows, and then the limits come out in reverse.
    if (low[d] > high[d]) std::swap(low[d], high[d]);
  }
  isExact = true;
  // Left-handed axes, an angle that runs against its unknown, and v going round instead of u each
  // turn the normal over, so two of them cancel out.
  isUpright = ((x ^ y) * z * map->maps[0].unit * map->maps[1].unit > 0) == (around == 0);
  return true;
}

bool VekWholeBalls::Ball::FindPoles(const VekSurSurPair& pair, int side) {
  const VekSurfaceFeatures& features = pair.features[side];
  // A whole ball is closed in one unknown and shrinks to a pole at both ends of the other.
  const auto goesRound = [&](int k) {
    return features.IsClosed(k) && features.IsPole(1 - k, false) && features.IsPole(1 - k, true);
  };
  around = goesRound(0) ? 0 : 1;
  if (!goesRound(around)) return false;
  double x[4];
  for (const int end : {0, 1}) poles[end] = EvalAt(pair, side, around, 0, end, x);
  centre = poles[0] + (poles[1] - poles[0]) * 0.5, radius = centre.DistanceTo(poles[0]);
  return true;
}

bool VekWholeBalls::Ball::FindSeam(const VekSurSurPair& pair, int side) {
  double at[4];
  const auto getWay = [&](double share, double height) {
    return EvalAt(pair, side, around, share, height, at) - centre;
  };
  z = poles[1] - centre, x = getWay(0, 0.5);
  // The test is put this way round so that a norm that is not a number fails, too. A vector this
  // short gives no direction.
  if (!(z.Norm() > pair.resolution)) return false;
  // Only the part at right angles to z is kept, as the middle of the seam need not lie on the
  // equator.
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
    // This adds the signed angle from a to b about z, taken between their projections onto the
    // plane of the equator.
    turn += std::atan2((a ^ b) * z, a * b - (a * z) * (b * z));
  }
  // A full way round adds up to about 6.28 or -6.28, while one that leads there and back adds up
  // to about 0.
  if (std::fabs(std::fabs(turn) - Vek2PI) > 1) return false;  // a surface that leads there and back is closed, too
  // getWay leaves the parameters of this place in `at`, where the derivatives are taken next, so
  // no other call of it may come between.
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
        // The samples lie at 0.1, 0.3, 0.5, 0.7 and 0.9 of the cell each way, and so not on its
        // borders.
        x[2 * side] = std::lerp(cell.low[0], cell.high[0], (i % kPlaces + 0.5) / kPlaces);
        x[2 * side + 1] = std::lerp(cell.low[1], cell.high[1], (i / kPlaces + 0.5) / kPlaces);
        away[side] = std::max(away[side], std::fabs(pair.EvalPoint(side, x).DistanceTo(centre_) - radius_));
        // Where one surface is off the ball by one amount and the other by another, the gap
        // between them can reach the sum, so the sum of both worst cases has to keep within the
        // resolution.
        if (!(away[0] + away[1] <= pair.resolution)) return false;
      }
  return true;
}

std::unique_ptr<VekWholeBalls> VekWholeBalls::Find(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return nullptr;
  std::unique_ptr<VekWholeBalls> found(new VekWholeBalls);
  Ball* const balls = found->balls_;
  // Poles are tried first, so a whole ball is measured by its shape, whatever its formula. Only a
  // surface without them has to be exact.
  for (const int side : {0, 1})
    if (!balls[side].FindPoles(pair, side) && !balls[side].ReadExact(pair, side)) return nullptr;
  // Two balls are nowhere further apart than the distance of their centres plus the difference of
  // their radii: 0.3 and 0.5 of the resolution make 0.8 and pass.
  if (balls[0].centre.DistanceTo(balls[1].centre) + std::fabs(balls[0].radius - balls[1].radius) > pair.resolution)
    return nullptr;
  found->centre_ = balls[0].centre + (balls[1].centre - balls[0].centre) * 0.5;
  found->radius_ = 0.5 * (balls[0].radius + balls[1].radius);
  for (const int side : {0, 1})
    if (!balls[side].isExact && !balls[side].FindSeam(pair, side)) return nullptr;
  if (!found->LieOnBall(pair)) return nullptr;
  // This is set before the first sphere is made, as the destructor removes the spheres through it.
  found->factory_ = pair.factory;
  VekSurLimits limits[2];
  for (const int side : {0, 1}) {
    const Ball& ball = balls[side];
    found->spheres_[side] =
        pair.factory->CreateSphere(VekMathAxis(found->centre_, ball.x, ball.y, ball.z), found->radius_, ball.low[0],
                                   ball.high[0], ball.low[1], ball.high[1]);
    limits[side] = found->spheres_[side]->GetLimits();
  }
  found->exact_ =
      std::make_unique<const VekSurSurPair>(pair.factory, pair.configuration.Get(), found->spheres_, limits);
  return found;
}

VekWholeBalls::~VekWholeBalls() {
  // The pair was built on the spheres, so it goes before they are removed.
  exact_.reset();
  for (VekSurface* const sphere : spheres_)
    if (sphere) factory_->Remove(sphere);
}

static VekMathPoint EvalAt(const VekSharedBall::Edge& edge, double share) {
  const double angle = std::lerp(edge.start, edge.end, share);
  return edge.ring.centre + edge.ring.first * std::cos(angle) + edge.ring.second * std::sin(angle);
}

// Writes only the two parameters of the given side, so that calls for both sides can fill one `x`.
static bool Invert(const VekSurSurPair& pair, int side, const VekMathPoint& place, double* x) {
  VekSurParam at;
  if (!pair.surface[side]->InvertPoint(place, pair.limits[side], at)) return false;
  at.GetParams(x[2 * side], x[2 * side + 1]);
  return true;
}

VekWholeBalls::Border VekWholeBalls::FindBorder(const VekSurSurPair& pair, int side,
                                                const VekSharedBall::Edge& edge) const {
  Border nearest{2 * side + balls_[side].around, 0, HUGE_VAL};
  double x[2][4];
  // A single place might lie near a border that the edge merely crosses, so the worse of two
  // places counts.
  const VekMathPoint places[2] = {EvalAt(edge, 0.5), EvalAt(edge, 0.3)};
  if (!Invert(pair, side, places[0], x[0]) || !Invert(pair, side, places[1], x[1])) return nearest;
  for (int k = 2 * side; k < 2 * side + 2; ++k)
    for (const double border : {pair.domain.GetMin(k), pair.domain.GetMax(k)}) {
      double away = 0;
      for (const int i : {0, 1}) {
        const double given = std::exchange(x[i][k], border);
        away = std::max(away, pair.EvalPoint(side, x[i]).DistanceTo(places[i]));
        x[i][k] = given;
      }
      // Both ends of a closed unknown are the same line in space, so it means nothing which of
      // them wins here. MakeCurve chooses between them by `inside`.
      if (away < nearest.away) nearest = {k, border, away};
    }
  return nearest;
}

// Where an edge that runs on a border begins and ends there, by the unknown along it.
bool VekWholeBalls::FindRange(const VekSurSurPair& pair, int k, const VekSharedBall::Edge& edge,
                              double range[2]) const {
  const int side = k / 2, along = k ^ 1;
  const Ball& ball = balls_[side];
  const double low = pair.domain.GetMin(along), high = pair.domain.GetMax(along);
  double x[4], middle[4];
  if (!Invert(pair, side, EvalAt(edge, 0.5), middle)) return false;
  for (const int end : {0, 1}) {
    const VekMathPoint place = EvalAt(edge, end);
    if (ball.isExact) {  // its angles grow evenly; an end on the seam has two
      // The end is extrapolated from the middle and the quarter next to it: with 1.0 in the middle
      // and 0.6 at the first quarter, the edge begins at 2 * 0.6 - 1.0 = 0.2.
      if (!Invert(pair, side, EvalAt(edge, end ? 0.75 : 0.25), x)) return false;
      range[end] = std::clamp(2 * x[along] - middle[along], low, high);
    } else if (place.DistanceTo(ball.poles[0]) <= pair.resolution) {
      range[end] = low;
    } else if (place.DistanceTo(ball.poles[1]) <= pair.resolution) {
      range[end] = high;
    } else if (Invert(pair, side, place, x)) {
      range[end] = x[along];
    } else {
      return false;
    }
  }
  return true;
}

std::unique_ptr<VekSurSurResultCurve> VekWholeBalls::MakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                               const VekSharedBall::Edge& edge,
                                                               const VekMathPoint& inside) const {
  const Border borders[2] = {FindBorder(*pair, 0, edge), FindBorder(*pair, 1, edge)};
  // The surface whose border lies closer to the edge leads, and the first one does so in a tie.
  const int own = borders[0].away <= borders[1].away ? 0 : 1;
  double x[4], beside[4];
  for (const int side : {0, 1}) {
    if (!Invert(*pair, side, EvalAt(edge, 0.5), x) || !Invert(*pair, side, inside, beside)) return nullptr;
    constexpr double kBesideSeam = 4;  // in resolutions: all that lies on it, of either surface
    const auto [k, value, away] = borders[side];
    // Where the edge does not run on a border of this surface, the parameters found by inversion
    // stay.
    if (away > kBesideSeam * pair->resolution) continue;
    const double low = pair->domain.GetMin(k), high = pair->domain.GetMax(k);
    // At a seam, the end nearer to `inside` is taken: between 0 and 6.28, a place at 6.0 gives
    // 0.28 < 6.0 and so the high end.
    x[k] = !pair->features[side].IsClosed(k % 2) ? value : high - beside[k] < beside[k] - low ? high : low;
  }
  double range[2];
  if (!FindRange(*pair, borders[own].k, edge, range)) return nullptr;
  constexpr double kApart = 2;  // in resolutions: a border has no gaps
  std::unique_ptr<VekSurSurResultCurve> curve = VekFollowLine(
      pair, borders[own].k, x, VekMathInterval(std::min(range[0], range[1]), std::max(range[0], range[1])),
      VekIntersectionSurSurGen::CurveOnBorder, nullptr, kApart);
  if (!curve) return nullptr;
  // The interval had to be put in rising order, so an edge that runs downwards gets its direction
  // back here.
  if (range[0] > range[1]) curve->Reverse();
  double reached[2][4];
  curve->GetExtremities(reached[0], reached[1]);
  constexpr double kArrived = 4;  // in resolutions
  // The curve must begin and end where the edge does, which also shows up a line that was lost on
  // the way.
  for (const int end : {0, 1})
    if (pair->EvalPoint(own, reached[end]).DistanceTo(EvalAt(edge, end)) > kArrived * pair->resolution) return nullptr;
  return curve;
}
