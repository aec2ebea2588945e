/*
 * Evaluates half the slope of the squared distance by taking the distance equation one order
 * higher and shifting its derivatives down by one.
 */
#include "VekEquationProjPtRevol.h"

#include "VekMathBernstein.h"
#include "VekMathInterval.h"

VekEquationProjPtRevol::VekEquationProjPtRevol(VekSoftwareConfiguration* configuration, double r, double h, int side,
                                               const VekMathFunctionX& radius, const VekMathFunctionX& height,
                                               const VekTolerance& tolerance)
    : VekProfileEquation(configuration, tolerance, 1),
      distance_(configuration, side * r, h, radius, height, tolerance) {}

void VekEquationProjPtRevol::EvalJet(double t, int order, double* jet) const {
  double distance[4];
  // Four entries hold up to the third derivative, so the order may be 2 at most.
  distance_.EvalJet(t, order + 1, distance);
  for (int k = 0; k <= order; ++k) jet[k] = 0.5 * distance[k + 1];
}

bool VekEquationProjPtRevol::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (!distance_.GetBernstein(interval, out) || !out.Differentiate(interval.Length())) return false;
  out.Scale(0.5);
  return true;
}
