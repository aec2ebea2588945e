/*
 * Stores two surfaces as coordinate triples and reduces the separate value and Jacobian calls to
 * the combined Eval of the subclass.
 */
#include "VekMathSystemTwoSurfaces.h"

#include "VekOzmnull.h"

VekMathSystemTwoSurfaces::VekMathSystemTwoSurfaces(VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance, const VekMathFunctionXY* const* fun1,
                                                   const VekMathFunctionXY* const* fun2,
                                                   const VekMathAttrList* attributes)
    : VekMathSystem(configuration, tolerance, 4, attributes) {
  for (int i = 0; i < 3; ++i) {
    first_[i] = fun1 ? fun1[i] : nullptr;
    second_[i] = fun2 ? fun2[i] : nullptr;
    // A null triple counts as three null functions, and an earlier false is kept.
    complete_ = complete_ && first_[i] && second_[i];
  }
  if (!complete_) VekOzmnull();
}

void VekMathSystemTwoSurfaces::Eval(const double* x, double* f) { Eval(x, f, nullptr); }
void VekMathSystemTwoSurfaces::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  // Scratch for the four values that Eval writes along with J.
  double f[4];
  Eval(x, f, J);
}
