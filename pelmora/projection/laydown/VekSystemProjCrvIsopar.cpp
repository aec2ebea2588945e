/*
 * Supplies the two equations, and their derivatives, for projecting a curve onto a line of
 * constant parameter of a surface. The unknowns are the surface parameter that still runs, x, and
 * the curve parameter, t; a solver reads values and derivatives through Get.
 */
#include "pelmora/projection/VekSystemProjCrvIsopar.h"

#include <algorithm>

#include "VekGivenArray.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathVector.h"
#include "VekTolerance.h"

VekSystemProjCrvIsopar::VekSystemProjCrvIsopar(VekSoftwareConfiguration* configuration,
                                               const VekMathFunctionXY* const surface[3],
                                               const VekMathFunctionX* const curve[3], int fixed, double value,
                                               const VekTolerance& tolerance)
    : VekMathSystemXY(configuration, tolerance), fixed_(fixed), value_(value) {
  std::copy_n(VekGivenArray(surface), 3, surface_), std::copy_n(VekGivenArray(curve), 3, curve_);
  if (VekTolerance_IsScaleNeeded(tolerance)) SetScaleOption(VekMathAttrScaleOption(1, 1));
}

// The gap from the curve to the surface is orthogonal to both tangents of the surface.
double VekSystemProjCrvIsopar::Get(double x, double t, int equation, int index) const {
  // Index 0 asks for the value, 1 for the derivative by x, 2 for that by t. The gap is left unset
  // for 2, and the tangent is set only then.
  VekMathVector gap, tangent, s[5];  // derivatives by u, v, uu, uv, vv
  for (int c = 0; c < 3; ++c) {
    double value;
    surface_[c]->Eval(fixed_ ? x : value_, fixed_ ? value_ : x, index == 1 ? VekEvalUpToSecond : VekEvalUpToFirst,
                      &value, &s[0][c], &s[1][c], &s[2][c], &s[3][c], &s[4][c]);
    if (index < 2) gap[c] = value - curve_[c]->Eval(t);
    if (index == 2) tangent[c] = curve_[c]->EvalFirstDeriv(t);
  }
  if (index == 0) return gap * s[equation];
  if (index == 2) return -(tangent * s[equation]);
  const int running = 1 - fixed_;
  // Product rule along the running parameter. With v fixed, running is 0, so equation 1 takes
  // s[3], the mixed derivative.
  return gap * s[2 + equation + running] + s[running] * s[equation];
}
