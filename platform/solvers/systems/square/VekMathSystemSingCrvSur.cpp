/*
 * Evaluates three equations that find where a curve is parallel to a surface at the foot of its
 * perpendicular. The three-argument Eval does the work from one evaluation of curve and surface;
 * the other two entry points forward to it, one without a Jacobian, the other with scratch values.
 */
#include "VekMathSystemSingCrvSur.h"

#include <algorithm>

#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSurfaceJet.h"
#include "VekOzmnull.h"

VekMathSystemSingCrvSur::VekMathSystemSingCrvSur(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                                 const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                 const VekMathFunctionX* z, const VekMathFunctionXY* X,
                                                 const VekMathFunctionXY* Y, const VekMathFunctionXY* Z,
                                                 const VekMathAttrList* attributes)
    : VekMathSystem(configuration, tolerance, 3, attributes), curve_{x, y, z}, surface_{X, Y, Z} {
  // Eval tests this flag before it touches a function, so one null pointer makes it return with
  // its outputs unchanged.
  complete_ = x && y && z && X && Y && Z;
  if (!complete_) VekOzmnull();
}

const char* VekMathSystemSingCrvSur::IsA() const { return "VekMathSystemSingCrvSur"; }
void VekMathSystemSingCrvSur::Eval(const double* x, double* f) { Eval(x, f, nullptr); }
void VekMathSystemSingCrvSur::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  double f[4];
  Eval(x, f, J);
}

void VekMathSystemSingCrvSur::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!complete_) return;
  double C[3];
  VekMathVectorJet tangent = {};  // its derivative lies in du
  for (int i = 0; i < 3; ++i) curve_[i]->Eval(x[0], VekEvalUpToSecond, &C[i], &tangent.x[i], &tangent.du[i]);
  double speed[3];
  // Kept before MakeUnit: the gap changes with t by the full C', while the third equation uses the
  // unit tangent.
  std::copy_n(tangent.x, 3, speed);
  tangent.MakeUnit();
  VekMathSurfaceJet surface;
  surface.Evaluate(surface_, x[1], x[2]);
  double gap[3];
  for (int i = 0; i < 3; ++i) gap[i] = C[i] - surface.P[i];
  const VekMathVectorJet* const tangents[2] = {&surface.tangentU, &surface.tangentV};
  // Both zero when the gap is perpendicular to the surface, so S is the foot point of C.
  for (int i = 0; i < 2; ++i) f[i] = VekMathDot3(gap, tangents[i]->x);
  f[2] = VekMathDot3(tangent.x, surface.normal.x);
  if (!J) return;
  for (int i = 0; i < 2; ++i) {
    // The surface tangents do not depend on t, so only the gap contributes.
    J->SetCoef(i, 0, VekMathDot3(speed, tangents[i]->x));
    // Product rule: the tangent turns with u, and the gap changes by -Su.
    J->SetCoef(i, 1, VekMathDot3(gap, tangents[i]->du) - VekMathDot3(surface.Su, tangents[i]->x));
    J->SetCoef(i, 2, VekMathDot3(gap, tangents[i]->dv) - VekMathDot3(surface.Sv, tangents[i]->x));
  }
  J->SetCoef(2, 0, VekMathDot3(tangent.du, surface.normal.x));
  J->SetCoef(2, 1, VekMathDot3(tangent.x, surface.normal.du));
  J->SetCoef(2, 2, VekMathDot3(tangent.x, surface.normal.dv));
}
