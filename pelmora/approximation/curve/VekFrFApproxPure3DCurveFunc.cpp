/*
 * Evaluates a curve at a global parameter by first finding the arc and the local parameter on it.
 * Two arcs meet at a knot, and the side decides which of them supplies the point and its
 * derivatives. The parameter curve function uses the same search.
 */
#include "VekFrFApproxPure3DCurveFunc.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekKnotVector.h"
#include "VekToleranceOf.h"

VekCrvParam VekFindKnotAtParameter(const VekCurve& curve, double t, VekFrFApproxFunctionX::Side side) {
  const VekKnotVector* knots = curve.GetKnotVector();
  if (!knots || knots->GetNumberOfArcs() < 2) return curve.CreateParam(t);
  int arc;
  double local;
  knots->SearchArcFromParameter(t, arc, local);
  double low, high;
  knots->GetInternalExtremities(arc, low, high);
  // Only rounding parts a knot from its parameter: on a fast curve, all else is a place of its own.
  constexpr double kRounding = 1e-12;
  // The bound grows with the parameter: at t = 1000 on a shorter arc it is 1e-9, unless Epsg is
  // smaller.
  const double same =
      std::min(VekToleranceOf(curve.GetFactory()).Epsg(), kRounding * std::max(std::fabs(t), high - low));
  // On arcs of local length 2, local 0 becomes 2 on the arc before; for kStart below, local 2
  // becomes 0 on the next arc. The first and last arcs have no such neighbour and keep theirs.
  if (side == VekFrFApproxFunctionX::kEnd && local < same && arc > knots->GetFirstArc()) {
    knots->GetInternalExtremities(--arc, low, high);
    return curve.CreateParam(high + local, arc);
  }
  if (side == VekFrFApproxFunctionX::kStart && local > high - same && arc < knots->GetLastArc())
    return curve.CreateParam(local - high, arc + 1);
  return curve.CreateParam(local, arc);
}

void VekFrFApproxPure3DCurveFunc::Eval(double t, Side side, double* value, double* first, double* second) {
  VekMathPoint point;
  VekMathVector d1, d2;
  const int orders = 1 | (first ? 2 : 0) | (second ? 4 : 0);
  curve_.Eval(VekFindKnotAtParameter(curve_, t, side), VekCrvEvalCommand(orders), &point, first ? &d1 : nullptr,
              second ? &d2 : nullptr);
  for (int k = 0; k < 3; ++k) {
    value[k] = point[k];
    if (first) first[k] = d1[k];
    if (second) second[k] = d2[k];
  }
}
