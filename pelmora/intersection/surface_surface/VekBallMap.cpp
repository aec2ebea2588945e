/*
 * Recognises surfaces that are parts of a ball and describes them by centre, axes and linear maps
 * from parameters to longitude and latitude. A sphere states these itself; for a surface of
 * revolution they are derived from places and derivatives in the middle of the domain and then
 * checked along the profile.
 */
#include "VekBallMap.h"

#include <cmath>

#include "VekMathConstants.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"

namespace {

VekBallMap ReadSphere(const VekSphere& sphere) {
  VekBallMap ball;
  VekMathAxis axis;
  sphere.GetAxis(axis), axis.GetDirections(ball.x, ball.y, ball.z);
  ball.centre = axis.GetOrigin(), ball.radius = sphere.GetRadius();
  for (const int d : {0, 1}) ball.maps[d] = sphere.GetMap(d + 1), ball.order[d] = d;
  return ball;
}

// Whatever curve the profile is: its places tell.
std::optional<VekBallMap> ReadTurned(const VekRevolutionSurface& turned, const double low[2], const double high[2]) {
  constexpr double kRounding = 1e-10;
  constexpr int kPlaces = 9;
  int patches[2];
  turned.GetNumberOfPatches(patches[0], patches[1]);
  // One linear map has to serve the whole profile, so a profile of several patches is refused.
  if (patches[0] != 1) return std::nullopt;
  const double middle[2] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
  const auto evaluate = [&](double u) { return turned.EvalPoint(turned.CreateParam(u, middle[1])); };

  VekBallMap ball;
  VekMathAxis axis;
  turned.GetAxis(axis);
  ball.z = axis.GetThirdDirection();
  // The centre is as far from two places.
  const VekMathPoint first = evaluate(std::lerp(low[0], high[0], 0.2)), second = evaluate(middle[0]);
  const VekMathVector chord = second - first, between = (first - axis.GetOrigin() + (second - axis.GetOrigin())) * 0.5;
  const double rise = chord * ball.z;
  if (std::fabs(rise) <= kRounding * chord.Norm()) return std::nullopt;
  // The centre lies on the axis where the chord's bisecting plane cuts it. With radius 1 and
  // places at (1, 3) and (0, 4) as distance and height, the chord is (-1, 1) and the mean (0.5,
  // 3.5), so the height is 3 / 1 = 3.
  ball.centre = axis.GetOrigin() + ball.z * (chord * between / rise);
  ball.radius = ball.centre.DistanceTo(second);

  VekMathVector su, sv;
  turned.EvalFirstDeriv(turned.CreateParam(middle[0], middle[1]), su, sv);
  ball.x = second - ball.centre;
  ball.x = ball.x - ball.z * (ball.x * ball.z);
  const double aside = ball.x.Norm();
  if (aside <= kRounding * ball.radius || !(sv.Norm() > 0)) return std::nullopt;
  ball.x.Normalize();
  // Makes longitude grow with v. This must precede y, the sign of the unit and the latitude, which
  // depend on z.
  if (sv * (ball.z ^ ball.x) < 0) ball.z = -ball.z;
  ball.y = ball.z ^ ball.x;
  const double unit = ball.radius / su.Norm() * (su * ball.z > 0 ? 1 : -1),
               latitude = std::atan2((second - ball.centre) * ball.z, aside);
  // Longitude comes from v and latitude from u, the reverse of a sphere's order.
  ball.order[0] = 1, ball.order[1] = 0;
  ball.maps[0].unit = aside / sv.Norm(), ball.maps[0].b = -middle[1] / ball.maps[0].unit;
  // The offset makes the middle of the profile map to its measured latitude; the unit is negative
  // where u runs downwards.
  ball.maps[1].unit = unit, ball.maps[1].b = latitude - middle[0] / unit;

  for (int i = 0; i < kPlaces; ++i) {
    const double u = std::lerp(low[0], high[0], i / (kPlaces - 1.)), angle = ball.maps[1].ToNatural(u);
    const VekMathPoint place = ball.centre + (ball.x * std::cos(angle) + ball.z * std::sin(angle)) * ball.radius;
    // Refuses profiles that are no arc, arcs whose parameter does not run evenly, and those that
    // lead past a pole.
    if (evaluate(u).DistanceTo(place) > kRounding * ball.radius || std::fabs(angle) > VekPIBY2 + kRounding)
      return std::nullopt;
  }
  return ball;
}

}  // namespace

std::optional<VekBallMap> VekBallMap::Find(const VekSurSurPair& pair, int side) {
  const VekSurface* const basic = pair.surface[side]->GetBasicSurface();
  if (basic->IsATypeOf(VekSphere::kType)) return ReadSphere(static_cast<const VekSphere&>(*basic));
  if (!basic->IsATypeOf(VekRevolutionSurface::kType)) return std::nullopt;
  // The derivation above holds for this part of the surface, not for its full extent.
  const double low[2] = {pair.domain.GetMin(2 * side), pair.domain.GetMin(2 * side + 1)},
               high[2] = {pair.domain.GetMax(2 * side), pair.domain.GetMax(2 * side + 1)};
  return ReadTurned(static_cast<const VekRevolutionSurface&>(*basic), low, high);
}
