/*
 * Measures how near two segments come to each other and how far a polyline strays from a circle.
 * Both work with squares; the first also returns a square, while the second takes the root at the
 * end.
 */
#include "pelmora/intersection/VekPolylineDistances.h"

#include <algorithm>
#include <cmath>

#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector.h"
#include "VekTolerance.h"

// Returns the square of the distance, and through s and t, if given, the fractions of AB and CD
// where it is reached. Status 0 is the general case, 1 means parallel, and 2 means that a segment
// is too short: then the result is huge and s and t stay untouched.
double VekSegmentSegmentDistance(VekSoftwareConfiguration*, const VekMathPoint& A, const VekMathPoint& B,
                                 const VekMathPoint& C, const VekMathPoint& D, const VekTolerance& tolerance, double* s,
                                 double* t, int& status) {
  const VekMathVector u = B - A, w = D - C, r = C - A;
  const double uu = u.SquareNorm(), ww = w.SquareNorm();
  if (uu < tolerance.SquareEpsg() || ww < tolerance.SquareEpsg()) {
    status = 2;
    constexpr double kNone = 1e40;
    return tolerance.Scale() * kNone;
  }
  double best = 1e300, bestS = 0, bestT = 0;
  const auto tryPlace = [&](double onFirst, double onSecond) {
    const double square = (r + w * onSecond - u * onFirst).SquareNorm();
    if (square < best) best = square, bestS = onFirst, bestT = onSecond;
  };
  const VekMathVector normal = u ^ w;
  const double square = normal.SquareNorm();
  // The square of the normal is uu * ww times the squared sine of the angle, so this compares
  // angles whatever the lengths.
  status = square <= uu * ww * tolerance.SquareAngleEpsilon();
  bool isInside = false;
  if (!status) {
    const double onFirst = ((r ^ w) * normal) / square, onSecond = ((r ^ u) * normal) / square;
    isInside = onFirst >= 0 && onFirst <= 1 && onSecond >= 0 && onSecond <= 1;
    if (isInside) tryPlace(onFirst, onSecond);
  }
  if (!isInside) {  // then an end of one of them is nearest
    // Each end is projected onto the other segment and clamped to it. For A = (0,0,0), B =
    // (2,0,0), C = (3,1,0), D = (3,5,0) the lines cross at 1.5 of AB, which is outside; the end B
    // with C then gives 1 + 1 = 2.
    for (const double end : {0., 1.}) tryPlace(end, std::clamp((u * end - r) * w / ww, 0., 1.));
    for (const double end : {0., 1.}) tryPlace(std::clamp((r + w * end) * u / uu, 0., 1.), end);
  }
  if (s) *s = bestS;
  if (t) *t = bestT;
  return best < tolerance.SquareMinLength() ? 0 : best;
}

// A, B and N have to be perpendicular unit vectors, N along the axis. With fewer than two places
// the result is 0.
double VekMaxDistancePolylineToCircle(VekSoftwareConfiguration*, const VekMathSetOfPointsND& polyline, double radius,
                                      const VekMathPoint& centre, const VekMathVector& A, const VekMathVector& B,
                                      const VekMathVector& N) {
  double most = 0, last[3];
  const auto squareError = [&](double a, double b) {
    const double away = std::hypot(a, b) - radius;
    return away * away;
  };
  for (int i = 0; i < polyline.GetNumberOfPoints(); ++i) {
    const VekMathVector d = VekMathPoint(polyline[i][0], polyline[i][1], polyline[i][2]) - centre;
    const double next[3] = {d * A, d * B, d * N};
    if (i > 0) {
      double error = std::max(squareError(last[0], last[1]), squareError(next[0], next[1]));
      const double a = next[0] - last[0], b = next[1] - last[1];
      // The distance from the axis is greatest at an end and least at the foot of the
      // perpendicular. For radius 5, the chord from (3,4) to (-3,4) has ends without error, but
      // its foot (0,4) is off by 1.
      const double along = -(last[0] * a + last[1] * b), square = a * a + b * b;
      if (along > 0 && along < square)  // the chord passes the axis between its ends
        error = std::max(error, squareError(last[0] + along / square * a, last[1] + along / square * b));
      // The worst error in the plane and the worst height may lie at different places, so the sum
      // is an upper bound for the segment.
      most = std::max(most, error + std::max(last[2] * last[2], next[2] * next[2]));
    }
    std::copy_n(next, 3, last);
  }
  return std::sqrt(most);
}
