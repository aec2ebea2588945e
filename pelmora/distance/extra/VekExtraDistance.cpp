/*
 * Offers one call for each pairing of curves, surfaces and points, in two families.
 * `ComputeExtraDistance` looks for distances of the requested types, and `WhichExtraDistance`
 * tells which types a known distance between two points has. The overloads only wrap their
 * arguments as elements; `Compute` and `Recognize` then create an operator for that one call, run
 * it, copy out its results and return its diagnostic.
 */
#include "pelmora/distance/VekExtraDistance.h"

#include "VekPoint.h"
#include "pelmora/distance/VekExtraDistanceComputation.h"
#include "pelmora/distance/VekExtraDistanceRecognition.h"

// The cast is needed because the constant doesn't fit a positive 32-bit int; as an int it is
// negative.
static constexpr int kFail = static_cast<int>(0x80004005);

VekExtraDistance::VekExtraDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : VekGeoOperator(factory), configuration_(configuration) {}

// The pack `results` takes whatever outputs the pairing has, and their order must match an
// overload of `Get` on the computation. The types come in by value, so a caller may pass the same
// variables again as results.
template <class... Results>
int VekExtraDistance::Compute(const VekExtraDistanceElement& first, const VekExtraDistanceElement& second,
                              VekLocalDistanceType type1, VekLocalDistanceType type2, Results&... results) {
  VekExtraDistanceComputation op(GetFactory(), configuration_.Get(), first, second, type1, type2);
  op.Run();
  // The results are fetched whatever the outcome of the run, so callers should look at the
  // returned diagnostic before using them.
  op.Get(results...);
  return op.GetDiag();
}

// The types go both ways: on entry they say what is wanted on each curve, and on return they hold
// what the computation reports.
int VekExtraDistance::ComputeExtraDistance(VekCurve* curve1, const VekCrvLimits* limits1, VekCurve* curve2,
                                           const VekCrvLimits* limits2, VekLocalDistanceType& type1,
                                           VekLocalDistanceType& type2, VekRawColldouble& distances,
                                           VekListPtrVekCrvParam& params1, VekListPtrVekCrvParam& params2) {
  return Compute({curve1, limits1}, {curve2, limits2}, type1, type2, type1, type2, distances, params1, params2);
}

int VekExtraDistance::ComputeExtraDistance(VekCurve* curve, const VekCrvLimits* limits, VekPoint* point,
                                           VekLocalDistanceType& type, VekRawColldouble& distances,
                                           VekListPtrVekCrvParam& params) {
  // The point is dereferenced on the next line, so a null one is turned away first. The type and
  // the lists then keep what the caller had in them.
  if (!point) return kFail;
  // A point has no type of its own, so its side is given as `LocalDistanceNone`, and neither a
  // type nor parameters are returned for it.
  return Compute({curve, limits}, point->GetMathPoint(), type, LocalDistanceNone, type, distances, params);
}

int VekExtraDistance::ComputeExtraDistance(VekSurface* surface1, const VekSurLimits* limits1, VekSurface* surface2,
                                           const VekSurLimits* limits2, VekLocalDistanceType& type1,
                                           VekLocalDistanceType& type2, VekRawColldouble& distances,
                                           VekListPtrVekSurParam& params1, VekListPtrVekSurParam& params2) {
  return Compute({surface1, limits1}, {surface2, limits2}, type1, type2, type1, type2, distances, params1, params2);
}

// The surface is the first element here, so `type1` and `surParams` belong to it, and `type2` and
// `crvParams` to the curve. Swapping the elements would mean swapping the results too.
int VekExtraDistance::ComputeExtraDistance(VekSurface* surface, const VekSurLimits* surLimits, VekCurve* curve,
                                           const VekCrvLimits* crvLimits, VekLocalDistanceType& type1,
                                           VekLocalDistanceType& type2, VekRawColldouble& distances,
                                           VekListPtrVekSurParam& surParams, VekListPtrVekCrvParam& crvParams) {
  return Compute({surface, surLimits}, {curve, crvLimits}, type1, type2, type1, type2, distances, surParams, crvParams);
}

int VekExtraDistance::ComputeExtraDistance(VekSurface* surface, const VekSurLimits* limits, VekPoint* point,
                                           VekLocalDistanceType& type, VekRawColldouble& distances,
                                           VekListPtrVekSurParam& params) {
  if (!point) return kFail;
  return Compute({surface, limits}, point->GetMathPoint(), type, LocalDistanceNone, type, distances, params);
}

// Shared by all the `WhichExtraDistance` overloads. Here the types are results only and their
// values on entry aren't used, unlike in `Compute`. `point1` goes with the first element and
// `point2` with the second.
int VekExtraDistance::Recognize(const VekExtraDistanceElement& first, const VekExtraDistanceElement& second,
                                double distance, const VekMathPoint& point1, const VekMathPoint& point2,
                                VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant) {
  VekExtraDistanceRecognition op(GetFactory(), configuration_.Get(), first, second, distance, point1, point2);
  op.Run();
  op.Get(type1, type2, isConstant);
  return op.GetDiag();
}

int VekExtraDistance::WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2,
                                         VekCurve* curve1, const VekCrvLimits* limits1, VekCurve* curve2,
                                         const VekCrvLimits* limits2, VekLocalDistanceType& type1,
                                         VekLocalDistanceType& type2, uchar& isConstant) {
  return Recognize({curve1, limits1}, {curve2, limits2}, distance, point1, point2, type1, type2, isConstant);
}

int VekExtraDistance::WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2,
                                         VekCurve* curve, const VekCrvLimits* limits, VekLocalDistanceType& type,
                                         uchar& isConstant) {
  // `Recognize` reports a type for both sides. The one for the point has no meaning to the caller
  // and is dropped with this local.
  VekLocalDistanceType other = LocalDistanceNone;
  // `point2` serves twice: as the second element itself and as the place on it where the distance
  // ends.
  return Recognize({curve, limits}, point2, distance, point1, point2, type, other, isConstant);
}

int VekExtraDistance::WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2,
                                         VekSurface* surface1, const VekSurLimits* limits1, VekSurface* surface2,
                                         const VekSurLimits* limits2, VekLocalDistanceType& type1,
                                         VekLocalDistanceType& type2, uchar& isConstant) {
  return Recognize({surface1, limits1}, {surface2, limits2}, distance, point1, point2, type1, type2, isConstant);
}

int VekExtraDistance::WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2,
                                         VekSurface* surface, const VekSurLimits* limits, VekLocalDistanceType& type,
                                         uchar& isConstant) {
  VekLocalDistanceType other = LocalDistanceNone;
  return Recognize({surface, limits}, point2, distance, point1, point2, type, other, isConstant);
}

// As in the matching `ComputeExtraDistance`, the surface comes first: `point1` and `type1` are for
// the surface, `point2` and `type2` for the curve.
int VekExtraDistance::WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2,
                                         VekSurface* surface, const VekSurLimits* surLimits, VekCurve* curve,
                                         const VekCrvLimits* crvLimits, VekLocalDistanceType& type1,
                                         VekLocalDistanceType& type2, uchar& isConstant) {
  return Recognize({surface, surLimits}, {curve, crvLimits}, distance, point1, point2, type1, type2, isConstant);
}
