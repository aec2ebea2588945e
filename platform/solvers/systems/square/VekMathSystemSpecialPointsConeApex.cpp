/*
 * Finds the apex of a cone once, in the constructor, and then evaluates equations that place it on
 * the second surface and pick the generatrix touching that surface. Eval reads the stored axis and
 * apex, so the cone's functions must not change after construction.
 */
#include "VekMathSystemSpecialPointsConeApex.h"

#include <cmath>

#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSurfaceJet.h"
#include "VekOzmnull.h"

VekMathSystemSpecialPointsConeApex::VekMathSystemSpecialPointsConeApex(
    VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekMathFunctionXY* const* fun1,
    const VekMathFunctionXY* const* fun2, double k, const double* W, const VekMathAttrList* attributes)
    : VekMathSystemTwoSurfaces(configuration, tolerance, fun1, fun2, attributes), unitsPerRadian_(k), axis_{}, apex_{} {
  // Tested after the base has checked the functions; either failure leaves axis and apex at zero.
  if (!W) complete_ = false, VekOzmnull();
  if (!complete_) return;
  const double length = std::sqrt(VekMathDot3(W, W));
  // A zero W gives a zero axis instead of a division by zero.
  for (int i = 0; i < 3; ++i) axis_[i] = length > 0 ? W[i] / length : 0;
  // The radius at (0, 0) is the speed around the axis, and shrinks to nothing along the generatrix.
  VekMathSurfaceJet jet;
  jet.Evaluate(first_, 0, 0);
  const VekMathVectorJet around = jet.Along(1, 0);
  const double radius = unitsPerRadian_ * std::sqrt(VekMathDot3(around.x, around.x));
  // Change of the radius per unit of v, the derivative of |Su| being Suv along the unit tangent.
  const double growth = radius > 0 ? unitsPerRadian_ * VekMathDot3(around.dv, jet.tangentU.x) : 0;
  // Steps to where the radius reaches zero: radius 2 with growth 0.5 gives -4. Without growth the
  // step is 0 and the apex is taken as the point at (0, 0).
  const double way = growth != 0 ? -radius / growth : 0;
  for (int i = 0; i < 3; ++i) apex_[i] = jet.P[i] + way * jet.Sv[i];
}

const char* VekMathSystemSpecialPointsConeApex::IsA() const { return "VekMathSystemSpecialPointsConeApex"; }
void VekMathSystemSpecialPointsConeApex::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!complete_) return;
  VekMathSurfaceJet a, b;
  a.Evaluate(first_, x[0], x[1]);
  b.Evaluate(second_, x[2], x[3]);
  double own[3], gap[3];
  for (int i = 0; i < 3; ++i) {
    own[i] = a.P[i] - apex_[i];
    gap[i] = b.P[i] - apex_[i];
  }
  const VekMathVectorJet* const tangents[2] = {&b.tangentU, &b.tangentV};
  for (int i = 0; i < 2; ++i) f[i] = VekMathDot3(gap, tangents[i]->x);
  // Puts P1 in the plane through the apex across the axis, which meets the cone only at the apex;
  // this fixes v1, and f[3] is left to choose u1.
  f[2] = VekMathDot3(own, axis_);
  f[3] = VekMathDot3(a.tangentV.x, b.normal.x);
  if (!J) return;
  for (int i = 0; i < 2; ++i) {
    // The gap runs from the fixed apex to the second surface, so u1 and v1 have no effect.
    J->SetCoef(i, 0, 0);
    J->SetCoef(i, 1, 0);
    J->SetCoef(i, 2, VekMathDot3(b.Su, tangents[i]->x) + VekMathDot3(gap, tangents[i]->du));
    J->SetCoef(i, 3, VekMathDot3(b.Sv, tangents[i]->x) + VekMathDot3(gap, tangents[i]->dv));
  }
  J->SetCoef(2, 0, VekMathDot3(a.Su, axis_));
  J->SetCoef(2, 1, VekMathDot3(a.Sv, axis_));
  J->SetCoef(2, 2, 0);
  J->SetCoef(2, 3, 0);
  J->SetCoef(3, 0, VekMathDot3(a.tangentV.du, b.normal.x));
  J->SetCoef(3, 1, VekMathDot3(a.tangentV.dv, b.normal.x));
  J->SetCoef(3, 2, VekMathDot3(a.tangentV.x, b.normal.du));
  J->SetCoef(3, 3, VekMathDot3(a.tangentV.x, b.normal.dv));
}
