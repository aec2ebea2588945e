// Finds the conic on which points of a plane lie.

#include <algorithm>

#include "VekMathConstants.h"
#include "VekMathMxNFullMatrix.h"
#include "VekMathNxNFullSymMatrix.h"
#include "VekMathSetOfPointsND.h"

namespace {

using Cloud = std::vector<VekMathPoint2D>;

// c0 x^2 + c1 x y + c2 y^2 + c3 x + c4 y + c5 = 0
struct Conic {
  double c[6];
  double Value(double x, double y) const { return (c[0] * x + c[1] * y + c[3]) * x + (c[2] * y + c[4]) * y + c[5]; }
  VekMathVector2D Gradient(double x, double y) const {
    return {2 * c[0] * x + c[1] * y + c[3], c[1] * x + 2 * c[2] * y + c[4]};
  }
};

// The monomials of a point, as a row of the system that a conic's coefficients solve.
void Monomials(const VekMathPoint2D& p, double* row) {
  row[0] = p[0] * p[0], row[1] = p[0] * p[1], row[2] = p[1] * p[1];
  row[3] = p[0], row[4] = p[1], row[5] = 1;
}

// The distance of a point near the conic, by steps along the gradient.
double Distance(const Conic& conic, const VekMathPoint2D& p) {
  constexpr int kSteps = 8;
  VekMathPoint2D foot = p;
  for (int step = 0; step < kSteps; ++step) {
    const VekMathVector2D gradient = conic.Gradient(foot[0], foot[1]);
    const double square = gradient.SquareNorm();
    if (square == 0) return VekMathInfinite;
    foot -= gradient * (conic.Value(foot[0], foot[1]) / square);
  }
  return p.DistanceTo(foot);
}

double LargestDistance(const Conic& conic, const Cloud& points) {
  double largest = 0;
  for (const VekMathPoint2D& p : points) largest = std::max(largest, Distance(conic, p));
  return std::isfinite(largest) ? largest : VekMathInfinite;
}

// Any conic: the null vector of the monomials. Repeated with each row divided by the gradient, so that distances count
// in the end and not values. False when the points do not determine one.
bool FitAny(const Cloud& points, Conic& conic) {
  constexpr int kPasses = 4;
  constexpr double kUndetermined = 1e-13;
  const int n = static_cast<int>(points.size());
  VekMathMxNFullMatrix rows(n, 6), left(1, 1), right(6, 6);
  for (int pass = 0; pass < kPasses; ++pass) {
    for (int i = 0; i < n; ++i) {
      double row[6];
      Monomials(points[i], row);
      const double slope = pass ? conic.Gradient(points[i][0], points[i][1]).Norm() : 1;
      for (int j = 0; j < 6; ++j) rows.SetCoef(i, j, row[j] / std::max(slope, 1e-6));
    }
    std::vector<double> sizes(6);
    if (rows.SVD(left, sizes.data(), right) != VekMathOK || sizes[4] <= kUndetermined * sizes[0]) return false;
    for (int j = 0; j < 6; ++j) conic.c[j] = right.GetCoef(j, 5);
  }
  return true;
}

// The best ellipse, also where noise on a short arc makes another kind fit a little better: least squares of the values
// under 4 c0 c2 - c1^2 = 1. The linear part is eliminated first.
bool FitEllipse(const Cloud& points, Conic& conic) {
  constexpr double kFloor = 1e-14;
  const int n = static_cast<int>(points.size());
  VekMathMxNFullMatrix linear(n, 3), rest(n, 3), left(1, 1), right(3, 3);
  for (int i = 0; i < n; ++i) {
    double row[6];
    Monomials(points[i], row);
    for (int j = 0; j < 3; ++j) {
      rest.SetCoef(i, j, row[j]);
      linear.SetCoef(i, j, row[j + 3]);
    }
  }
  double sizes[3], toLinear[3][3] = {};  // the linear coefficients that go best with each quadratic one
  if (linear.SVD(left, sizes, right) != VekMathOK || sizes[2] <= kFloor * sizes[0]) return false;
  for (int j = 0; j < 3; ++j)
    for (int k = 0; k < 3; ++k) {
      double part = 0;
      for (int i = 0; i < n; ++i) part += left.GetCoef(i, k) * rest.GetCoef(i, j);
      for (int i = 0; i < n; ++i) rest.SetCoef(i, j, rest.GetCoef(i, j) - part * left.GetCoef(i, k));
      for (int m = 0; m < 3; ++m) toLinear[m][j] -= right.GetCoef(m, k) * part / sizes[k];
    }
  if (rest.SVD(left, sizes, right) != VekMathOK) return false;
  for (double& size : sizes) size = std::max(size, kFloor);
  constexpr double kConstraint[3][3] = {{0, 0, 2}, {0, -1, 0}, {2, 0, 0}};
  VekMathNxNFullSymMatrix symmetric(3);
  for (int a = 0; a < 3; ++a)
    for (int b = 0; b <= a; ++b) {
      double sum = 0;
      for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) sum += right.GetCoef(i, a) * kConstraint[i][j] * right.GetCoef(j, b);
      symmetric.SetCoef(a, b, sum / (sizes[a] * sizes[b]));
    }
  VekMathNxNMatrix vectors(3);
  double values[3];
  if (symmetric.EvalEigenVal(vectors, values, 0, 1) != VekMathOK || values[2] <= 0) return false;
  double largest = 0;
  for (int i = 0; i < 3; ++i) {
    conic.c[i] = 0;
    for (int a = 0; a < 3; ++a) conic.c[i] += right.GetCoef(i, a) * vectors.GetCoef(a, 2) / sizes[a];
    largest = std::max(largest, std::fabs(conic.c[i]));
  }
  for (int i = 0; i < 3; ++i) conic.c[i] /= largest;
  for (int m = 0; m < 3; ++m) {
    conic.c[m + 3] = 0;
    for (int j = 0; j < 3; ++j) conic.c[m + 3] += toLinear[m][j] * conic.c[j];
  }
  return true;
}

