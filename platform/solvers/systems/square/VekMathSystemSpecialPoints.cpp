/*
 * Evaluates the four equations for points of two surfaces that share a normal line. One jet per
 * surface supplies positions, unit tangents and the normal, from which each pass of the loop fills
 * two equations and their Jacobian rows.
 */
#include "VekMathSystemSpecialPoints.h"

#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSurfaceJet.h"

VekMathSystemSpecialPoints::VekMathSystemSpecialPoints(VekSoftwareConfiguration* configuration,
                                                       const VekTolerance& tolerance,
                                                       const VekMathFunctionXY* const* fun1,
                                                       const VekMathFunctionXY* const* fun2,
                                                       const VekMathAttrList* attributes)
    : VekMathSystemTwoSurfaces(configuration, tolerance, fun1, fun2, attributes) {}

const char* VekMathSystemSpecialPoints::IsA() const { return "VekMathSystemSpecialPoints"; }
void VekMathSystemSpecialPoints::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!complete_) return;
  VekMathSurfaceJet a, b;
  a.Evaluate(first_, x[0], x[1]);
  b.Evaluate(second_, x[2], x[3]);
  double gap[3];
  for (int i = 0; i < 3; ++i) gap[i] = a.P[i] - b.P[i];
  const VekMathVectorJet* const tangents1[2] = {&a.tangentU, &a.tangentV};
  const VekMathVectorJet* const tangents2[2] = {&b.tangentU, &b.tangentV};
  for (int i = 0; i < 2; ++i) {
    // The gap is perpendicular to the first surface, or zero at a contact.
    f[i] = VekMathDot3(gap, tangents1[i]->x);
    // With N1 perpendicular to both tangents of the second surface, the two normals are parallel.
    f[2 + i] = VekMathDot3(a.normal.x, tangents2[i]->x);
    // Not a return: the second pass still has f[1] and f[3] to fill.
    if (!J) continue;
    J->SetCoef(i, 0, VekMathDot3(a.Su, tangents1[i]->x) + VekMathDot3(gap, tangents1[i]->du));
    J->SetCoef(i, 1, VekMathDot3(a.Sv, tangents1[i]->x) + VekMathDot3(gap, tangents1[i]->dv));
    // Only P2 moves with u2, and it enters the gap with a minus sign.
    J->SetCoef(i, 2, -VekMathDot3(b.Su, tangents1[i]->x));
    J->SetCoef(i, 3, -VekMathDot3(b.Sv, tangents1[i]->x));
    // Here the roles split: N1 varies with (u1, v1), the tangents of the second surface with (u2,
    // v2).
    J->SetCoef(2 + i, 0, VekMathDot3(a.normal.du, tangents2[i]->x));
    J->SetCoef(2 + i, 1, VekMathDot3(a.normal.dv, tangents2[i]->x));
    J->SetCoef(2 + i, 2, VekMathDot3(a.normal.x, tangents2[i]->du));
    J->SetCoef(2 + i, 3, VekMathDot3(a.normal.x, tangents2[i]->dv));
  }
}
