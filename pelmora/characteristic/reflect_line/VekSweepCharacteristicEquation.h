#pragma once

#include "VekMathImplicitSystem.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekMathFunctionXY;

// The velocity of a surface: it moves, turns about an axis through the origin, or shrinks towards a point.
struct VekSurfaceMotion {
  VekMathVector velocity;  // of the origin
  VekMathVector turn = {};
  double shrinking = 0;  // so many times the distance from the origin is lost at once

  VekMathVector At(const VekMathVector& place) const { return velocity + (turn ^ place) - shrinking * place; }
};

// Where the velocity W of a surface in motion is tangent to it, to be marched: n * W = cos(angle) |n| |W| with the
// normal n, and an angle that is a right one but for what was rounded. Silhouettes are such lines: in parallel light
// the surface moves along it, and seen from an eye it shrinks towards that.
//
// The equation is given in parts of one speed for the whole surface: so it has slopes where nothing moves, too. It also
// vanishes along folds, where the unit normal leaps to the other side, and has slopes there.
//
// Borrows the coordinate functions.
class VekSweepCharacteristicEquation : public VekMathImplicitSystem {
 public:
  // The domain is uMin, uMax, vMin, vMax. `area`: of the surface by one unit of u and v.
  VekSweepCharacteristicEquation(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const xyz[3],
                                 const VekSurfaceMotion& motion, double angle, const double domain[4], double area,
                                 const VekTolerance& tolerance);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const VekMathFunctionXY* const xyz_[3];
  const VekSurfaceMotion motion_;
  const double cosine_, least_;  // areas below the latter are those of folds
  double speed_ = 0;
};
