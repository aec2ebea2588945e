/*
 * Presents one coordinate of a planar curve as a function of the curve's parameter, by evaluating
 * both coordinates and returning the chosen one.
 */
#include "pelmora/civil/VekCivilCoordinate.h"

#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

using Curve = VekBasis2DCurveEvaluator;

// The curve is borrowed. The index must be 0 or 1, as it selects from an array of two without a
// test.
VekCivilCoordinate::VekCivilCoordinate(const Curve& curve, int index)
    : VekMathBasisFunctionX(curve.GetTolerance(), 1, 1), curve_(curve), index_(index) {}

template <class Evaluation>
double VekCivilCoordinate::Get(Evaluation evaluation, double t) const {
  // An evaluation that writes nothing gives 0.
  double xy[2] = {0, 0};
  (curve_.*evaluation)(t, xy);
  return xy[index_];
}

double VekCivilCoordinate::Eval(const double& t) const { return Get(&Curve::Eval, t); }
double VekCivilCoordinate::EvalFirstDeriv(const double& t) const { return Get(&Curve::EvalFirstDerivInt, t); }
double VekCivilCoordinate::EvalSecondDeriv(const double& t) const { return Get(&Curve::EvalSecondDerivInt, t); }
double VekCivilCoordinate::EvalThirdDeriv(const double& t) const { return Get(&Curve::EvalThirdDerivInt, t); }
