/*
 * Evaluates a plane once, at the middle of its parameters, and maps space to parameters linearly
 * from there.
 */
#include "VekPlaneSide.h"

#include "VekSurface.h"

VekPlaneSide::VekPlaneSide(const VekBlendSide& side) {
  side.GetSurface()->GetLimits().GetMiddle(originUV[0], originUV[1]);
  const VekBlendContact contact = side.Eval(originUV, false);
  origin = contact.P, du = contact.Pu, dv = contact.Pv, normal = contact.N * side.GetSide();
}

// Each parameter is found alone, thanks to the right angle: with `du` 2 long, 6 along it gives 12
// / 4 = 3.
void VekPlaneSide::Project(const VekMathVector& direction, double* duv) const {
  duv[0] = direction * du / du.SquareNorm(), duv[1] = direction * dv / dv.SquareNorm();
}

void VekPlaneSide::Locate(const VekMathVector& point, double* uv) const {
  Project(point - origin, uv);
  uv[0] += originUV[0], uv[1] += originUV[1];
}
