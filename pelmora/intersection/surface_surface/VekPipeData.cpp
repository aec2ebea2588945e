/*
 * Tells whether a tube of constant radius can be ruled out as meeting another tube, a curve, a box
 * or a surface. GetPipeData fills a VekPipeData with the radius, a spine polyline and that
 * polyline's deviation. The tests then measure between straight pieces of the spines and allow for
 * the deviations and the asked distance. Apart from null input, 0 means that the measures keep the
 * two apart, and 1 means that they may meet, which is also the answer without a usable spine.
 */
#include "pelmora/intersection/VekPipeData.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekGenericFillet.h"
#include "VekMathBox.h"
#include "VekMathChord.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSolveOnHermiteQuintic.h"

namespace {

VekMathPoint GetPoint(const VekMathSetOfPointsND& line, int i) {
  return VekMathPoint(line[i][0], line[i][1], line[i][2]);
}

double DistanceToSegment(const VekMathPoint& p, const VekMathPoint& a, const VekMathPoint& b) {
  return VekDistanceToChord(p - a, b - a);
}

// The nearest places are an end of one segment and some place of the other, or inner places of
// both. For a = (0,0,0), b = (2,0,0), c = (1,-1,3), d = (1,1,3) the normal n is (0,0,4), s and t
// are both 0.5, and 12 / 4 = 3 beats the sqrt(10) found from the ends.
double DistanceOfSegments(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c, const VekMathPoint& d) {
  double nearest = std::min(
      {DistanceToSegment(a, c, d), DistanceToSegment(b, c, d), DistanceToSegment(c, a, b), DistanceToSegment(d, a, b)});
  // Or between inner places, on the common perpendicular.
  const VekMathVector u = b - a, v = d - c, r = c - a, n = u ^ v;
  const double square = n.SquareNorm();
  // Zero for parallel segments, where the distances from the ends are enough and the division
  // below would fail.
  if (square > 0) {
    const double s = ((r ^ v) * n) / square, t = ((r ^ u) * n) / square;
    if (s > 0 && s < 1 && t > 0 && t < 1) nearest = std::min(nearest, std::fabs(r * n) / std::sqrt(square));
  }
  return nearest;
}

template <class Measure>
double FindLeast(const VekMathSetOfPointsND& line, const Measure& measure) {
  // Stays 1e300 for a line of fewer than two places, so callers test with HasSpine first.
  double least = 1e300;
  for (int i = 0; i + 1 < line.GetNumberOfPoints(); ++i)
    least = std::min(least, measure(GetPoint(line, i), GetPoint(line, i + 1)));
  return least;
}

// How far the places of one polyline are from the other at most. A segment is no farther from a segment than its ends.
double GetDeviation(const VekMathSetOfPointsND& line, const VekMathSetOfPointsND& from) {
  double largest = 0;
  for (int i = 0; i + 1 < line.GetNumberOfPoints(); ++i) {
    const VekMathPoint a = GetPoint(line, i), b = GetPoint(line, i + 1);
    // Both ends must be near the same piece of `from`: the larger distance counts per piece, then
    // the least of all pieces. This may overrate the deviation but doesn't underrate it.
    largest = std::max(largest, FindLeast(from, [&](const VekMathPoint& c, const VekMathPoint& d) {
                         return std::max(DistanceToSegment(a, c, d), DistanceToSegment(b, c, d));
                       }));
  }
  return largest;
}

// IsPipe alone doesn't promise two places: IsPipeCurveIntersecting sets it before its polyline is
// made.
bool HasSpine(const VekPipeData& pipe) {
  return pipe.IsPipe && pipe.FindSpinePoints() && pipe.FindSpinePoints()->GetNumberOfPoints() > 1;
}

}  // namespace

VekMathSetOfPointsND* VekPipeData::GetSpinePoints() {
  if (!spine_) spine_ = std::make_unique<VekMathSetOfPointsND>(3);
  return spine_.get();
}

void GetPipeData(const VekSurface* surface, const VekSurface* basic, const VekSurLimits* limits, VekPipeData* pipe,
                 double tolerance) {
  if (!surface || !basic || !limits || !pipe) return VekOzmnull();
  // Reset before the type is tested, so that a reused object doesn't keep an old tube after an
  // early return.
  pipe->IsPipe = 0;
  pipe->Clear();
  if (!basic->IsATypeOf(VekGenericFillet::kType)) return;
  const auto& fillet = static_cast<const VekGenericFillet&>(*basic);
  // Sections of one radius around centres that do not follow the normals are no tube.
  if (!(fillet.GetCharacteristicValue() > 0) || fillet.GetNormalDeviation() > tolerance) return;
  pipe->Radius = fillet.GetCharacteristicValue();
  pipe->Side = fillet.GetSide();
  pipe->Deviation = fillet.GetSpine(*limits, *pipe->GetSpinePoints());
  pipe->IsPipe = pipe->GetSpinePoints()->GetNumberOfPoints() > 1;
}

