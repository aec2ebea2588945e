/*
 * Predicts how far a surface must be extended to reach a curve. The surface is replaced by its
 * tangent plane at a given parameter, the plane is met with the curve or its chord depending on
 * the version level, and the meeting point is converted back to surface parameters. The ratio
 * compares the extended range with the present one. False means no prediction, with the ratio left
 * at 0.
 */
#include <algorithm>
#include <memory>
#include <optional>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMathLine.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekTemporary.h"
#include "VekToleranceOf.h"
#include "pelmora/extension/VekExtrapolSurfaces.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

namespace {

// The older rule: the straight line through the ends of the curve.
std::optional<VekMathPoint> MeetChord(const VekMathPlane& plane, const VekCurve& curve, const VekCrvLimits& range,
                                      const VekTolerance& tolerance) {
  const VekMathPoint low = curve.EvalPoint(range.GetLow()), high = curve.EvalPoint(range.GetHigh());
  // A closed curve has coinciding ends and so no chord.
  if (low.DistanceTo(high) < tolerance.Epsg()) return {};
  const VekMathLine chord(low, high);
  const double slope = chord.GetDirection() * plane.GetNormal();
  double u, v, t;
  // A chord that runs nearly along the plane is refused, as its meeting point would be far away
  // and unstable. The parameter t is not examined, so the point may lie beyond the curve's ends.
  if (slope * slope < tolerance.RelativeEpsilon() || Intersect(plane, chord, tolerance.AngleEpsilon(), u, v, t) != 1)
    return {};
  return plane.EvalPoint(u, v);
}

// The point of the curve itself that is nearest to the plane's origin.
std::optional<VekMathPoint> MeetCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekMathPlane& plane, VekCurve* curve, const VekCrvLimits& range) {
  const VekTemporary<VekPlane> surface(factory->CreatePlane(plane));
  const std::unique_ptr<VekIntersectionCrvSur> meeting(
      VekCreateIntersection(factory, configuration, curve, surface.get(), VekSkillUnrun));
  meeting->SetCurveLimits(range);
  meeting->Run();
  std::optional<VekMathPoint> nearest;
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    const VekMathPoint point = surface->EvalPoint(meeting->GetSurfaceParam());
    if (!nearest || point.DistanceTo(plane.GetOrigin()) < nearest->DistanceTo(plane.GetOrigin())) nearest = point;
  }
  return nearest;
}

}  // namespace

bool GetExtrapolSurfaceHeuristicRatio(const VekSurface* surface, const VekSurLimits& limits, VekCurve* curve,
                                      const VekCrvLimits* curveLimits, const VekSurParam& param, VekSurParam& predicted,
                                      double& ratio, VekSoftwareConfiguration* configuration) {
  ratio = 0;
  if (VekReportMissing(surface, curve) || limits.IsEmpty()) return false;
  VekGeoFactory* const factory = surface->GetFactory();
  const VekTolerance& tolerance = VekToleranceOf(factory);
  const VekMathPoint origin = surface->EvalPoint(param);
  VekMathVector Su, Sv;
  surface->EvalFirstDeriv(param, Su, Sv);
  const VekMathVector normal = Su ^ Sv;
  const double area = normal.SquareNorm();
  // Refuses a place where Su and Sv are nearly parallel. The comparison includes equality so that
  // a zero derivative, with 0 on both sides, is caught before the divisions by area.
  if (area <= tolerance.SquareRelativeEpsilon() * Su.SquareNorm() * Sv.SquareNorm()) return false;

  const VekMathPlane tangent(origin, Su, Sv);
  const VekCrvLimits range = curveLimits && !curveLimits->IsEmpty() ? *curveLimits : curve->GetLimits();
  const bool isExact =
      GetOzmLevel(configuration, "NewHeuristic") >= VekOzmVersionLevel_Ribbon_ComplExtrapolExactPrediction;
  if (isExact && !factory) return false;
  const std::optional<VekMathPoint> meeting =
      isExact ? MeetCurve(factory, configuration, tangent, curve, range) : MeetChord(tangent, *curve, range, tolerance);
  if (!meeting) return false;

  const VekMathVector way = *meeting - origin;
  // Splits way into a * Su + b * Sv; each cross product is perpendicular to one derivative and so
  // isolates the other's share. With Su = (2, 0, 0), Sv = (0, 1, 0) and way = (3, 4, 0) the steps
  // are 6 / 4 = 1.5 and 16 / 4 = 4.
  const double at[] = {param.GetParamU() + way * (Sv ^ normal) / area, param.GetParamV() + way * (normal ^ Su) / area};
  predicted = surface->CreateParam(at[0], at[1]);
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  constexpr double kSurplus = 1.2, kMost = 100;
  for (int k = 0; k < 2; ++k) {
    // Measured from the opposite limit, so it is the whole length after extension. For limits 0 to
    // 10 and a prediction of 15 the ratio is 1.2 * 15 / 10 = 1.8. A prediction inside the limits
    // adds nothing, and a ratio of 0 with a true result means that no extension is needed.
    const double beyond = at[k] < low[k] ? high[k] - at[k] : at[k] > high[k] ? at[k] - low[k] : 0;
    if (beyond > 0) ratio = std::max(ratio, std::min(kMost, kSurplus * beyond / (high[k] - low[k])));
  }
  return true;
}
