/*
 * Watches on which side of each face's normal the centre of a rolling ball stands, by its signed
 * distance from the plane of edge and normal. `KeepSides` records the sides at a start, and
 * `GetRoom` measures later centres against them. Before that call no side is kept and nothing
 * limits the room. A face without a normal sets no limit either.
 */
#include "VekEdgeFaces.h"

#include <algorithm>
#include <cmath>

#include "VekPCurve.h"
#include "VekSmoothEdge.h"
#include "VekSurParam.h"
#include "VekSurface.h"

VekEdgeFaces::VekEdgeFaces(const VekConnectEdge& edge, const VekBlendSide& curve) : edge_(edge), curve_(curve) {
  for (int k = 0; k < 2; ++k)
    if (edge.faces[k].curve) faces_[k] = curve.OnFace(edge.faces[k].curve, 1);
}

std::vector<VekBlendSide> VekEdgeFaces::GetSides() const {
  std::vector<VekBlendSide> sides;
  for (const VekBlendSide& face : faces_)
    if (face.HasNormal()) sides.push_back(face);
  return sides;
}

VekMathVector VekEdgeFaces::EvalNormal(int face, double t) const {
  return faces_[face].HasNormal() ? faces_[face].EvalNormal(&t) : VekMathVector();
}

double VekEdgeFaces::EvalDistanceAcross(int face, double t, const VekMathVector& centre) const {
  if (!faces_[face].HasNormal()) return 0;
  VekMathVector c[2];
  curve_.EvalCurve(t, c, 1);
  // The derivative is not of unit length, hence the division. The sign depends on the direction of
  // the curve and of the normal, so it means something only in comparison with another one for the
  // same face.
  return (EvalNormal(face, t) ^ c[1]) * (centre - c[0]) / c[1].Norm();
}

// The side of a face's normal on which the ball leaves the face: away from a surface that ends at the edge, or towards
// the normal of the other face.
int VekEdgeFaces::FindWayOver(int face, double t, const VekMathVector& centre, double least) const {
  constexpr double kAside = 10;
  if (!faces_[face].HasNormal()) return 0;
  VekMathVector c[2];
  curve_.EvalCurve(t, c, 1);
  const VekMathVector own = EvalNormal(face, t), across = (own ^ c[1]) / c[1].Norm();
  const auto isOnFace = [&](double aside) {
    VekSurParam there;
    return edge_.faces[face].curve->GetSurface()->InvertPoint(VekMathPoint() + c[0] + across * aside, there) != 0;
  };
  // The surface is probed on both sides of the edge. If it is found on one side only, the ball
  // leaves to the other: found at the negative place alone, the answer is 1.
  if (const bool isBehind = isOnFace(-kAside * least); isBehind != isOnFace(kAside * least)) return isBehind ? 1 : -1;
  // Where the probes agree, the other normal decides. A missing one is null, so the turn is 0 and
  // no side is determined.
  const double turn = across * EvalNormal(1 - face, t);
  if (std::fabs(turn) <= VekTangentSine) return 0;  // no edge to roll on
  const double sense = own * (centre - c[0]) * edge_.faces[0].orientation * edge_.faces[1].orientation;
  return turn * sense > 0 ? 1 : -1;
}

void VekEdgeFaces::KeepSides(double t, const VekMathVector& centre, double least) {
  constexpr double kInside = 0.1;
  for (int k = 0; k < 2; ++k) {
    const double distance = EvalDistanceAcross(k, t, centre);
    const bool isBeside = std::fabs(distance) > least;
    keptSides_[k] = !isBeside ? FindWayOver(k, t, centre, least) : distance > 0 ? 1 : -1;
    // A start on the wrong side gets enough slack to begin with a tenth of `least` as room: with
    // `least` = 1, side 1 and distance -0.5, the slack is 0.6 and the room 0.1.
    slack_[k] = isBeside ? 0 : std::max(0., kInside * least - keptSides_[k] * distance);
  }
}

double VekEdgeFaces::GetRoom(double t, const VekMathVector& centre, double most) const {
  for (int k = 0; k < 2; ++k)
    if (keptSides_[k] != 0) most = std::min(most, keptSides_[k] * EvalDistanceAcross(k, t, centre) + slack_[k]);
  return most;
}

int VekEdgeFaces::GetReached(double t, const VekMathVector& centre, double least) const {
  int sum = 0;
  for (int k = 0; k < 2; ++k)
    if (faces_[k].HasNormal() && std::fabs(EvalDistanceAcross(k, t, centre)) <= least) sum += 1 << k;
  return sum;
}
