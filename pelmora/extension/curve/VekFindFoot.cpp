/*
 * Takes up to eight Newton-like steps, each moving the parameter by the offset projected on the
 * tangent, and stops early when the move is negligible or the derivative is zero.
 */
#include "VekFindFoot.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"

double VekFindFoot(const VekCurve& curve, const VekMathPoint& point, double& t) {
  for (int step = 0; step < 8; ++step) {
    VekMathPoint foot;
    VekMathVector d1;
    curve.Eval(curve.CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &foot, &d1);
    const double square = d1 * d1;
    if (!(square > 0)) break;
    const double move = (point - foot) * d1 / square;
    t += move;
    if (std::fabs(move) < 1e-12 * std::max(1.0, std::fabs(t))) break;
  }
  return point.DistanceTo(curve.EvalPoint(curve.CreateParam(t)));
}
