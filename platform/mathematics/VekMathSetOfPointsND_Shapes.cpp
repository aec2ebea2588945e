// Recognizes the shape of a set of points: a line, a circle. The conic has a file of its own.

#include <algorithm>
#include <cfloat>

#include "VekMathConstants.h"
#include "VekMathMxNFullMatrix.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"

int VekMathSetOfPointsND::IsLinear(int n, const int* coords, double distance, const VekTolerance& tolerance) const {
  const double allowed = distance > 0 ? distance : tolerance.Epsg();
  const auto at = [&](int i, int k) { return coords[k] < dim_ ? (*this)[i][coords[k]] : 0.0; };
  const auto squareGap = [&](int i, int j) {
    double sum = 0;
    for (int k = 0; k < n; ++k) sum += (at(i, k) - at(j, k)) * (at(i, k) - at(j, k));
    return sum;
  };
  const auto farthestFrom = [&](int from) {
    int farthest = from;
    double largest = 0;
    for (int i = 0; i < count_; ++i)
      if (const double square = squareGap(i, from); square > largest) largest = square, farthest = i;
    return farthest;
  };
  if (count_ < 2) return 0;
  // On a line, the point farthest from any is an end.
  const int first = farthestFrom(0), last = farthestFrom(first);
  const double length = std::sqrt(squareGap(first, last));
  if (length <= tolerance.Epsg()) return 0;
  for (int i = 0; i < count_; ++i) {
    double along = 0, rest = 0;
    for (int k = 0; k < n; ++k) along += (at(i, k) - at(first, k)) * ((at(last, k) - at(first, k)) / length);
    for (int k = 0; k < n; ++k) {
      const double gap = at(i, k) - (at(first, k) + along * ((at(last, k) - at(first, k)) / length));
      rest += gap * gap;
    }
    if (rest > allowed * allowed) return 0;
  }
  return 1;
}

namespace {

struct Circle {
  VekMathPoint2D centre;
  double radius;
  double Gap(const VekMathPoint2D& p) const { return p.DistanceTo(centre) - radius; }
};

double SquareSum(const std::vector<VekMathPoint2D>& points, const Circle& circle) {
  double sum = 0;
  for (const VekMathPoint2D& p : points) sum += circle.Gap(p) * circle.Gap(p);
  return sum;
}

// Three points that are far from each other, and the circle through them.
struct StartCircle {
  VekMathPoint2D a, b, c;
  double twiceArea;
  Circle circle;

  explicit StartCircle(const std::vector<VekMathPoint2D>& points) {
    const auto farthest = [&](auto measure) {
      return *std::max_element(points.begin(), points.end(), [&](const VekMathPoint2D& p, const VekMathPoint2D& q) {
        return measure(p) < measure(q);
      });
    };
    a = farthest([&](const VekMathPoint2D& p) { return p.SquareDistanceTo(points[0]); });
    b = farthest([&](const VekMathPoint2D& p) { return p.SquareDistanceTo(a); });
    const VekMathVector2D chord = b - a;
    c = farthest([&](const VekMathPoint2D& p) { return std::fabs(chord ^ (p - a)); });
    twiceArea = chord ^ (c - a);
    const double squareB = chord.SquareNorm(), squareC = c.SquareDistanceTo(a);
    const VekMathVector2D toC = c - a;
    circle.centre = a + VekMathVector2D((toC[1] * squareB - chord[1] * squareC) / (2 * twiceArea),
                                        (chord[0] * squareC - toC[0] * squareB) / (2 * twiceArea));
    circle.radius = circle.centre.DistanceTo(a);
  }
  bool IsStraight(double tol) const { return !(std::fabs(twiceArea) > tol * (b - a).Norm()); }

