/*
 * Describes the feet of a curve on a surface as zeros of two equations in three unknowns: x[0] is
 * the parameter of the curve, x[1] and x[2] are u and v. One equation fewer than unknowns leaves
 * lines of solutions to be traced. Evaluate collects the derivatives of both partners, from which
 * Eval builds the equations and their Jacobian.
 */
#include "pelmora/intersection/VekCrvSurImplicitSystem.h"

#include "VekCrvSurPlace.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekReportIf.h"

VekCrvSurImplicitSystem::VekCrvSurImplicitSystem(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x,
                                                 const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                 const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                 const VekMathFunctionXY* Z, const VekTolerance& tolerance,
                                                 const VekMathAttrList* attributes)
    : VekMathImplicitSystem(configuration, 3, tolerance, attributes), curve_{x, y, z}, surface_{X, Y, Z} {}

void VekCrvSurImplicitSystem::Evaluate(const double* x, bool withSecond, Place& place) const {
  // With 3, bend, suu, suv and svv are not asked for: callers that read them must pass withSecond.
  const int orders = withSecond ? 7 : 3;
  for (int c = 0; c < 3; ++c) {
    if (VekReportIf(!curve_[c] || !surface_[c])) return;
    double on = 0, at = 0;
    curve_[c]->Eval(x[0], orders, &on, &place.along[c], &place.bend[c]);
    surface_[c]->Eval(x[1], x[2], orders, &at, &place.su[c], &place.sv[c], &place.suu[c], &place.suv[c], &place.svv[c]);
    place.gap[c] = on - at;
  }
}

void VekCrvSurImplicitSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  Place p;
  Evaluate(x, J != nullptr, p);
  f[0] = p.gap * p.su, f[1] = p.gap * p.sv;
  if (!J) return;
  // The gap is curve minus surface: it changes by along with w, but by -su and -sv with u and v,
  // hence the subtracted products.
  const double rows[2][3] = {{p.along * p.su, p.gap * p.suu - p.su * p.su, p.gap * p.suv - p.su * p.sv},
                             {p.along * p.sv, p.gap * p.suv - p.su * p.sv, p.gap * p.svv - p.sv * p.sv}};
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 3; ++k) J->SetCoef(i, k, rows[i][k]);
}

void VekCrvSurImplicitSystem::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  double f[2];
  Eval(x, f, J);
}
