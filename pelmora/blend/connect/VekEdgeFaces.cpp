#include "VekEdgeFaces.h"

#include <algorithm>
#include <cmath>

VekEdgeFaces::VekEdgeFaces(const VekConnectEdge& edge, const VekBlendSide& curve) : edge_(edge), curve_(curve) {
  for (int k = 0; k < 2; ++k)
    if (edge.faces[k].curve) faces_[k] = curve.OnFace(edge.faces[k].curve, 1);
}

VekMathVector VekEdgeFaces::EvalNormal(int face, double t) const {
  return faces_[face].HasNormal() ? faces_[face].EvalNormal(&t) : VekMathVector();
}

double VekEdgeFaces::EvalDistanceAcross(int face, double t, const VekMathVector& centre) const {
  if (!faces_[face].HasNormal()) return 0;
  VekMathVector c[2];
  curve_.EvalCurve(t, c, 1);
  return (EvalNormal(face, t) ^ c[1]) * (centre - c[0]) / c[1].Norm();
}

void VekEdgeFaces::KeepSides(double t, const VekMathVector& centre, double least) {
  for (int k = 0; k < 2; ++k) {
    const double distance = EvalDistanceAcross(k, t, centre);
    keptSides_[k] = distance > least ? 1 : distance < -least ? -1 : 0;
  }
}

double VekEdgeFaces::GetRoom(double t, const VekMathVector& centre, double most) const {
  for (int k = 0; k < 2; ++k)
    if (keptSides_[k] != 0) most = std::min(most, keptSides_[k] * EvalDistanceAcross(k, t, centre));
  return most;
}

int VekEdgeFaces::GetReached(double t, const VekMathVector& centre, double least) const {
  int sum = 0;
  for (int k = 0; k < 2; ++k)
    if (faces_[k].HasNormal() && std::fabs(EvalDistanceAcross(k, t, centre)) <= least) sum += 1 << k;
  return sum;
}
