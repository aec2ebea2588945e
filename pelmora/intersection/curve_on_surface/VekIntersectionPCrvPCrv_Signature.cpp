// How one p-curve passes the other at a common point.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathVector2D.h"
#include "VekPCrvPCrvState.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSurParam.h"

namespace {

// Tangents (1, 0) and (1, 1e-7) still count as parallel, while (1, 0) and (1, 1e-5) do not.
constexpr double kParallel = 1e-6;  // sine of an angle that counts as none

// The derivative lies in the u, v plane of the surface, and its length depends on the
// parametrization, so callers divide by it or test it for zero.
VekMathVector2D GetTangent(const VekPCurve* curve, const VekCrvParam& param) {
  VekMathVector2D tangent;
  curve->EvalUV(param, VekCrvEvalCommand::EvalFirstDerivative, nullptr, &tangent);
  return tangent;
}

}  // namespace

// The sign of the cross product tells to which side the second tangent turns from the first. For
// (1, 0) and (0, 2) the size is 2 and the sine 1, which gives Positive: the second curve goes from
// right to left. Exchanging the arguments exchanges Positive and Negative, but keeps the two
// parallel results.
VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekMathVector2D& tangent1,
                                                             const VekMathVector2D& tangent2) {
  const double size = tangent1.Norm() * tangent2.Norm();
  // Written as a negation so that a size that is not a number ends here too, as a vanishing
  // tangent does.
  if (!(size > 0)) return VekIntersectionPCrvPCrvSignUnknown;
  const double sine = (tangent1 ^ tangent2) / size;
  if (std::fabs(sine) > kParallel)
    return sine > 0 ? VekIntersectionPCrvPCrvSignPositive : VekIntersectionPCrvPCrvSignNegative;
  // The tangents are nearly parallel here, so their product is far from zero relative to their
  // lengths and its sign is reliable.
  return tangent1 * tangent2 > 0 ? VekIntersectionPCrvPCrvSignSameDirection
                                 : VekIntersectionPCrvPCrvSignOppositeDirection;
}

// Only tangents are compared, so the caller must pass parameters that belong to a common point.
VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekPCurve* curve1, const VekCrvParam& param1,
                                                             const VekPCurve* curve2, const VekCrvParam& param2) {
  if (VekReportMissing(curve1, curve2)) return VekIntersectionPCrvPCrvSignUnknown;
  return VekIntersectionPCrvPCrvSignature(GetTangent(curve1, param1), GetTangent(curve2, param2));
}

VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekPointOnCurve* point1,
                                                             const VekPointOnCurve* point2) {
  const VekPCurve* curves[2] = {nullptr, nullptr};
  VekCrvParam params[2];
  for (const VekPointOnCurve* point : {point1, point2}) {
    const int i = point == point2;
    // A point that is not given, or has no p-curve, leaves its entry null, and the overload called
    // at the end turns that into Unknown.
    if (!VekIsGiven(point) || !(curves[i] = point->GetCurve()->GetPCurve())) continue;
    point->GetParam(params[i]);
  }
  return VekIntersectionPCrvPCrvSignature(curves[0], params[0], curves[1], params[1]);
}

VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekPointOnEdgeCurve* point1, const VekPCurve* curve1,
                                                             const VekPointOnEdgeCurve* point2,
                                                             const VekPCurve* curve2) {
  VekCrvParam param1, param2;
  // The order matters: the points are tested before they are used, and the condition itself fills
  // both parameters.
  if (VekReportIf(VekIsMissing(point1, point2) || !point1->GetParam(curve1, param1) ||
                  !point2->GetParam(curve2, param2)))
    return VekIntersectionPCrvPCrvSignUnknown;
  return VekIntersectionPCrvPCrvSignature(curve1, param1, curve2, param2);
}

// The curve of the given side goes first, so Positive means that the other curve passes from its
// right to its left.
VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrv::State::GetSignature(int side) const {
  const Place& place = GetPoint("GetPointSignature");
  return VekIntersectionPCrvPCrvSignature(curve[side], GetParam(side, place.w[side]), curve[1 - side],
                                          GetParam(1 - side, place.w[1 - side]));
}

