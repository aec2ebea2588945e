/*
 * Tells how two surfaces lie to each other along an edge: a signature and a kind of crossing for
 * both. The edge is sampled as a track of places in the four parameters, which a result curve then
 * evaluates; whether the track is inside or on a border decides how much of the answer can be
 * kept. Where the samples do not settle it, the results are set to unknown at the end. Two further
 * functions work at a single place, from first derivatives for the signature and from second
 * derivatives for the curvatures.
 */
#include "pelmora/intersection/GetCrossingAndSignature.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCrvEvalCommand.h"
#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekMathCurvature.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector.h"
#include "VekMathVector2D.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSurLimits.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

constexpr int kSamples = 16;

// The edge as places on both surfaces, with directions, all in the sense of the first p-curve.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> ReadTrack(const VekEdgeCurve& edge, VekPCurve* const pCurves[2],
                                                           const VekCrvLimits* limits) {
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  // Orientations of different sign mean that the p-curves run against each other along the edge.
  const bool isOpposite = edge.GetOrientation(pCurves[0]) * edge.GetOrientation(pCurves[1]) < 0;
  for (int i = 0; i <= kSamples; ++i) {
    double x[4], t[4], length = 0;
    for (int side = 0; side < 2; ++side) {
      VekCrvParam at;
      const double ratio = static_cast<double>(i) / kSamples;
      // The second curve is then read from its end: for i = 4 the ratio is 0.25 on the first and
      // 0.75 on the second. Its tangent is negated below to match.
      at.SetParam(side == 1 && isOpposite ? 1 - ratio : ratio, limits[side]);
      // Equal ratios need not mean one place.
      VekCrvParam own = at;
      if (side == 1) {
        VekCrvParam first;
        first.SetParam(ratio, limits[0]);
        if (edge.GetEquivalentParam(first, pCurves[0], pCurves[1], own)) own = at;
      }
      VekSurParam place;
      VekMathVector2D tangent;
      pCurves[side]->EvalUV(own, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &tangent);
      place.GetParams(x[2 * side], x[2 * side + 1]);
      for (int d = 0; d < 2; ++d) t[2 * side + d] = side == 1 && isOpposite ? -tangent[d] : tangent[d];
    }
    // One common length for all four components keeps the proportion between the motions on both
    // surfaces; scaling the sides separately would lose it.
    for (const double c : t) length += c * c;
    for (double& c : t) c /= std::sqrt(length);
    track->AddPointWithVector(x, t);
  }
  return track;
}

// The whole track must lie along one and the same bound; touching several bounds in turn does not
// count. The speed turns a parameter difference into a length that can be compared with the
// resolution.
bool IsOnBorder(const VekSurSurPair& pair, const VekMathSetOfPointsND& track) {
  for (int k = 0; k < 4; ++k)
    for (const double bound : {pair.domain.GetMin(k), pair.domain.GetMax(k)}) {
      bool isOn = true;
      for (int i = 0; i <= kSamples; ++i) isOn &= std::fabs(track[i][k] - bound) * pair.speed[k] <= pair.resolution;
      if (isOn) return true;
    }
  return false;
}

// Whether the ends are one point of either surface.
bool IsClosed(const VekSurSurPair& pair, const VekMathSetOfPointsND& track) {
  constexpr double kNear = 10;  // in resolutions
  const auto isClosedOn = [&](int side) {
    return pair.EvalPoint(side, track[0]).DistanceTo(pair.EvalPoint(side, track[kSamples])) <= kNear * pair.resolution;
  };
  return isClosedOn(0) || isClosedOn(1);
}

}  // namespace