int IsPipePipeIntersecting(VekSoftwareConfiguration*, const VekPipeData& first, const VekPipeData& second,
                           double distance, const VekTolerance&) {
  if (!HasSpine(first) || !HasSpine(second)) return 1;
  const VekMathSetOfPointsND &a = *first.FindSpinePoints(), &b = *second.FindSpinePoints();
  // With radii 10 and 3 and an unsure of 0.5, spines more than 13.5 apart rule out a meeting.
  const double unsure = first.Deviation + second.Deviation + distance;
  const double apart = FindLeast(a, [&](const VekMathPoint& p, const VekMathPoint& q) {
    return FindLeast(b, [&](const VekMathPoint& r, const VekMathPoint& s) { return DistanceOfSegments(p, q, r, s); });
  });
  if (apart > first.Radius + second.Radius + unsure) return 0;
  // One may run inside the other.
  const bool isFirstWider = first.Radius > second.Radius;
  // With the same numbers play is 6.5. If the narrow spine strays at most 4 from the wide one, the
  // narrow tube reaches 4 + 3 + 0.5 = 7.5, short of the wall at 10, and the answer is 0. For
  // nearly equal radii play isn't positive, and the deviation isn't measured.
  const double play = std::fabs(first.Radius - second.Radius) - unsure;
  return !(play > 0 && play > (isFirstWider ? GetDeviation(b, a) : GetDeviation(a, b)));
}

int IsPipeCurveIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& pipe, const VekCurve* curve,
                            const VekCrvLimits& limits, double distance, const VekTolerance& tolerance) {
  if (!curve) {
    VekOzmnull();
    return 0;
  }
  // The curve is treated as a tube whose deviation is the error of its polyline.
  VekPipeData thin;
  thin.IsPipe = 1;
  VekPolylineFromCurve(configuration, curve, limits, *thin.GetSpinePoints(), thin.Deviation);
  return IsPipePipeIntersecting(configuration, pipe, thin, distance, tolerance);
}

int IsPipeBoxIntersecting(VekSoftwareConfiguration*, const VekPipeData& pipe, const VekMathBox& box, double distance,
                          const VekTolerance&) {
  if (!HasSpine(pipe)) return 1;
  const VekMathSetOfPointsND& spine = *pipe.FindSpinePoints();
  VekMathBox near = box;
  // Growing the box instead of the spine reaches too far at its corners, which can only turn a 0
  // into a 1.
  near.Inflate(pipe.Radius + pipe.Deviation + distance);
  bool isOutside = true;
  for (int i = 0; i + 1 < spine.GetNumberOfPoints(); ++i)
    isOutside &= !near.IsIntersecting(GetPoint(spine, i), GetPoint(spine, i + 1));
  if (isOutside) return 0;
  // Inside the tube: the corners are near one piece of the spine, and so is everything between them.
  double c[6];
  box.GetLimits(c);
  // The bits of i choose a corner: 5 takes c[1], c[2] and c[5].
  const double farthest = FindLeast(spine, [&](const VekMathPoint& a, const VekMathPoint& b) {
    double largest = 0;
    for (int i = 0; i < 8; ++i)
      largest =
          std::max(largest, DistanceToSegment(VekMathPoint(c[i & 1], c[2 + (i >> 1 & 1)], c[4 + (i >> 2)]), a, b));
    return largest;
  });
  return !(pipe.Radius > farthest + pipe.Deviation + distance);
}

int IsPipeSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* const basics[2],
                              const VekSurLimits limits[2], const VekMathBox boxes[2], const VekPipeData pipes[2],
                              double distance) {
  if (!pipes[0].IsPipe && !pipes[1].IsPipe) return 1;
  // The wider tube is tested against the other surface's box, as it is the one that could enclose
  // it; if only one of them is a tube, it is that one.
  const int wide = pipes[0].IsPipe && (!pipes[1].IsPipe || pipes[0].Radius > pipes[1].Radius) ? 0 : 1;
  const VekSurface* const other = basics[1 - wide];
  if (!other) {
    VekOzmnull();
    return 0;
  }
  VekMathBox box = boxes[1 - wide];
  if (box.IsEmpty()) other->GetBoundingBox(limits[1 - wide], box);
  const VekTolerance& tolerance = other->GetToleranceObject();
  if (!IsPipeBoxIntersecting(configuration, pipes[wide], box, distance, tolerance)) return 0;
  // Gives 1 when the other surface is no tube.
  return IsPipePipeIntersecting(configuration, pipes[0], pipes[1], distance, tolerance);
}
