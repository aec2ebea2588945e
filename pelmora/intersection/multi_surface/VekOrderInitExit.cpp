// Where the ends of a curve lie among the points that it shall pass.

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTools.h"
#include "VekMathVector.h"
#include "VekReportIf.h"
#include "VekToleranceOf.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"

// Projects the point onto the segment from a to b and gives the squared distance to its foot.
// After a null point or a failed projection squareDistance is left as it was, so look at the
// result first.
bool VekIntersectionMultiSurfaceSW_CheckSegmentProjection(const VekMathPoint* point, const double* a, const double* b,
                                                          const VekTolerance& tolerance, double& squareDistance) {
  if (VekReportIf(!point)) return false;
  const double p[3] = {(*point)[0], (*point)[1], (*point)[2]};
  double foot[3], ratio = 0;
  if (!VekProjectPointOnSegmentND(3, p, a, b, foot, ratio, tolerance)) return false;
  squareDistance = 0;
  for (int k = 0; k < 3; ++k) squareDistance += (foot[k] - p[k]) * (foot[k] - p[k]);
  return true;
}

// The list counts from 1 and holds the points to pass, then the init and the exit: of 7 entries, 1
// to 5 become samples 0 to 4, and 6 and 7 are the ends. Each row of placement takes the samples
// before and after one end, or -1. Returns 2, with placement untouched, when the ends coincide but
// the curve is open; otherwise 0, also for unusable arguments.
int VekIntersectionMultiSurface_OrderInitExit(VekGeoFactory* factory, VekListPtrVekMathPoint* points, uchar& closed,
                                              uchar& initExitSame, int (*placement)[2]) {
  closed = initExitSame = 0;
  if (VekReportIf(!factory || !points || points->Size() < 3)) return 0;
  const VekTolerance& tolerance = VekToleranceOf(factory);
  const double resolution = tolerance.Resolution();
  const int last = points->Size() - 3;
  VekMathSetOfPointsND samples(3);
  for (int i = 0; i <= last; ++i) {
    const VekMathPoint& point = *(*points)[i + 1];
    const double x[3] = {point[0], point[1], point[2]};
    samples.AddPoint(x);
  }
  const VekMathPoint* const ends[2] = {(*points)[last + 2], (*points)[last + 3]};
  closed = (*points)[1]->DistanceTo(*(*points)[last + 1]) < resolution;
  initExitSame = ends[0]->DistanceTo(*ends[1]) < resolution;
  if (!closed && initExitSame) return 2;

  std::fill_n(&placement[0][0], 4, -1);
  const VekMathPoint* unplaced[2] = {nullptr, nullptr};
  for (const int end : {0, 1}) {
    const double x[3] = {(*ends[end])[0], (*ends[end])[1], (*ends[end])[2]};
    int nearest = 0;
    const double distance = samples.DistanceMin(x, tolerance, nearest);
    // The first and the last sample of a loop are one place. The init takes 0 and the exit the
    // last, so that the way between them runs forward: with last = 4, an init nearest to 4 gets 0.
    if (closed && nearest == (end == 0 ? last : 0)) nearest = last - nearest;
    if (distance < resolution) {
      // An end on a sample gets one neighbour only, the init the sample after it and the exit the
      // one before it; the other slot stays -1.
      placement[end][end == 0 ? 1 : 0] = nearest;
      continue;
    }
    // The segments beside the nearest point, before and after it; in a loop those before its start are its last ones.
    bool isPlaced = false;
    for (const int step : {-1, 1}) {
      int from = nearest, to = nearest + step;
      // With last = 4 and nearest = 0, the step back takes the segment from 4 to 3.
      if (closed && to < 0) from = last, to = last - 1;
      if (closed && to > last) from = 0, to = 1;
      double square;
      if (isPlaced || to < 0 || to > last || from == to) continue;
      if (!VekIntersectionMultiSurfaceSW_CheckSegmentProjection(ends[end], samples[from], samples[to], tolerance,
                                                                square) ||
          !(square < tolerance.SquareResolution()))
        continue;
      placement[end][0] = std::min(from, to), placement[end][1] = std::max(from, to);
      isPlaced = true;
    }
    if (!isPlaced) unplaced[end] = ends[end];
  }
  if (unplaced[0] || unplaced[1])
    VekIntersectionMultiSurfaceSW_OrderInitExitBackup(unplaced[0], unplaced[1], samples, tolerance, placement);
  return 0;
}

// Places the ends that lie on no segment by the angle between the views from an end to two
// consecutive samples, which nears a half turn between them. With samples at x = 0, 1, 2 and an
// end at (1.5, 0.01, 0), the angles are about 0.01 and 3.10, so the end goes between 1 and 2. A
// null end is skipped.
int VekIntersectionMultiSurfaceSW_OrderInitExitBackup(const VekMathPoint* init, const VekMathPoint* exit,
                                                      const VekMathSetOfPointsND& samples,
                                                      const VekTolerance& tolerance, int (*placement)[2]) {
  const int n = samples.GetNumberOfPoints();
  if (VekReportIf((!init && !exit) || n == 0)) return 0;
  if (samples.GetDimension() != 3) return 0;
  const VekMathPoint* const ends[2] = {init, exit};
  for (const int end : {0, 1}) {
    if (!ends[end]) continue;
    const auto look = [&](int i) { return VekMathPoint(samples[i][0], samples[i][1], samples[i][2]) - *ends[end]; };
    constexpr double kBetween = 0.9 * VekPI;  // from here on the end lies between both points
    double widest = -1, nearest = HUGE_VAL;
    int byAngle = -1, byDistance = -1;
    for (int i = 1; i < n; ++i) {
      const VekMathVector before = look(i - 1), after = look(i);
      const double angle = std::atan2((before ^ after).Norm(), before * after);
      if (angle > widest) widest = angle, byAngle = i;
      double square;
      if (angle <= kBetween || !VekIntersectionMultiSurfaceSW_CheckSegmentProjection(ends[end], samples[i - 1],
                                                                                     samples[i], tolerance, square))
        continue;
      if (square < nearest) nearest = square, byDistance = i;
      if (square < tolerance.SquareResolution()) break;
    }
    // The nearest segment among those seen wide enough wins; when there is none, the widest angle
    // decides. With a single sample neither exists and placement stays as it is.
    const int chosen = byDistance > 0 ? byDistance : byAngle;
    if (chosen > 0) placement[end][0] = chosen - 1, placement[end][1] = chosen;
  }
  return 1;
}
