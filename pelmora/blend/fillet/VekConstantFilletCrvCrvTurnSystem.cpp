/*
 * Places a ball on the first curve at t1, its centre in the plane of the tangent and the chord,
 * and measures how far it is from touching the second curve at t2. Eval yields the centre, both
 * residuals and their first derivatives in one pass.
 */
#include "VekConstantFilletCrvCrvTurnSystem.h"

#include <algorithm>
#include <limits>

namespace {
struct Place {
  VekMathVector point, speed, tangent, turn;  // `turn`: the derivative of the unit tangent
  Place(const VekBlendSide& curve, double t) {
    VekMathVector c[4];
    curve.EvalCurve(t, c);
    const double length = c[1].Norm();
    point = c[0], speed = c[1], tangent = c[1] / length;
    turn = (c[2] - tangent * (tangent * c[2])) / length;
  }
};
}  // namespace

VekConstantFilletCrvCrvTurnSystem::Values VekConstantFilletCrvCrvTurnSystem::Eval(double t1, double t2) const {
  const Place a(first_, t1), b(second_, t2);
  const VekMathVector chord = b.point - a.point, across = chord - a.tangent * (chord * a.tangent);
  // By t1 the chord itself changes along the first tangent, which drops out here, so just the turn
  // of that tangent is left.
  const VekMathVector changes[2] = {-(a.turn * (chord * a.tangent) + a.tangent * (chord * a.turn)),
                                    b.speed - a.tangent * (b.speed * a.tangent)};
  // Where a contact lies on the tangent at the other one, there is no ball.
  const double length = std::max(across.Norm(), std::numeric_limits<double>::min());
  const VekMathVector up = across / length;
  Values values;
  values.centre = a.point + up * radius_;
  const VekMathVector arm = values.centre - b.point;
  // Near a solution g is close to the plain error in length: radius 2 and an arm of 2.1 give (4.41
  // / 2 - 2) / 2 = 0.1025.
  values.f[0] = arm * b.tangent, values.g[0] = (arm.SquareNorm() / radius_ - radius_) / 2;
  for (int k = 0; k < 2; ++k) {
    VekMathVector change = (changes[k] - up * (up * changes[k])) * (radius_ / length);
    change = k == 0 ? change + a.speed : change - b.speed;
    values.f[k + 1] = change * b.tangent + (k == 0 ? 0 : arm * b.turn);
    values.g[k + 1] = arm * change / radius_;
  }
  return values;
}