struct Shape {
  int kind = -1;
  VekMathPoint2D centre;
  double a = 0, b = 0, angle = 0, deviation = VekMathInfinite;
};

// The angle of an axis without direction, in (-pi/2, pi/2].
double AxisAngle(double angle) {
  while (angle > VekPIBY2) angle -= VekPI;
  while (angle <= -VekPIBY2) angle += VekPI;
  return angle;
}

// Centre, axes and kind from the coefficients. Pairs of lines and single points are no conic here.
Shape Describe(const Conic& conic, const Cloud& points, double tol) {
  constexpr double kNearParabola = 1e-6, kDegenerate = 1e-12;
  const double* c = conic.c;
  const double mean = 0.5 * (c[0] + c[2]), half = 0.5 * std::hypot(c[0] - c[2], c[1]);
  double steep = mean + std::copysign(half, mean);     // the larger curvature of the form ...
  double angle = 0.5 * std::atan2(c[1], c[0] - c[2]);  // ... and the direction along which it acts
  if (mean < 0) angle += VekPIBY2;
  const double flat = steep != 0 ? (c[0] * c[2] - 0.25 * c[1] * c[1]) / steep : 0;
  Shape shape;
  if (steep == 0) return shape;
  const VekMathVector2D across(std::cos(angle), std::sin(angle)), along(-across[1], across[0]);

  if (std::fabs(flat) <= kNearParabola * std::fabs(steep)) {
    // steep v^2 + p u + q v + r = 0 with u along the axis of the parabola, v across it
    const VekMathVector2D linear(c[3], c[4]);
    const double p = linear * along, q = linear * across, r = c[5], top = -q / (2 * steep);
    if (std::fabs(p) > kDegenerate * std::fabs(steep)) {
      const VekMathVector2D vertex = along * (-(r + 0.5 * q * top) / p) + across * top;
      const Conic exact{{steep * across[0] * across[0], 2 * steep * across[0] * across[1],
                         steep * across[1] * across[1], c[3], c[4], c[5]}};
      const double deviation = LargestDistance(exact, points);
      if (deviation <= tol) {
        const VekMathVector2D opening = steep / p < 0 ? along : -along;
        shape = {2, VekMathPoint2D(vertex[0], vertex[1]), std::fabs(p / (4 * steep)),
                 0, std::atan2(opening[1], opening[0]),   deviation};
        return shape;
      }
    }
  }
  if (flat == 0) return shape;
  const double det = 4 * c[0] * c[2] - c[1] * c[1];
  const VekMathPoint2D centre((c[1] * c[4] - 2 * c[2] * c[3]) / det, (c[1] * c[3] - 2 * c[0] * c[4]) / det);
  const double level = -(c[5] + 0.5 * (c[3] * centre[0] + c[4] * centre[1]));
  const double squareAcross = level / steep, squareAlong = level / flat;  // of the semi-axes, signed
  if (std::max(std::fabs(squareAcross), std::fabs(squareAlong)) <= kDegenerate) return shape;
  if (squareAcross <= 0 && squareAlong <= 0) return shape;
  shape.centre = centre;
  shape.deviation = LargestDistance(conic, points);
  const double axisAcross = std::sqrt(std::fabs(squareAcross)), axisAlong = std::sqrt(std::fabs(squareAlong));
  shape.kind = squareAcross > 0 && squareAlong > 0 ? 0 : 1;
  const bool isAlong = shape.kind == 0 ? axisAlong >= axisAcross : squareAlong > 0;
  shape.a = isAlong ? axisAlong : axisAcross;
  shape.b = isAlong ? axisAcross : axisAlong;
  shape.angle = AxisAngle(isAlong ? angle + VekPIBY2 : angle);
  return shape;
}

}  // namespace

