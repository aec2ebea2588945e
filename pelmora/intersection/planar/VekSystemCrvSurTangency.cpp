/*
 * Sets up three equations in the surface parameters x[0], x[1] and the curve parameter x[2]. At a
 * solution the curve runs parallel to the tangent plane, and the difference between the two points
 * is perpendicular to the surface. The points need not coincide: the plane z = 0 and the curve (t,
 * 0, t^2 + 1) solve it at the origin with a gap of 1.
 */
#include "pelmora/intersection/VekSystemCrvSurTangency.h"

#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"

VekSystemCrvSurTangency::VekSystemCrvSurTangency(VekSoftwareConfiguration* configuration,
                                                 const VekMathFunctionXY* surfaceX, const VekMathFunctionXY* surfaceY,
                                                 const VekMathFunctionXY* surfaceZ, const VekMathFunctionX* curveX,
                                                 const VekMathFunctionX* curveY, const VekMathFunctionX* curveZ,
                                                 const VekTolerance& tolerance, const VekMathAttrList* attributes)
    : VekMathSystem(configuration, tolerance, 3, attributes),
      surface_{surfaceX, surfaceY, surfaceZ},
      curve_{curveX, curveY, curveZ} {
  // One absent function makes the whole system incomplete.
  for (int i = 0; i < 3; ++i) complete_ &= surface_[i] && curve_[i];
  if (!complete_) VekOzmnull();
}

void VekSystemCrvSurTangency::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

void VekSystemCrvSurTangency::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  // The equations already contain first derivatives, so their Jacobian needs second ones.
  const int options = J ? VekEvalUpToSecond : VekEvalUpToFirst;
  VekMathVector s, u, v, uu, uv, vv, c, t, tt;
  for (int i = 0; i < 3; ++i) {
    surface_[i]->Eval(x[0], x[1], options, &s[i], &u[i], &v[i], &uu[i], &uv[i], &vv[i]);
    curve_[i]->Eval(x[2], options, &c[i], &t[i], &tt[i]);
  }
  const VekMathVector d = s - c, normal = u ^ v;
  f[0] = normal * t, f[1] = d * u, f[2] = d * v;
  if (!J) return;
  // Product rule, by columns u, v and t; d falls with the curve point, hence the minus signs.
  const double rows[3][3] = {{((uu ^ v) + (u ^ uv)) * t, ((uv ^ v) + (u ^ vv)) * t, normal * tt},
                             {u * u + d * uu, u * v + d * uv, -(t * u)},
                             {u * v + d * uv, v * v + d * vv, -(t * v)}};
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 3; ++k) J->SetCoef(i, k, rows[i][k]);
}
