/*
 * Measures how far a point lies from the surface normals along a line of constant u or v, as the
 * squared cross product of the normal and the gap from surface to point. The result is zero where
 * a normal leads to the point, and its derivative follows from the product rule.
 */
#include "VekEquationsProjPtPointedSur.h"

#include "VekMathFunctionXY.h"
#include "VekMathParts.h"

VekEquationsProjPtPointedSur::VekEquationsProjPtPointedSur(VekSoftwareConfiguration* configuration,
                                                           const VekMathPoint& point, const VekMathFunctionXY* x,
                                                           const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                                           double fixedValue, short side, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 2, 1),
      s_{x, y, z},
      point_(point),
      fixedValue_(fixedValue),
      hasOneU_(side % 2 == 1),
      configuration_(configuration) {
  // The evaluations call all three parts unchecked, so a missing one is replaced by a neutral
  // part. This has to come before the normal is built from them.
  for (const VekMathFunctionXY*& part : s_)
    if (!part) {
      VekOzmnull();
      VekMathGetNeutralPart(part);
    }
  normal_ = VekMathNormal(s_[0], s_[1], s_[2], tolerance, configuration);
}

bool VekEquationsProjPtPointedSur::IsAKindOf(const char* name) const {
  return SameName(name, "VekEquationsProjPtPointedSur") || VekMathBasisFunctionX::IsAKindOf(name);
}

VekMathVector VekEquationsProjPtPointedSur::EvalGap(double u, double v) const {
  return point_ - VekMathPoint(s_[0]->Eval(u, v), s_[1]->Eval(u, v), s_[2]->Eval(u, v));
}

double VekEquationsProjPtPointedSur::Eval(const double& t) const {
  const double u = hasOneU_ ? fixedValue_ : t, v = hasOneU_ ? t : fixedValue_;
  VekMathVector normal;
  normal_.EvalNormal(normal, u, v);
  // The gap (3, 0, 4) and the normal (0, 0, 1) have the cross product (0, -3, 0), which gives 9:
  // the point is 3 away from that normal.
  return (EvalGap(u, v) ^ normal).SquareNorm();
}

double VekEquationsProjPtPointedSur::EvalFirstDeriv(const double& t) const {
  const double u = hasOneU_ ? fixedValue_ : t, v = hasOneU_ ? t : fixedValue_;
  VekMathVector normal, slopes[2], along;
  normal_.EvalNormalAndDeriv(normal, slopes[0], slopes[1], u, v);
  for (int i = 0; i < 3; ++i) along[i] = hasOneU_ ? s_[i]->EvalFirstDerivY(u, v) : s_[i]->EvalFirstDerivX(u, v);
  const VekMathVector gap = EvalGap(u, v);
  // The gap shrinks as the surface point moves on, hence the minus sign before the tangent's term.
  // The normal's slope must be by the same parameter that t stands for: v where u is fixed, else
  // u.
  return 2 * ((gap ^ normal) * ((gap ^ slopes[hasOneU_ ? 1 : 0]) - (along ^ normal)));
}
