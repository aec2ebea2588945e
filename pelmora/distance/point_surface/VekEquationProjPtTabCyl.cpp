/*
 * Evaluates the slope of the squared distance by shifting the distance equation's derivatives down
 * one place, so an order of 2 needs its third derivative.
 */
#include "VekEquationProjPtTabCyl.h"

#include <algorithm>

#include "VekMathBernstein.h"
#include "VekMathInterval.h"

void VekEquationProjPtTabCyl::EvalJet(double t, int order, double* jet) const {
  double distance[4];
  distance_.EvalJet(t, order + 1, distance);
  std::copy(distance + 1, distance + order + 2, jet);
}

bool VekEquationProjPtTabCyl::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  return distance_.GetBernstein(interval, out) && out.Differentiate(interval.Length());
}
