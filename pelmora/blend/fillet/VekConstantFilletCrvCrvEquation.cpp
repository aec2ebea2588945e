#include "VekConstantFilletCrvCrvEquation.h"

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekMathNxNFullMatrix.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// Smaller sines of the section's angle count as none.
constexpr double kParallelSine = 1e-3;

VekConstantFilletCrvCrvEquation::VekConstantFilletCrvCrvEquation(VekSoftwareConfiguration* configuration,
                                                                 const VekBlendSide* sides, const VekConnectEdge* edges,
                                                                 double radius, const VekTolerance& tolerance)
    : VekConnectEquation(configuration, tolerance, 5),
      sides_{sides[0], sides[1]},
      edges_{edges[0], edges[1]},
      radius_(radius) {}

void VekConstantFilletCrvCrvEquation::Eval(const double* x, double* f) {
  for (int i = 0; i < 2; ++i) {
    VekMathVector c[4];
    sides_[i].EvalCurve(x[i], c);
    const VekMathVector arm = VekMathVector(x + 2) - c[0];
    f[i] = (arm.SquareNorm() / radius_ - radius_) / 2;
    f[2 + i] = arm * c[1] / c[1].Norm();
  }
}

void VekConstantFilletCrvCrvEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  for (int i = 0; i < 2; ++i) {
    VekMathVector c[4];
    sides_[i].EvalCurve(x[i], c);
    const VekMathVector arm = VekMathVector(x + 2) - c[0];
    const double speed = c[1].Norm();
    const VekMathVector tangent = c[1] / speed, turn = (c[2] - tangent * (tangent * c[2])) / speed;
    J->SetCoef(i, i, -(arm * c[1]) / radius_), J->SetCoef(i, 1 - i, 0);
    J->SetCoef(2 + i, i, arm * turn - speed), J->SetCoef(2 + i, 1 - i, 0);
    for (int k = 0; k < 3; ++k) J->SetCoef(i, 2 + k, arm[k] / radius_), J->SetCoef(2 + i, 2 + k, tangent[k]);
  }
}

int VekConstantFilletCrvCrvEquation::IsSingularPoint(const double* x) {
  const VekMathVector centre(x + 2);
  const VekMathVector a = centre - sides_[0].EvalPoint(x), b = centre - sides_[1].EvalPoint(x + 1);
  return (a ^ b).Norm() <= kParallelSine * radius_ * radius_;
}

// At a solution, where a * T and its first derivative are 0, the length of T does not matter.
bool VekConstantFilletCrvCrvEquation::EvalBend(const double* x, const double* t, double* bend) const {
  for (int i = 0; i < 2; ++i) {
    VekMathVector c[4];
    sides_[i].EvalCurve(x[i], c);
    const double s = t[i];
    const VekMathVector arm = VekMathVector(x + 2) - c[0], first = VekMathVector(t + 2) - c[1] * s;
    const VekMathVector second = c[2] * (-s * s);
    bend[i] = (first.SquareNorm() + arm * second) / radius_;
    bend[2 + i] = (second * c[1] + 2 * s * (first * c[2]) + s * s * (arm * c[3])) / c[1].Norm();
  }
  return true;
}

// --- Sides

bool VekConstantFilletCrvCrvEquation::EvalFaceNormal(int edge, int face, const double* x, VekMathVector& normal) const {
  const VekPCurve* const onFace = edges_[edge].faces[face].curve;
  const VekEdgeCurve* curve = edges_[edge].curve;
  VekCrvParam there;
  if (!onFace ||
      curve->GetEquivalentParam(curve->CreateParam(x[edge] / sides_[edge].GetParamScale()), curve, onFace, there) != 0)
    return false;
  VekSurParam place;
  onFace->GetSurParam(there, place);
  return onFace->GetSurface()->EvalNormal(place, normal) != 0;
}

double VekConstantFilletCrvCrvEquation::EvalDistanceAcross(int edge, int face, const double* x) const {
  VekMathVector normal, c[4];
  if (!EvalFaceNormal(edge, face, x, normal)) return 0;
  sides_[edge].EvalCurve(x[edge], c);
  return (normal ^ c[1]) * (VekMathVector(x + 2) - c[0]) / c[1].Norm();
}

bool VekConstantFilletCrvCrvEquation::CheckReportedInit(int moved, const double* x) const {
  if (moved == 0 && !IsOnWantedSide(x)) return false;
  VekMathVector normal;
  if (!EvalFaceNormal(moved, 0, x, normal)) return true;
  return (VekMathVector(x + 2) - sides_[moved].EvalPoint(x + moved)) * normal * edges_[moved].faces[0].orientation >= 0;
}

void VekConstantFilletCrvCrvEquation::KeepSides(const double* x) {
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) {
      const double distance = EvalDistanceAcross(i, k, x);
      keptSides_[i][k] = distance > nullLength_ ? 1 : distance < -nullLength_ ? -1 : 0;
    }
}

int VekConstantFilletCrvCrvEquation::GetEndCode(const double* x) const {
  int sum = 0;
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k)
      if (edges_[i].faces[k].curve && std::fabs(EvalDistanceAcross(i, k, x)) <= nullLength_) sum += 16 << (2 * i + k);
  return sum;
}

bool VekConstantFilletCrvCrvEquation::IsOnKeptSides(const double* x) const {
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k)
      if (keptSides_[i][k] * EvalDistanceAcross(i, k, x) < 0) return false;
  return true;
}

void VekConstantFilletCrvCrvEquation::EvalConstraint(const double* x, double& g) {
  g = radius_;
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k)
      if (keptSides_[i][k] != 0) g = std::min(g, keptSides_[i][k] * EvalDistanceAcross(i, k, x));
}

void VekConstantFilletCrvCrvEquation::EvalConstraint(const double* x, double& g, double* gradient) {
  EvalConstraint(x, g);
  EvalConstraintJacobian(x, gradient);
}

bool VekConstantFilletCrvCrvEquation::IsOnWantedSide(const double* x) const {
  VekMathVector c1[4], c2[4];
  sides_[0].EvalCurve(x[0], c1), sides_[1].EvalCurve(x[1], c2);
  const VekMathVector centre(x + 2), chord = c2[0] - c1[0];
  return (chord ^ (centre - c1[0])) * c1[1] * edges_[0].faces[0].side >= 0 &&
         ((centre - c2[0]) ^ chord) * c2[1] * edges_[1].faces[0].side >= 0;
}
