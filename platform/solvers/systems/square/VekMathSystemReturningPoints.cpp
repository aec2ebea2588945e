/*
 * Evaluates the four equations for points where an intersection curve turns back against a slanted
 * parameter direction. Both surfaces are evaluated with derivatives, and the same jets then give
 * the values and, if asked for, the Jacobian.
 */
#include "VekMathSystemReturningPoints.h"

#include "VekMathConstants.h"
#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSurfaceJet.h"

VekMathSystemReturningPoints::VekMathSystemReturningPoints(VekSoftwareConfiguration* configuration,
                                                           const VekTolerance& tolerance,
                                                           const VekMathFunctionXY* const* fun1,
                                                           const VekMathFunctionXY* const* fun2,
                                                           const VekMathAttrList* attributes)
    : VekMathSystemTwoSurfaces(configuration, tolerance, fun1, fun2, attributes) {}

const char* VekMathSystemReturningPoints::IsA() const { return "VekMathSystemReturningPoints"; }
void VekMathSystemReturningPoints::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  // A fixed slant that no ordinary parameterisation favours: along it an inner loop turns back at least twice.
  constexpr double slant = 5 / (VekPI * VekPI);
  // An incomplete system leaves f and J untouched.
  if (!complete_) return;
  VekMathSurfaceJet a, b;
  a.Evaluate(first_, x[0], x[1]);
  b.Evaluate(second_, x[2], x[3]);
  // Su + c Sv with c about 0.507; its du and dv are derivatives in u1 and v1.
  VekMathVectorJet across = a.Along(1, slant);
  across.MakeUnit();
  for (int i = 0; i < 3; ++i) f[i] = a.P[i] - b.P[i];
  // Zero when the slanted direction, tangent to the first surface, also lies in the tangent plane
  // of the second.
  f[3] = VekMathDot3(b.normal.x, across.x);
  if (!J) return;
  for (int i = 0; i < 3; ++i) {
    J->SetCoef(i, 0, a.Su[i]);
    J->SetCoef(i, 1, a.Sv[i]);
    J->SetCoef(i, 2, -b.Su[i]);
    J->SetCoef(i, 3, -b.Sv[i]);
  }
  // The direction depends on (u1, v1) only and the normal on (u2, v2) only, so each entry has a
  // single product term.
  J->SetCoef(3, 0, VekMathDot3(b.normal.x, across.du));
  J->SetCoef(3, 1, VekMathDot3(b.normal.x, across.dv));
  J->SetCoef(3, 2, VekMathDot3(b.normal.du, across.x));
  J->SetCoef(3, 3, VekMathDot3(b.normal.dv, across.x));
}