int VekMathSetOfPointsND::FindConic(int c0, int c1, double tol, const VekTolerance& tolerance, int& kind,
                                    double* centre, double& deviation, double& a, double& b, double& angle) const {
  constexpr int kPointsOfConic = 5;
  constexpr double kMuchWorse = 10;
  kind = -1;
  if (count_ < kPointsOfConic) return 0;
  const double allowed = tol > 0 ? tol : tolerance.Epsg();
  // Centred and of size 1, so that all monomials weigh alike.
  Cloud points(count_);
  VekMathVector2D mean;
  for (int i = 0; i < count_; ++i) {
    points[i].SetCoord(c0 < dim_ ? (*this)[i][c0] : 0, c1 < dim_ ? (*this)[i][c1] : 0);
    mean += (points[i] - points[0]) / count_;
  }
  const VekMathPoint2D middle = points[0] + mean;
  double size = 0;
  for (const VekMathPoint2D& p : points) size = std::max(size, p.DistanceTo(middle));
  if (size <= allowed) return 0;
  for (VekMathPoint2D& p : points) p = VekMathPoint2D() + (p - middle) / size;

  Shape shape;
  Conic conic;
  if (!FitAny(points, conic)) return 0;
  shape = Describe(conic, points, allowed / size);
  // Noise on a short arc of an ellipse may look like a hyperbola. (An ellipse can always imitate a parabola.)
  if (shape.kind != 0 && shape.kind != 2 && FitEllipse(points, conic)) {
    const Shape ellipse = Describe(conic, points, 0);
    if (ellipse.kind == 0 && ellipse.deviation * size <= allowed && ellipse.deviation <= kMuchWorse * shape.deviation)
      shape = ellipse;
  }
  if (shape.kind < 0 || !(shape.deviation * size <= allowed)) return 0;
  if (shape.kind == 0 &&
      0.5 * (shape.a - shape.b) + shape.deviation <= allowed / size) {  // a circle within the tolerance
    shape.deviation += 0.5 * (shape.a - shape.b);
    shape.a = shape.b = 0.5 * (shape.a + shape.b);
    shape.angle = 0;
  }
  kind = shape.kind;
  centre[0] = middle[0] + size * shape.centre[0];
  centre[1] = middle[1] + size * shape.centre[1];
  deviation = shape.deviation * size;
  a = shape.a * size;
  b = shape.b * size;
  angle = shape.angle;
  return 1;
}
