/*
 * Measures how far a curve's tangent is from the direction of the circle around an axis through
 * the same point, as a square that is zero where both are parallel. EvalCurve feeds the value and
 * its derivative alike. The square is zero also on the axis and where the tangent vanishes, so
 * CheckSolution has to reject such places.
 */
#include "pelmora/intersection/VekTangentAcrossRevolDirEquation.h"

#include <cmath>

#include "VekReportIf.h"
#include "VekTolerance.h"

VekTangentAcrossRevolDirEquation::VekTangentAcrossRevolDirEquation(VekSoftwareConfiguration* configuration,
                                                                   const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                                   const VekMathFunctionX* z, const double origin[3],
                                                                   const double direction[3],
                                                                   const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance), curve_{x, y, z}, configuration_(configuration) {
  if (VekReportIf(!origin || !direction)) return;
  origin_ = VekMathVector(origin[0], origin[1], origin[2]);
  // Taken as it is: EvalCurve needs unit length here, or the part along the axis wouldn't cancel.
  axis_ = VekMathVector(direction[0], direction[1], direction[2]);
}

bool VekTangentAcrossRevolDirEquation::IsAKindOf(const char* name) const {
  return SameName(name, IsA()) || VekMathBasisFunctionX::IsAKindOf(name);
}

void VekTangentAcrossRevolDirEquation::EvalCurve(double t, VekMathVector& toAxis, VekMathVector& tangent,
                                                 VekMathVector* second) const {
  VekMathVector p;
  for (int i = 0; i < 3; ++i)
    curve_[i]->Eval(t, second ? VekEvalUpToSecond : VekEvalUpToFirst, &p[i], &tangent[i],
                    second ? &(*second)[i] : nullptr);
  p = p - origin_;
  // With axis (0, 0, 1) and p = (3, 0, 5) this is (-3, 0, 0): square to the axis, as long as the
  // radius.
  toAxis = axis_ * (p * axis_) - p;
}

// The square of the tangent's product with the direction of the circle: T x (R x A).
double VekTangentAcrossRevolDirEquation::Eval(const double& t) const {
  VekMathVector R, T;
  EvalCurve(t, R, T, nullptr);
  return (R * (T * axis_) - axis_ * (R * T)).SquareNorm();
}

double VekTangentAcrossRevolDirEquation::EvalFirstDeriv(const double& t) const {
  VekMathVector R, T, T1;
  EvalCurve(t, R, T, &T1);
  const VekMathVector R1 = axis_ * (T * axis_) - T, V = R * (T * axis_) - axis_ * (R * T);
  // Product rule on V; the axis is constant, so it adds no term.
  const VekMathVector V1 = R * (T1 * axis_) + R1 * (T * axis_) - axis_ * (R1 * T + R * T1);
  return 2 * (V * V1);
}

bool VekTangentAcrossRevolDirEquation::CheckSolution(double t, double squareDistance, double angle,
                                                     const VekTolerance& tolerance) const {
  VekMathVector R, T;
  EvalCurve(t, R, T, nullptr);
  if (R.SquareNorm() <= squareDistance || T.SquareNorm() <= tolerance.SquareAngleEpsilon()) return false;
  const VekMathVector along = axis_ ^ R;
  // The length of `along` cancels in the ratio, and the absolute value lets the tangent run either
  // way round: 0 to a right angle.
  const double apart = std::atan2((along ^ T).Norm(), std::fabs(along * T));
  return apart <= std::fmax(angle, tolerance.AngleEpsilon());
}
