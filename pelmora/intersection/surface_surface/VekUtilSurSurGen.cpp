/*
 * Measures how near two polylines come to each other and recognises simple shapes in intersection
 * curves. Distance compares the segments of both polylines in pairs and gives the shortest
 * distance with its places as shares of the polylines. The two tests build a result curve from
 * four-dimensional points and ask it whether it is a circle on one surface or a line on both.
 * Their return value tells whether the input could be tested, and `found` whether the shape is
 * there.
 */
#include "pelmora/intersection/VekUtilSurSurGen.h"

#include <algorithm>
#include <cmath>

#include "VekCylinder.h"
#include "VekFactoryTools.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

double VekUtilSurSurGen::Distance(VekSoftwareConfiguration* configuration, int n1, const double (*first)[3], int n2,
                                  const double (*second)[3], const VekTolerance& tolerance, double& u1, double& u2,
                                  int& found, int withMidpoints) {
  constexpr double kBeyondAnyModel = 1e20, kMidpointShare = 1.2;
  // With midpoints, each segment spans two steps and the point between its ends is the middle of
  // the curve there. The counts must then be odd for the last point to take part.
  const int step = withMidpoints ? 2 : 1, counts[2] = {n1, n2};
  const double slack = 0.5 * tolerance.LengthFactor();
  const bool reachesBeyondEnds =
      GetOzmLevel(configuration, "VekUtilSurSurGen::Distance") >= VekOzmVersionLevel_IntersectionSurSur_LineLineInter;
  const auto getPoint = [](const double* p) { return VekMathPoint(p[0], p[1], p[2]); };
  double least = 0;
  found = 0;
  // This zero is no distance: only `found` tells it from polylines that meet.
  if (VekReportMissingItems(n1, first) || VekReportMissingItems(n2, second)) return 0;
  for (int i = 0; i + step < n1; i += step)
    for (int j = 0; j + step < n2; j += step) {
      const int starts[2] = {i, j};
      const VekMathPoint ends[2][2] = {{getPoint(first[i]), getPoint(first[i + step])},
                                       {getPoint(second[j]), getPoint(second[j + step])}};
      const VekMathVector a = ends[0][1] - ends[0][0], b = ends[1][1] - ends[1][0], w = ends[0][0] - ends[1][0];
      // The area is aa * bb times the squared sine of the angle between the segments. Segments
      // without length or nearly parallel ones would spoil the divisions by it below, so such
      // pairs are skipped.
      const double aa = a * a, bb = b * b, ab = a * b, area = aa * bb - ab * ab;
      if (std::min(aa, bb) < tolerance.SquareEpsg() || area <= tolerance.RelativeEpsilon() * aa * bb) continue;
      double t[2] = {((b * w) * ab - (a * w) * bb) / area, ((b * w) * aa - (a * w) * ab) / area};
      const VekMathPoint nearest[2] = {ends[0][0] + a * t[0], ends[1][0] + b * t[1]};
      const VekMathPoint middles[2] = {getPoint(first[i + 1]), getPoint(second[j + 1])};
      for (int k = 0; k < 2; ++k) {
        const double bound = t[k] < 0 ? 0 : 1;
        if (t[k] >= 0 && t[k] <= 1) continue;
        // This asks whether the bound is an end of the whole polyline. Without midpoints, and from
        // the configured level on, a nearest place beyond such an end is drawn back to it however
        // far off it is. Otherwise it must lie within the slack, which is a share of the segment
        // and not a length.
        const bool isLast = bound == 0 ? starts[k] == 0 : starts[k] + step == counts[k] - 1;
        if (withMidpoints) {
          // The curve bulges out to its middle: an end that is near enough is taken.
          const VekMathPoint& other = nearest[1 - k];
          // The measure is how far the nearest place on the other chord lies from the middle of
          // the other curve. If that is 1.0, an end 1.1 away is taken, as 1.2 > 1.1, but one 1.3
          // away is not.
          if (kMidpointShare * other.DistanceTo(middles[1 - k]) > other.DistanceTo(ends[k][bound == 0 ? 0 : 1]))
            t[k] = bound;
        } else if ((reachesBeyondEnds && isLast) || std::fabs(t[k] - bound) < slack) {
          t[k] = bound;
        }
      }
      // A place that is still outside its segment rejects the pair, even if the other place was
      // moved to an end.
      if (std::min(t[0], t[1]) < 0 || std::max(t[0], t[1]) > 1) continue;
      const double distance = (ends[0][0] + a * t[0]).DistanceTo(ends[1][0] + b * t[1]);
      if (found && distance >= least) continue;
      found = 1, least = distance;
      // The shares go by the number of points, not by length: with 5 points and midpoints, the
      // middle of the segment from point 2 to point 4 gives (2 + 0.5 * 2) / 4 = 0.75.
      u1 = (i + t[0] * step) / (n1 - 1), u2 = (j + t[1] * step) / (n2 - 1);
    }
  return found ? least : kBeyondAnyModel * tolerance.Scale();
}

