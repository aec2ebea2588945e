/*
 * Tells at which ends of a surface piece a least distance may lie, and whether a curve runs
 * smoothly through its closing point. The caller says in goesOn where the surface continues; such
 * a side is no end. Near a pole a bound on how far the surface can turn stands in for the slopes.
 */
#include "VekWaysOn.h"

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekTolerance.h"

// Cross product over dot product is the tangent of the angle, so lengths do not matter. A zero
// vector fails the strict comparison.
static bool IsOneWay(const VekMathVector& a, const VekMathVector& b) {
  return a * b > 0 && (a ^ b).Norm() <= 1e-9 * (a * b);
}

bool VekGoesOnOverEnds(const VekCurve& curve, const VekCrvLimits& limits) {
  return curve.EvalPoint(limits.GetLow()).DistanceTo(curve.EvalPoint(limits.GetHigh())) <=
             curve.GetToleranceObject().Epsg() &&
         IsOneWay(curve.EvalFirstDeriv(limits.GetLow()), curve.EvalFirstDeriv(limits.GetHigh()));
}

void VekFindBorders(const VekSurfacePieces::Cell& piece, const double low[2], const double high[2],
                    const bool goesOn[2][2], bool isLow[2], bool isHigh[2]) {
  bool hasTip[2] = {false, false};
  for (int k = 0; k < 2; ++k)
    for (const bool atHigh : {false, true}) {
      // Needs the four side flags to be consecutive bits: low u, high u, low v, high v. The high
      // end of v, for instance, shifts by 3.
      const int side = VekSurfacePieces::kLowU << (2 * k + atHigh);
      const bool isEnd = (atHigh ? piece.high[k] >= high[k] : piece.low[k] <= low[k]) && !goesOn[k][atHigh];
      const bool isTip = isEnd && (piece.points & side) && piece.low[1 - k] <= low[1 - k];
      (atHigh ? isHigh : isLow)[k] = (piece.edges & side) || (isEnd && (isTip || !(piece.points & side)));
      hasTip[k] = hasTip[k] || isTip;
    }
  // Must follow the loop above, which assigns both ends of each parameter and would overwrite
  // these.
  for (int k = 0; k < 2; ++k)
    if (hasTip[k]) isLow[1 - k] = isHigh[1 - k] = true;
}

bool VekMayHoldFootAtPole(const VekSurfacePieces::Cell& piece, const VekMathVector& gap, double reach,
                          const bool goesOn[2][2]) {
  constexpr double kSafety = 4;  // a pole is as bent on its other side, and the bend may grow towards it
  const int k = piece.points & (VekSurfacePieces::kLowV | VekSurfacePieces::kHighV) ? 1 : 0;
  const bool isSmooth = goesOn[k][(piece.points & (VekSurfacePieces::kHighU | VekSurfacePieces::kHighV)) != 0];
  const VekMathVector &across = k ? piece.b : piece.a, &bend = k ? piece.g : piece.e;
  const VekMathVector &around = k ? piece.a : piece.b, &roll = k ? piece.e : piece.g;
  VekMathVector normal = piece.a ^ piece.b;
  if (!(normal.SquareNorm() > 0)) return true;
  normal.Normalize();
  const double size = piece.a.Norm() + piece.b.Norm() + piece.e.Norm() + piece.f.Norm() + piece.g.Norm();
  const double twist = std::fabs(piece.f * normal);
  double turn =
      kSafety * (2 * bend.Norm() + twist + 3 * piece.cubic[k ? 3 : 0].Norm() + piece.GetRestOfSlope(k)) / across.Norm();
  turn += (isSmooth ? kSafety * (2 * std::fabs(roll * normal) + twist) : 2 * roll.Norm()) / around.Norm();
  // A foot needs the gap to run along the normal. The piece is ruled out only if the part of the
  // gap beside the normal exceeds what turn, size and reach allow.
  return turn >= 1 || (gap - (gap * normal) * normal).Norm() <= turn * gap.Norm() + size + reach;
}