void GetCrossingAndSignature(VekSoftwareConfiguration* configuration, VekEdgeCurve* edge, VekPCurve* const pCurves[2],
                             const VekCrvLimits* onCurves, VekSurface* const surfaces[2],
                             const VekSurLimits* onSurfaces, VekIntersectionSign signs[2],
                             VekIntersectionCrossing crossings[2], int* isInterior) {
  // Missing input leaves these values as the answer.
  for (int i = 0; i < 2; ++i) signs[i] = VekIntersectionSignUnset, crossings[i] = VekIntersectionCrossingUnset;
  if (!edge || !pCurves[0] || !pCurves[1] || !surfaces[0] || !surfaces[1] || !onCurves || !onSurfaces) {
    VekOzmnull();
    return;
  }
  const VekSurLimits limits[2] = {onSurfaces[0], onSurfaces[1]};
  auto pair = std::make_shared<VekSurSurPair>(surfaces[0]->GetFactory(), configuration, surfaces, limits);
  auto track = ReadTrack(*edge, pCurves, onCurves);
  // A value of 0 or more from the caller is taken as it is. A negative one, or a null pointer, has
  // the border test decide, and the result goes back through the pointer if there is one.
  const int isInside = isInterior && *isInterior >= 0 ? *isInterior : !IsOnBorder(*pair, *track);
  if (isInterior) *isInterior = isInside;
  // Copied before the track moves into the result curve, as the places are needed again below.
  const VekMathSetOfPointsNDWithVectors places = *track;
  VekSurSurResultCurve curve(pair, std::move(track), VekIntersectionSurSurGen::CurveMarched);
  double low = 0, high = 0;
  for (int i = 0; i <= kSamples; ++i) {
    double x[4], t[4];
    places.GetPointWithVector(i, x, t);
    // Both start at 0, so low * high < 0 holds just when the side changes its sign along the edge.
    // Values from -0.02 to 0.3 give a steepest of 0.3 and such a change.
    low = std::min(low, curve.EvalSide(x, t)), high = std::max(high, curve.EvalSide(x, t));
  }
  const double steepest = std::max(-low, high);
  const bool isSmooth = !isInside && steepest <= VekSurSurResultCurve::kSmoothSine;
  // This has to come before the signatures and tangency types are read.
  if (isSmooth) curve.SetContactSystem({pair, pair->system.get()});
  for (int i = 0; i < 2; ++i) signs[i] = curve.GetSignatureOn(i), crossings[i] = curve.GetTangencyType(i);
  const auto isPlane = [](const VekSurface* surface) { return surface->GetBasicSurface()->IsATypeOf(VekPlane::kType); };
  // A border that closes on one of the surfaces may be the turn around a pole there: it has no signature.
  const bool isClosedBorder = !isInside && IsClosed(*pair, places);
  const bool mayCross =
      isInside && crossings[0] != VekIntersectionCrossingTrue && !isPlane(surfaces[0]) && !isPlane(surfaces[1]);
  // At such an angle the curvatures do not tell on which side the other surface lies.
  const bool isSlanting = isSmooth && steepest > pair->tolerance.AngularTolerance();
  const bool isUnknown = isClosedBorder || mayCross || (!isSmooth && low * high < 0) ||
                         (isSlanting && !isPlane(surfaces[0]) && !isPlane(surfaces[1]));
  for (int i = 0; i < 2; ++i) {
    if (isUnknown) signs[i] = VekIntersectionSignUnknown;
    // A slanting contact with a plane keeps its signature and loses the crossing alone.
    if (isUnknown || isSlanting) crossings[i] = VekIntersectionCrossingUnknown;
  }
}

// Compares the cross product of the normals with the direction of the curve and returns the cosine
// between them, near 1 or -1 for a true tangent. Normals z and y with a curve along x give z ^ y =
// -x, hence -1. A result of 0 means undecided; squareSine then tells why: it stays -1 at an
// irregular place and is small where the surfaces are tangent.
double EvalLocalSignature(VekSoftwareConfiguration*, VekSurface* const surfaces[2], const VekSurParam params[2],
                          const double tangent[4], double angularTol, const VekTolerance&, double& squareSine,
                          int& normalsSign) {
  squareSine = -1, normalsSign = 0;
  VekMathVector normals[2], along(0, 0, 0);
  for (int i = 0; i < 2; ++i) {
    VekMathVector su, sv;
    surfaces[i]->EvalFirstDeriv(params[i], su, sv);
    if (!IsARegularParam(su, sv)) return 0;  // at an apex only rounding is left of one of them
    normals[i] = su ^ sv;
    normals[i].Normalize();
    along += su * tangent[2 * i] + sv * tangent[2 * i + 1];
  }
  const double cosine = normals[0] * normals[1];
  normalsSign = cosine > 0 ? 1 : cosine < 0 ? -1 : 0;
  const VekMathVector across = normals[0] ^ normals[1];
  squareSine = across.SquareNorm();
  const double square = squareSine * along.SquareNorm();
  if (squareSine <= angularTol * angularTol || !(square > 0)) return 0;
  const double signature = across * along / std::sqrt(square);
  return std::fabs(signature) > angularTol ? signature : 0;
}

// Gives the normal curvature of both surfaces across the curve, not along it. The sign follows u ^
// v of the surface concerned. On failure it returns 0 and both curvatures are 0, even if the first
// surface could be evaluated.
int EvalNormalCurvatures(VekSoftwareConfiguration*, VekSurface* const surfaces[2], const VekSurParam params[2],
                         const double tangent[4], const VekTolerance&, double curvatures[2]) {
  curvatures[0] = curvatures[1] = 0;
  double found[2];
  for (int i = 0; i < 2; ++i) {
    VekMathVector u, v, uu, uv, vv;
    surfaces[i]->EvalFirstDeriv(params[i], u, v);
    surfaces[i]->EvalSecondDeriv(params[i], uu, uv, vv);
    const VekMathVector normal = u ^ v, across = normal ^ (u * tangent[2 * i] + v * tangent[2 * i + 1]);
    const double square = normal.SquareNorm(), width = across.SquareNorm();
    if (!(square > 0) || !(width > 0)) return 0;
    // Solves across = u * a + v * b by cross products, which needs no orthogonal derivatives. With
    // u = x, v = y and a curve along u, across is y, so a = 0 and b = 1, and vv alone counts.
    const double a = ((across ^ v) * normal) / square, b = ((u ^ across) * normal) / square;
    found[i] = (uu * (a * a) + uv * (2 * a * b) + vv * (b * b)) * normal / (std::sqrt(square) * width);
  }
  std::copy_n(found, 2, curvatures);
  return 1;
}