  // Whether a point shows that no circle at all passes all of them within `tol`. The powers of the points about such a
  // circle are at most `power`. Those about this circle differ from them by a linear function, which the three points
  // determine.
  bool IsRefuted(const std::vector<VekMathPoint2D>& points, double tol) const {
    const VekMathVector2D chord = b - a, toC = c - a, toCentre = circle.centre - a;
    const double inverse = (toC.Norm() + (b - c).Norm()) / std::fabs(twiceArea);  // how far a power moves the centre
    const double moved = 2 * inverse * tol;
    if (!(moved < 0.5)) return false;
    const double radius = (circle.radius + tol + inverse * tol * tol) / (1 - moved), power = (2 * radius + tol) * tol;
    const double rounding = 16 * DBL_EPSILON * inverse * circle.radius * chord.SquareNorm();
    return std::any_of(points.begin(), points.end(), [&](const VekMathPoint2D& p) {
      const VekMathVector2D way = p - a;
      const double partB = (way ^ toC) / twiceArea, partC = (chord ^ way) / twiceArea;
      const double weights = 1 + std::fabs(1 - partB - partC) + std::fabs(partB) + std::fabs(partC);
      return std::fabs(way * (way - toCentre * 2)) > weights * power + rounding;
    });
  }
};

// Gauss-Newton on the distances. The steps come from a decomposition of the gradients, not of their products: on a
// short arc, centre and radius hardly differ in effect.
void RefineCircle(const std::vector<VekMathPoint2D>& points, Circle& circle) {
  constexpr int kSteps = 10;
  const int n = static_cast<int>(points.size());
  VekMathMxNFullMatrix gradients(n, 3), left(1, 1), right(3, 3);
  double best = SquareSum(points, circle);
  for (int step = 0; step < kSteps; ++step) {
    for (int i = 0; i < n; ++i) {
      VekMathVector2D outward = points[i] - circle.centre;
      outward.Normalize();
      gradients.SetCoef(i, 0, -outward[0]);
      gradients.SetCoef(i, 1, -outward[1]);
      gradients.SetCoef(i, 2, -1);
    }
    double sizes[3], change[3] = {0, 0, 0};
    if (gradients.SVD(left, sizes, right) != VekMathOK || sizes[2] <= 1e-14 * sizes[0]) return;
    for (int k = 0; k < 3; ++k) {
      double part = 0;
      for (int i = 0; i < n; ++i) part += left.GetCoef(i, k) * circle.Gap(points[i]);
      for (int j = 0; j < 3; ++j) change[j] -= right.GetCoef(j, k) * part / sizes[k];
    }
    const Circle next{circle.centre + VekMathVector2D(change[0], change[1]), circle.radius + change[2]};
    const double sum = SquareSum(points, next);
    if (!(sum < best)) return;
    circle = next;
    const bool isSettled = sum > 0.99 * best;
    best = sum;
    if (isSettled) return;
  }
}

}  // namespace

int VekMathSetOfPointsND::FindCircle(const int coords[3], double& radius, double* centre, VekMathVector& first,
                                     VekMathVector& second, double distanceTol, double,
                                     const VekTolerance& tolerance) const {
  const double allowed = distanceTol > 0 ? distanceTol : tolerance.Epsg();
  if (count_ < 3) return 0;
  VekMathSetOfPoints space(count_);
  for (int i = 0; i < count_; ++i)
    for (int k = 0; k < 3; ++k) space[i][k] = coords[k] < dim_ ? (*this)[i][coords[k]] : 0;

  std::vector<VekMathPoint2D> flat(count_);
  const auto flatten = [&](const VekMathPoint& origin, const VekMathVector& d1, const VekMathVector& d2) {
    for (int i = 0; i < count_; ++i) flat[i] = VekMathPoint2D((space[i] - origin) * d1, (space[i] - origin) * d2);
  };
  if (coords[2] >= dim_) {  // most tracks in a plane are no circles, and show it at once
    flatten(space[0], VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
    if (StartCircle(flat).IsRefuted(flat, allowed)) return 0;
  }

  // The plane of least squares, whatever the kind of support: its fit is part of the final check.
  VekMathPoint origin;
  VekMathVector d1, d2, normal;
  int kind;
  double distance;
  space.ComputeAffineSpace(tolerance, 0, nullptr, origin, d1, d2, normal, kind, distance);
  flatten(origin, d1, d2);

  const StartCircle start(flat);
  if (start.IsStraight(allowed)) return 0;
  Circle circle = start.circle;
  RefineCircle(flat, circle);
  if (!(circle.radius < tolerance.ModelSize())) return 0;
  double turning = 0;
  for (int i = 0; i < count_; ++i) {
    const double radial = circle.Gap(flat[i]), axial = (space[i] - origin) * normal;
    if (!(radial * radial + axial * axial <= allowed * allowed)) return 0;
    if (i > 0) turning += (flat[i - 1] - circle.centre) ^ (flat[i] - circle.centre);
  }
  const VekMathPoint found = origin + (d1 * circle.centre[0] + d2 * circle.centre[1]);
  const VekMathVector2D toFirst = flat[0] - circle.centre;
  if (turning < 0) normal = -normal;
  first = d1 * toFirst[0] + d2 * toFirst[1];
  first.Normalize();
  second = normal ^ first;
  found.GetCoord(centre);
  radius = circle.radius;
  return 1;
}
