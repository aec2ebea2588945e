/*
 * Tests balls that touch two curves, given as x = (t1, t2, centre), against the faces beside both
 * edges. faces_[i] goes with the parameter x[i], and both are asked about the same centre.
 * IsOnKeptSides relies on what KeepSides has passed to them, so KeepSides has to come first.
 */
#include "VekConstantFilletCrvCrvEquation.h"

// Smaller sines of the section's angle count as none.
constexpr double kParallelSine = 1e-3;

VekConstantFilletCrvCrvEquation::VekConstantFilletCrvCrvEquation(VekSoftwareConfiguration* configuration,
                                                                 const VekBlendSide* sides, const VekConnectEdge* edges,
                                                                 double radius, const VekTolerance& tolerance)
    : VekFormulaEquation(configuration, tolerance, {{sides[0], sides[1]}, radius}),
      faces_{{edges[0], sides[0]}, {edges[1], sides[1]}} {}

int VekConstantFilletCrvCrvEquation::IsSingularPoint(const double* x) {
  const VekMathVector centre(x + 2);
  const VekMathVector a = centre - formula_.curves[0].EvalPoint(x), b = centre - formula_.curves[1].EvalPoint(x + 1);
  // With both arms as long as the radius, this compares the sine of their angle with 0.001; arms
  // that coincide and arms that oppose each other both count as singular.
  return (a ^ b).Norm() <= kParallelSine * formula_.radius * formula_.radius;
}

void VekConstantFilletCrvCrvEquation::EvalConstraint(const double* x, double& g) {
  g = formula_.radius;
  for (int i = 0; i < 2; ++i) g = faces_[i].GetRoom(x[i], VekMathVector(x + 2), g);
}

void VekConstantFilletCrvCrvEquation::KeepSides(const double* x) {
  for (int i = 0; i < 2; ++i) faces_[i].KeepSides(x[i], VekMathVector(x + 2), nullLength_);
}

bool VekConstantFilletCrvCrvEquation::IsOnKeptSides(const double* x) const {
  return faces_[0].IsOnKeptSides(x[0], VekMathVector(x + 2)) && faces_[1].IsOnKeptSides(x[1], VekMathVector(x + 2));
}

int VekConstantFilletCrvCrvEquation::GetEndCode(const double* x) const {
  const VekMathVector centre(x + 2);
  // With 1 on the first edge and 2 on the second the code is 16 + 128 = 144. The two parts stay
  // apart while the first value is below 4.
  return 16 * faces_[0].GetReached(x[0], centre, nullLength_) + 64 * faces_[1].GetReached(x[1], centre, nullLength_);
}

bool VekConstantFilletCrvCrvEquation::IsOnWantedSide(const double* x) const {
  VekMathVector c1[2], c2[2];
  formula_.curves[0].EvalCurve(x[0], c1, 1), formula_.curves[1].EvalCurve(x[1], c2, 1);
  const VekMathVector centre(x + 2), chord = c2[0] - c1[0];
  // Both cross products lie along the normal of the section but point opposite ways: contacts (0,
  // 0, 0) and (2, 0, 0) with centre (1, 1, 0) give (0, 0, 2) and (0, 0, -2). A product of 0
  // passes.
  return (chord ^ (centre - c1[0])) * c1[1] * faces_[0].GetEdge().faces[0].side >= 0 &&
         ((centre - c2[0]) ^ chord) * c2[1] * faces_[1].GetEdge().faces[0].side >= 0;
}

bool VekConstantFilletCrvCrvEquation::CheckReportedInit(int moved, const double* x) const {
  if (moved == 0 && !IsOnWantedSide(x)) return false;
  const VekMathVector arm = VekMathVector(x + 2) - formula_.curves[moved].EvalPoint(x + moved);
  return arm * faces_[moved].EvalNormal(0, x[moved]) * faces_[moved].GetEdge().faces[0].orientation >= 0;
}
