#pragma once

#include "VekHeldEquation.h"
#include "VekUnknownRadius.h"

// The formula of a ball that touches a face at a curve there, and a surface, in (t, u, v, radius): the centres above
// both contacts are one.
struct VekHeldBall {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2];
  VekUnknownRadius radius;

  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const Real part = radius.EvalPart(x[3]);
    VekCoincide(held.P * part + held.N * x[3], other.P * part + other.N * x[3], f);
  }
  template <class Real>
  Real EvalRadius(const Real* x) const {
    return radius.Eval(x[3]);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnCurve(sides[0], x[0]), EvalRadius(x));
  }
};
