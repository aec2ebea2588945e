/*
 * Supplies the radius, the ball equation and the arc interpolation of a fillet with variable
 * radius. They share the row layout of VekVariableFilletComputer, so they agree on the column of
 * the spine parameter.
 */
#include "G1DeformationVariableFilletHooks.h"

#include "VekArcInterpol.h"
#include "VekBlendArc.h"
#include "VekMathFunctionX.h"
#include "VekTolerance.h"
#include "VekVariableFilletComputer.h"

double G1DeformationVariableFilletHooks::GetRadius(const double* row) const {
  return radius_.Eval(row[VekVariableFilletComputer::kLayout.spine]);
}

std::unique_ptr<VekConnectEquation> G1DeformationVariableFilletHooks::CreateEquation(const VekBlendSide* sides) const {
  return VekVariableFilletComputer::CreateBallEquation(configuration_, tolerance_, sides, spine_, radius_);
}

std::unique_ptr<VekConnectInterpol> G1DeformationVariableFilletHooks::CreateInterpolator(
    const VekBlendSide* sides, VekConnectEquation& equation, const VekMathIntervalND& domain) const {
  VekBlendSides all(sides[0], sides[1]);
  // The spine comes after both supports, so `sides` must hold two of them.
  all.Add(spine_);
  // The length error grows with the resolution, while the angle error is fixed.
  return std::make_unique<VekArcInterpol>(configuration_, VekVariableFilletComputer::kLayout, all, std::nullopt,
                                          &equation, domain, kVekArcLengthError * tolerance_.Resolution(),
                                          kVekArcAngleError, tolerance_);
}
