/*
 * Checks results of an intersection and raises an internal error where they contradict themselves.
 * One check takes a single edge curve and tests that its first two curves run together and are not
 * too short. The other takes lists of curves on two surfaces and looks for the same intersection
 * listed twice. Both measure against the resolution of the factory, and neither returns a verdict:
 * coming back without an error is the good result.
 */
#include "pelmora/intersection/VekCheckIntCurve.h"

#include <algorithm>
#include <memory>
#include <string>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/analysis/VekCheckGeometry.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekRaiseIntern.h"

// Callers rely on this not returning, so VekRaiseIntern has to leave for good.
[[noreturn]] static void RaiseDeviation(double distance) {
  VekRaiseIntern(VekGeoOpeInternError::MaxDeviation, std::to_string(distance).c_str());
}

void VekCheckIntCurve(const VekEdgeCurve* edgeCurve, VekSoftwareConfiguration* configuration) {
  // 99 steps make 100 places, both ends included.
  constexpr int kSteps = 99;
  if (GetCheckGeometry() != 1) return;
  if (!edgeCurve) return VekOzmnull();
  VekEdgeCurveIterator members(edgeCurve);
  const VekCurve *const first = members.Next(), *const second = first ? members.Next() : nullptr;
  // With fewer than two curves there is nothing to compare.
  if (!first || !second) return;
  const double resolution = edgeCurve->GetFactory()->GetResolution();
  double deviation = 0;
  for (int i = 0; i <= kSteps; ++i) {
    VekCrvParam at, on1, on2;
    at.SetParam(i / double{kSteps}, edgeCurve->GetLimits());
    // A place that cannot be carried over to both curves is left out and does not count as a
    // deviation.
    if (edgeCurve->GetEquivalentParam(at, edgeCurve, first, on1) != 0 ||
        edgeCurve->GetEquivalentParam(at, edgeCurve, second, on2) != 0)
      continue;
    deviation = std::max(deviation, first->EvalPoint(on1).DistanceTo(second->EvalPoint(on2)));
  }
  // Raised only after the loop, so that the error carries the widest distance, not the first one
  // beyond the resolution.
  if (deviation > resolution) RaiseDeviation(deviation);
  // A curve whose start and end coincide within the resolution is refused.
  for (const VekCurve* const curve : {first, second})
    if (VekGeoTools::VekGetConfusion(edgeCurve->GetFactory(), configuration, curve->GetStartLimit(),
                                     curve->GetEndLimit(), curve, resolution, 0))
      VekRaiseIntern(VekGeoOpeInternError::ShortLength);
}

namespace {

// Index 0 is the start and 1 the end in all three arrays, so they must be swapped together.
struct Ends {  // of a curve on its surface
  VekCrvParam params[2];
  VekMathPoint points[2];
  VekMathVector normals[2];

  explicit Ends(const VekPCurve& curve) : params{curve.GetStartLimit(), curve.GetEndLimit()} {
    for (int i = 0; i < 2; ++i) {
      VekSurParam at = curve.GetSurParam(params[i]);
      points[i] = curve.GetSurface()->EvalPoint(at);
      curve.GetSurface()->EvalNormal(at, normals[i]);
    }
  }
  void Turn() { std::swap(params[0], params[1]), std::swap(points[0], points[1]), std::swap(normals[0], normals[1]); }
  // Depends on direction: start is held against start and end against end.
  bool Meets(const Ends& other, double resolution) const {
    return points[0].DistanceTo(other.points[0]) < resolution && points[1].DistanceTo(other.points[1]) < resolution;
  }
};

}  // namespace

// Compares first[i] with second[j] for i below j only. Three entries give the pairs (0,1), (0,2)
// and (1,2).
void VekCheckListPCurves(VekSoftwareConfiguration* configuration, VekPCurve** first, VekPCurve** second, int count) {
  constexpr double kNearNormals = 0.5403023058681398;  // cosine of a radian
  constexpr double kWidest = 100;                      // resolutions
  if (count < 2) return;
  if (!first || !second) return VekOzmnull();
  for (int i = 0; i + 1 < count; ++i)
    for (int j = i + 1; j < count; ++j) {
      if (!first[i] || !second[j]) return VekOzmnull();
      VekGeoFactory* const factory = first[i]->GetFactory();
      const double resolution = factory->GetResolution();
      const Ends a(*first[i]);
      Ends b(*second[j]);
      // The opposite direction is tried first and undone if the ends do not meet. If they meet
      // both ways, as on a closed curve, b stays turned.
      b.Turn();
      if (!a.Meets(b, resolution)) b.Turn();
      // Returns whether the curves coincide within the tolerance and hands back their widest gap
      // through distance.
      const auto compare = [&](double tolerance, double& distance) {
        const std::unique_ptr<VekConfusionCrvCrv> confusion(VekCreateConfusion(
            factory, configuration, static_cast<const VekCurve*>(first[i]), static_cast<const VekCurve*>(second[j]),
            tolerance, a.params[0], a.params[1], b.params[0], b.params[1]));
        confusion->Run();
        distance = confusion->GetMaxGap();
        return confusion->GetConfusion();
      };
      double distance = 0;
      if (compare(resolution, distance)) RaiseDeviation(distance);
      // Curves that share both ends go on unless the normals differ by more than a radian at both
      // ends; one end with similar normals is enough.
      if (!a.Meets(b, resolution) ||
          (a.normals[0] * b.normals[0] < kNearNormals && a.normals[1] * b.normals[1] < kNearNormals))
        continue;
      // The verdict is not used here. The wider tolerance only serves to measure the distance for
      // the error that follows in either case.
      compare(kWidest * resolution, distance);
      RaiseDeviation(distance);
    }
}
