/*
 * Intersects lines in a plane, and cuts a line to the limits of a surface in that plane. The
 * clipping works on the line's parameter: each direction of the plane narrows a range, which then
 * narrows the caller's low and high.
 */
#include "pelmora/intersection/ClipPlaneLineToLimits.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathLine2D.h"
#include "VekMathPlane.h"
#include "VekOzmnull.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// Returns 1 for a crossing, 2 for coinciding lines and 0 for parallel ones apart; t1 and t2 are
// set only for 1. From (0, 0) along (1, 0) and (2, -1) along (0, 1) come t1 = 2 and t2 = 1.
int IntersectLines2D(VekSoftwareConfiguration*, const VekMathLine2D& first, const VekMathLine2D& second, double& t1,
                     double& t2, const VekTolerance& tolerance, double distance) {
  const VekMathVector2D u = first.GetVector(), v = second.GetVector(), between = second.GetOrigin() - first.GetOrigin();
  const double cross = u ^ v;
  if (u.IsParallel(v, tolerance.AngleEpsilon())) return std::fabs(between ^ v) < distance * v.Norm() ? 2 : 0;
  t1 = (between ^ v) / cross, t2 = (between ^ u) / cross;
  return 1;
}

int ClipPlaneLineToLimits(VekGeoFactory* factory, VekSoftwareConfiguration*, const VekMathLine2D& line,
                          const VekMathPlane& plane, const VekSurface* surface, const VekSurLimits* limits, double& low,
                          double& high, const VekTolerance& tolerance) {
  if (!factory || !surface || !limits) {
    VekOzmnull();
    return VekLineIsBeside;
  }
  // Two opposite corners suffice only if the limits form a rectangle along the plane's axes.
  double corners[2][2];
  plane.Project(surface->EvalPoint(limits->GetLow()), corners[0][0], corners[0][1]);
  plane.Project(surface->EvalPoint(limits->GetHigh()), corners[1][0], corners[1][1]);
  const double resolution = factory->GetResolution(), speed = line.GetVector().Norm();
  if (!(speed > 0)) return VekLineIsBeside;
  double in = -1e300, out = 1e300;
  bool isOnBorder = false;
  for (int k = 0; k < 2; ++k) {
    const double from = line.GetOrigin()[k], along = line.GetVector()[k];
    const auto [least, most] = std::minmax({corners[0][k], corners[1][k]});
    // Nearly parallel to this pair of borders: dividing would blow up, and the line is either
    // outside or not cut by them.
    if (std::fabs(along) <= tolerance.AngleEpsilon() * speed) {
      if (from < least - resolution || from > most + resolution) return VekLineIsBeside;
      isOnBorder |= std::min(std::fabs(from - least), std::fabs(from - most)) < resolution;
      continue;
    }
    // For limits 0..4 by 0..2 and a line from (0, 1) along (1, 1), the ranges 0..4 and -1..1 leave
    // 0..1.
    const auto [first, last] = std::minmax({(least - from) / along, (most - from) / along});
    in = std::max(in, first), out = std::min(out, last);
  }
  if ((in - out) * speed > resolution) return VekLineIsBeside;
  if (in > out) in = out = 0.5 * (in + out);  // through a corner
  const double snap = tolerance.Epsg() / speed;
  if (out < low - snap || in > high + snap) return VekRangeIsOutside;
  // Has to be decided before low and high change.
  const bool isInside = in < low - snap && out > high + snap;
  if (in > low + snap) low = std::min(in, high);
  if (out < high - snap) high = std::max(out, low);
  return isOnBorder ? VekLineIsOnBorder : isInside ? VekRangeIsInside : VekLineIsClipped;
}
