/*
 * Makes a circle tangent to a curve in the parameter plane by two residuals in four unknowns: the
 * centre and radius in x, and the curve parameter of the contact in t. Both evaluations build the
 * spoke from the contact to the centre.
 */
#include "pelmora/construction/VekRelationCircleTangentCurve.h"

#include "VekMathInterval.h"
#include "VekMathMxNMatrix.h"
#include "VekMathPoint2D.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurParam.h"

VekRelationCircleTangentCurve::VekRelationCircleTangentCurve(const VekPCurve* curve, const VekCrvLimits& limits) {
  SetPCurve(curve, limits);
}

VekRelationCircleTangentCurve::~VekRelationCircleTangentCurve() = default;

void VekRelationCircleTangentCurve::SetPCurve(const VekPCurve* curve, const VekCrvLimits& limits) {
  // A null curve is stored as well as reported, because both evaluations test curve_ before they
  // use it.
  curve_ = curve;
  limits_ = limits;
  if (!curve) VekOzmnull();
}

const char* VekRelationCircleTangentCurve::IsA() const { return "VekRelationCircleTangentCurve"; }

// The contact parameter, index 0, is the one bounded by the curve's limits; other indices get a
// default interval.
VekMathInterval VekRelationCircleTangentCurve::GetExteriorDomain(int i) const {
  return i == 0 ? VekMathInterval(limits_.GetLowParam(), limits_.GetHighParam()) : VekMathInterval();
}

// The contact lies on the circle, and the radius there is normal to the curve.
void VekRelationCircleTangentCurve::Eval(const double* x, const double* t, double* residuals) const {
  if (!curve_) return VekOzmnull();
  VekSurParam at;
  VekMathVector2D d1;
  curve_->EvalUV(curve_->CreateParam(*t), VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &d1);
  const VekMathVector2D spoke(x[0] - at.GetParamU(), x[1] - at.GetParamV());
  residuals[0] = spoke.SquareNorm() - x[2] * x[2];
  residuals[1] = spoke * d1;
}

void VekRelationCircleTangentCurve::EvalJacobian(const double* x, const double* t, VekMathMxNMatrix* J) const {
  if (!J || !curve_) return VekOzmnull();
  VekSurParam at;
  VekMathVector2D d1, d2;
  curve_->EvalUV(curve_->CreateParam(*t), VekCrvEvalCommand::EvalUpToSecondDerivative, &at, &d1, &d2);
  const VekMathVector2D spoke(x[0] - at.GetParamU(), x[1] - at.GetParamV());
  // The columns are centre u, centre v, radius and t. The spoke changes by -d1 as t grows, which
  // gives -2 spoke * d1 in the first row and, by the product rule, spoke * d2 - |d1|^2 in the
  // second.
  const double rows[2][4] = {{2 * spoke[0], 2 * spoke[1], -2 * x[2], -2 * (spoke * d1)},
                             {d1[0], d1[1], 0, spoke * d2 - d1.SquareNorm()}};
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 4; ++j) J->SetCoef(i, j, rows[i][j]);
}
