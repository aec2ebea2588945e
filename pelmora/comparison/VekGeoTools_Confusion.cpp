/*
 * Decides whether two places on a curve or surface, or two stretches of curves, coincide within a
 * length. The overload for points of an edge curve turns them into parameters and calls the one
 * for curve parameters, which settles the plain cases itself, nearly equal parameters or points
 * too far apart, and leaves the rest to an operator. Surface parameters and curve stretches go
 * straight to theirs.
 */
#include <cmath>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrvCx2.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSurCx2.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekRaiseInput.h"

// The functions of VekGeoTools that need operators of this family.

namespace {

// Ends the lock that the confusion test may take, also when it raises an error.
struct HeldCurve {
  const VekCurve* curve;
  int locked = 0;
  ~HeldCurve() { VekReleaseHeldGeometry(locked, curve, 1); }
};

}  // namespace

VekBoolean VekGeoTools::VekGetConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekCrvParam& p1, const VekCrvParam& p2, const VekCurve* curve,
                                        double length, int check) {
  if (VekReportIf(!factory || !curve)) return 0;
  // Parameters of another curve would give meaningless points, so they raise an error. The
  // overload for points passes check = 0, since it asks for the parameters on this very curve.
  if (check && (p1.GetReference() != curve->GetParamReference() || p2.GetReference() != curve->GetParamReference()))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnCurve", "VekCurve");
  // On one arc a tiny parameter difference is enough for a yes without evaluating. Even equal
  // parameters need a length above 0 here; otherwise the test goes on.
  if (p1.GetArc() == p2.GetArc()) {
    const double difference = std::fabs(p1 - p2);
    if (difference < length && (difference == 0 || difference < factory->GetToleranceObject().MinLength())) return 1;
  }
  const VekMathPoint point1 = curve->EvalPoint(p1), point2 = curve->EvalPoint(p2);
  // Comparing squares saves a root. Closeness is only a necessary condition: within the length the
  // operator still decides.
  if (point1.SquareDistanceTo(point2) > length * length) return 0;
  HeldCurve held{curve};
  // The operator gets the lower parameter first. The points are swapped along with the parameters,
  // so that each pair stays together.
  const bool inOrder = !(p1 >= p2);
  return VekConfusionPtOnCrvPtOnCrvCx2::ComputeConfusion(configuration, curve, inOrder ? p1 : p2, inOrder ? p2 : p1,
                                                         inOrder ? point1 : point2, inOrder ? point2 : point1, length,
                                                         held.locked);
}

VekBoolean VekGeoTools::VekGetConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekSurParam& p1, const VekSurParam& p2, const VekSurface* surface,
                                        double length) {
  return VekConfusionPtOnSurPtOnSurCx2::RunStatic(factory, configuration, p1, p2, surface, length);
}

VekBoolean VekGeoTools::VekGetConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2,
                                        const VekCurve* curve, double length) {
  if (VekReportIf(!point1 || !point2)) return 0;
  // The same point needs no curve, so this yes comes before the curve is checked.
  if (point1 == point2) return 1;
  if (VekReportIf(!curve)) return 0;
  VekCrvParam p1, p2;
  // A point without a parameter on the curve is no place on it.
  if (!point1->GetParam(curve, p1) || !point2->GetParam(curve, p2)) return 0;
  return VekGetConfusion(factory, configuration, p1, p2, curve, length, 0);
}

VekBoolean VekGeoTools::TryLinearConfusion(VekGeoFactory* factory, const VekCurve* c1, const VekCurve* c2,
                                           const VekCrvParam& start1, const VekCrvParam& end1,
                                           const VekCrvParam& start2, const VekCrvParam& end2, double length,
                                           short level) {
  // From this level on the length is widened by Epsg; lower levels keep the narrower test.
  if (level >= VekOzmVersionLevel_InclusionAndConfusion_AddEpsToTol) length += VekToleranceOf(factory).Epsg();
  double maxSquareGap = 0;
  return VekConfusionCrvCrvCx2::SampleConfusion(c1, c2, start1, end1, start2, end2, length, maxSquareGap, false);
}