// Where the tangents are parallel, the side of the other curve a little before and a little after the point decides: so
// far away that the curves are separate there, but no farther than half the way to the next solution.
VekIntersectionPCrvPCrvCrossing VekIntersectionPCrvPCrv::State::GetCrossing(int side) const {
  const Place& place = GetPoint("GetPointCrossing");
  // At an end of either curve there is no before and after to compare.
  for (int i = 0; i < 2; ++i)
    if (GetPosition(i, place.w[i]) != VekPointPositionOnCurveInterior) return VekIntersectionPCrvPCrvCrossingUnknown;
  const VekIntersectionPCrvPCrvSign sign = GetSignature(side);
  if (sign == VekIntersectionPCrvPCrvSignPositive || sign == VekIntersectionPCrvPCrvSignNegative)
    return VekIntersectionPCrvPCrvCrossingTrue;
  const int other = 1 - side;
  const auto uv = [&](int i, double w) {
    const VekSurParam p = curve[i]->GetSurParam(GetParam(i, w));
    return VekMathVector2D(p.GetParamU(), p.GetParamV());
  };
  const VekMathVector2D tangent = GetTangent(curve[side], GetParam(side, place.w[side]));
  const double speed = GetTangent(curve[other], GetParam(other, place.w[other])).Norm(), noise = GetTolerance().Epsg();
  if (!(tangent.Norm() > 0 && speed > 0)) return VekIntersectionPCrvPCrvCrossingUnknown;
  // Measured in parameters of the other curve. If that runs from 0 to 10 and the point is at 4,
  // room is 4; another solution at 5 cuts it to 0.5.
  double room = std::min(place.w[other] - limits[other].GetLowParam(), limits[other].GetHighParam() - place.w[other]);
  for (const Place& next : points)
    if (next.w[other] != place.w[other]) room = std::min(room, 0.5 * std::fabs(next.w[other] - place.w[other]));
  // Zero means that no side is known yet, and it keeps the loop below trying longer steps.
  int found[2] = {0, 0};  // the side of the other curve before and after: 1 left, -1 right
  for (const int way : {0, 1})
    for (double step = 1e-4 * room; step <= room && !found[way]; step *= 2) {
      // Before and after are counted along the other curve, whatever the direction of this one.
      const VekMathVector2D there = uv(other, place.w[other] + (way ? step : -step));
      double w = place.w[side];  // its foot on this curve
      VekMathVector2D d, t;
      // Each round projects the remaining offset on the tangent and divides by the squared speed
      // to get a parameter change. With t = (2, 0) and d = (1, 0), w moves by 2 / 4 = 0.5.
      // Clamping keeps the foot within the limits of the curve.
      for (int i = 0; i < 10; ++i) {
        d = there - uv(side, w), t = GetTangent(curve[side], GetParam(side, w));
        const double square = t * t;
        if (!(square > 0)) break;
        w = std::clamp(w + d * t / square, limits[side].GetLowParam(), limits[side].GetHighParam());
      }
      // The signed distance from the tangent line at the foot, positive on the left: t = (1, 0)
      // and d = (0, 0.5) give 0.5. If t is zero the quotient is not a number, the comparison fails
      // and the next step is tried.
      const double apart = (t ^ d) / t.Norm();
      if (std::fabs(apart) > noise) found[way] = apart > 0 ? 1 : -1;
    }
  // Curves that stay within the noise on one side, as where they run on together, allow no answer.
  if (!found[0] || !found[1]) return VekIntersectionPCrvPCrvCrossingUnknown;
  if (found[0] != found[1]) return VekIntersectionPCrvPCrvCrossingTrue;
  return found[0] > 0 ? VekIntersectionPCrvPCrvCrossingFalsePositive : VekIntersectionPCrvPCrvCrossingFalseNegative;
}

VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrv::GetPointSignature(const VekPCurve* curve) const {
  return state_->GetSignature(state_->GetSide(curve, 0, "GetPointSignature"));
}

VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrv::GetPointSignature(const VekEdgeCurve* edge) const {
  return state_->GetSignature(state_->GetSideOfEdge(edge, "GetPointSignature"));
}

VekIntersectionPCrvPCrvCrossing VekIntersectionPCrvPCrv::GetPointCrossing(const VekPCurve* curve) const {
  return state_->GetCrossing(state_->GetSide(curve, 0, "GetPointCrossing"));
}

VekIntersectionPCrvPCrvCrossing VekIntersectionPCrvPCrv::GetPointCrossing(const VekEdgeCurve* edge) const {
  return state_->GetCrossing(state_->GetSideOfEdge(edge, "GetPointCrossing"));
}

// Against the p-curve, left and right are exchanged, and so are the senses of parallel tangents.
VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrv::GetPointSignatureOnEdgeCurve(const VekEdgeCurve* edge) const {
  const int side = state_->GetSideOfEdge(edge, "GetPointSignatureOnEdgeCurve");
  const VekIntersectionPCrvPCrvSign sign = state_->GetSignature(side);
  // Only a negative orientation reverses the result. Reversing the first tangent changes the sign
  // of both its cross and its scalar product, hence the four exchanges below.
  if (edge->GetOrientation(state_->curve[side]) >= 0) return sign;
  switch (sign) {
    case VekIntersectionPCrvPCrvSignPositive:
      return VekIntersectionPCrvPCrvSignNegative;
    case VekIntersectionPCrvPCrvSignNegative:
      return VekIntersectionPCrvPCrvSignPositive;
    case VekIntersectionPCrvPCrvSignSameDirection:
      return VekIntersectionPCrvPCrvSignOppositeDirection;
    case VekIntersectionPCrvPCrvSignOppositeDirection:
      return VekIntersectionPCrvPCrvSignSameDirection;
    default:
      return sign;
  }
}

VekIntersectionPCrvPCrvCrossing VekIntersectionPCrvPCrv::GetPointCrossingOnEdgeCurve(const VekEdgeCurve* edge) const {
  const int side = state_->GetSideOfEdge(edge, "GetPointCrossingOnEdgeCurve");
  const VekIntersectionPCrvPCrvCrossing crossing = state_->GetCrossing(side);
  if (edge->GetOrientation(state_->curve[side]) >= 0) return crossing;
  // Only the side on which the other curve stays is exchanged; a true crossing remains one in
  // either sense, and Unknown remains unknown.
  return crossing == VekIntersectionPCrvPCrvCrossingFalsePositive   ? VekIntersectionPCrvPCrvCrossingFalseNegative
         : crossing == VekIntersectionPCrvPCrvCrossingFalseNegative ? VekIntersectionPCrvPCrvCrossingFalsePositive
                                                                    : crossing;
}