bool VekUtilSurSurGen::Test4dDataForPLinePCircle(VekSoftwareConfiguration* configuration, double resolution,
                                                 const VekTolerance& tolerance, const VekMathSetOfPointsND* points,
                                                 VekSurface* first, VekSurface* second, bool allowsRevolution,
                                                 bool& found, bool& isCircleOnSecond, VekSurParam& lineStart,
                                                 VekSurParam& lineEnd, VekSurParam& circleStart, VekSurParam& circleEnd,
                                                 VekSurParam& centre, double& radius, double& startAngle,
                                                 double& endAngle, bool& isTorusMeridian, bool& isGreatCircle,
                                                 short frontier, const VekMathVector* direction) {
  found = isCircleOnSecond = isTorusMeridian = isGreatCircle = false;
  if (!points || !first || !second) {
    VekOzmnull();
    return false;
  }
  if (resolution < 0 || points->GetDimension() != 4 || points->GetNumberOfPoints() < 2) return false;
  VekSurSurResultCurve curve(first->GetFactory(), configuration, first, second, new VekMathSetOfPointsND(*points),
                             VekIntersectionSurSurGen::CurveMarched, nullptr, nullptr);
  int side;
  double place[2], size, angles[2];
  // From here on the input was fit for the test, so the exits return true and leave `found` false.
  // A circle on the surface that `frontier` names does not count.
  if (!curve.GetCircle(side, place, size, angles[0], angles[1]) || frontier == side) return true;
  VekSurface* const surfaces[2] = {first, second};
  const VekSurface *const plane = surfaces[side], *const other = surfaces[1 - side];
  if (!allowsRevolution && !other->GetBasicSurface()->IsATypeOf(VekCylinder::kType)) return true;
  VekSurParam starts[2], ends[2];
  curve.GetExtremityParams(starts, ends);
  VekMathVector normal;
  plane->EvalNormal(starts[side], normal);
  // A given direction must lie in the plane of the circle, which means at right angles to its
  // normal.
  if (direction && !direction->IsOrthogonal(normal)) return true;

  found = true, isCircleOnSecond = side == 1;
  lineStart = starts[1 - side], lineEnd = ends[1 - side];
  circleStart = starts[side], circleEnd = ends[side];
  centre = plane->CreateParam(place[0], place[1]);
  radius = size;
  // Sorting the angles loses the direction of the curve, which the start and end parameters keep.
  startAngle = std::min(angles[0], angles[1]), endAngle = std::max(angles[0], angles[1]);
  // Whole turns are taken off so that the start lies within the first turn: -90 and 90 degrees
  // become 270 and 450. The small addend makes a start just below a full turn count as that turn,
  // so it becomes 0 instead of nearly 360 degrees.
  const double turns = std::floor(startAngle / Vek2PI + tolerance.RelativeEpsilon()) * Vek2PI;
  startAngle = std::max(startAngle - turns, 0.), endAngle -= turns;
  const bool isMeridian = std::fabs(lineStart.GetParamU() - lineEnd.GetParamU()) <= tolerance.Epsg();
  isTorusMeridian = isMeridian && other->GetBasicSurface()->IsATypeOf(VekTorus::kType);
  isGreatCircle = isMeridian && other->GetBasicSurface()->IsATypeOf(VekSphere::kType);
  return true;
}

bool VekUtilSurSurGen::Test4dDataForTwoPLines(VekSoftwareConfiguration* configuration, const VekTolerance&,
                                              const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                                              const VekMathSetOfPointsND* firstDerivatives,
                                              const VekMathSetOfPointsND* secondDerivatives, VekSurface* first,
                                              VekSurface* second, VekFunctionIntersectionSurSur*, bool& found,
                                              VekSurParam& start1, VekSurParam& end1, VekSurParam& start2,
                                              VekSurParam& end2) {
  found = false;
  if (!params || !points || !firstDerivatives || !secondDerivatives || !first || !second) {
    VekOzmnull();
    return false;
  }
  const int n = points->GetNumberOfPoints();
  if (n < 2 || params->GetDimension() != 1 || params->GetNumberOfPoints() != n) return false;
  // The sets run in parallel, with one entry for each place on the curve, so their counts must
  // agree.
  for (const VekMathSetOfPointsND* set : {points, firstDerivatives, secondDerivatives})
    if (set->GetDimension() != 4 || set->GetNumberOfPoints() != n) return false;
  VekSurSurResultCurve curve(first->GetFactory(), configuration, first, second, new VekMathSetOfPointsND(*points),
                             VekIntersectionSurSurGen::CurveMarched, nullptr, nullptr);
  found = curve.IsPLinePLine();
  if (!found) return true;
  VekSurParam starts[2], ends[2];
  curve.GetExtremityParams(starts, ends);
  start1 = starts[0], end1 = ends[0], start2 = starts[1], end2 = ends[1];
  return true;
}
