/*
 * Evaluates two equations, with their first derivatives by t and s, whose common zeros are where
 * the projection of a curve crosses a curve in the surface's parameters. A request goes through
 * EvalPlace, which gathers positions and derivatives at (t, s), and then through the virtual
 * Compute, which forms one equation with its derivatives. The variant along a direction replaces
 * Compute and uses two fixed axes instead of the surface's own derivatives.
 */
#include "VekSystemProjCrvPCrv.h"

#include <algorithm>
#include <cmath>

#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekTolerance.h"

VekSystemProjCrvPCrv::VekSystemProjCrvPCrv(VekSoftwareConfiguration* configuration,
                                           const VekMathFunctionXY* const surface[3],
                                           const VekMathFunctionX* const curve[3],
                                           const VekMathFunctionX* const image[2], const VekTolerance& tolerance)
    : VekMathSystemXY(configuration, tolerance) {
  std::copy_n(surface, 3, surface_), std::copy_n(curve, 3, curve_), std::copy_n(image, 2, image_);
  if (VekTolerance_IsScaleNeeded(tolerance)) SetScaleOption(VekMathAttrScaleOption(1, 1));
}

VekSystemProjCrvPCrv::Place VekSystemProjCrvPCrv::EvalPlace(double t, double s) const {
  Place at;
  double uv[2];
  for (const int k : {0, 1}) uv[k] = image_[k]->Eval(s), at.along[k] = image_[k]->EvalFirstDeriv(s);
  for (int c = 0; c < 3; ++c) {
    double value;
    surface_[c]->Eval(uv[0], uv[1], VekEvalUpToSecond, &value, &at.s[0][c], &at.s[1][c], &at.s[2][c], &at.s[3][c],
                      &at.s[4][c]);
    at.gap[c] = value - curve_[c]->Eval(t);
    at.tangent[c] = curve_[c]->EvalFirstDeriv(t);
  }
  return at;
}

void VekSystemProjCrvPCrv::Compute(const Place& at, int equation, double out[3]) const {
  const VekMathVector& own = at.s[equation];
  out[0] = at.gap * own;
  out[1] = -(at.tangent * own);
  // Both factors of gap * own vary with s. The second derivatives of own sit at 2 and 3 (uu, uv)
  // for equation 0 and at 3 and 4 (uv, vv) for equation 1.
  out[2] = at.gap * (at.along[0] * at.s[2 + equation] + at.along[1] * at.s[3 + equation]) +
           (at.along[0] * at.s[0] + at.along[1] * at.s[1]) * own;
}

VekSystemProjDirCrvPCrv::VekSystemProjDirCrvPCrv(VekSoftwareConfiguration* configuration,
                                                 const VekMathFunctionXY* const surface[3],
                                                 const VekMathFunctionX* const curve[3],
                                                 const VekMathFunctionX* const image[2], const VekMathVector& direction,
                                                 const VekTolerance& tolerance)
    : VekSystemProjCrvPCrv(configuration, surface, curve, image, tolerance) {
  VekBuildDirectionFrame(direction, across_);
}

void VekSystemProjDirCrvPCrv::Compute(const Place& at, int equation, double out[3]) const {
  const VekMathVector& own = across_[equation];
  out[0] = at.gap * own;
  out[1] = -(at.tangent * own);
  // The axes do not depend on s, so the gap alone contributes and no second derivative is needed.
  out[2] = (at.along[0] * at.s[0] + at.along[1] * at.s[1]) * own;
}

void VekBuildDirectionFrame(const VekMathVector& direction, VekMathVector across[2]) {
  // The axis after the largest component cannot be parallel to a direction that is not null, so
  // the cross product does not vanish. For (0, 0, 2), largest is 2, beside is (1, 0, 0), and the
  // frame is (0, -1, 0) and (1, 0, 0).
  int largest = 0;
  for (int c = 1; c < 3; ++c)
    if (std::fabs(direction[c]) > std::fabs(direction[largest])) largest = c;
  VekMathVector beside(0, 0, 0);
  beside[(largest + 1) % 3] = 1;
  across[0] = beside ^ direction;
  across[0].Normalize();
  across[1] = direction ^ across[0];
  across[1].Normalize();
}
