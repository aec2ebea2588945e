#include "VekMathTools.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekMathConstants.h"

int VekProjectPointOnSegmentND(int dim, const double* p, const double* a, const double* b, double* foot, double& t,
                               const VekTolerance& tolerance) {
  double along = 0, square = 0;
  for (int i = 0; i < dim; ++i) {
    along += (p[i] - a[i]) * (b[i] - a[i]);
    square += (b[i] - a[i]) * (b[i] - a[i]);
  }
  const bool isNull = square <= tolerance.SquareMinLength();
  t = isNull ? 0 : along / square;
  for (int i = 0; i < dim; ++i) foot[i] = a[i] + t * (b[i] - a[i]);
  const double margin = isNull ? 0 : tolerance.MinLength() / std::sqrt(square);
  return t >= -margin && t <= 1 + margin;
}

int CircleThroughThreePoints(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c, double tol,
                             const VekTolerance& tolerance, VekMathPoint& centre, VekMathVector& normal,
                             double& radius) {
  const VekMathVector toB = b - a, toC = c - a, cross = toB ^ toC;
  const double twiceArea = cross.Norm(), longest = std::max({toB.Norm(), toC.Norm(), b.DistanceTo(c)});
  if (!(twiceArea > (tol > 0 ? tol : tolerance.Epsg()) * longest)) return 0;  // the smallest height of the triangle
  const VekMathVector unit = cross / twiceArea;
  const VekMathVector toCenter = (toB * toC.SquareNorm() - toC * toB.SquareNorm()) ^ unit;
  const VekMathVector offset = toCenter / (-2 * twiceArea);
  const double found = offset.Norm();
  if (!(found < tolerance.ModelSize())) return 0;
  centre = a + offset;
  normal = unit;
  radius = found;
  return 1;
}

void VekMathVectorsToAngles(const VekMathVector2D& a, const VekMathVector2D& m, const VekMathVector2D& b, double& start,
                            double& end, int& sense) {
  const auto turn = [](double angle) { return angle < 0 ? std::fmod(angle + Vek2PI, Vek2PI) : angle; };
  start = turn(VekMathI2D.GetAngleTo(a));
  const double toM = turn(a.GetAngleTo(m));
  double toB = turn(a.GetAngleTo(b));
  if (toB == 0) toB = Vek2PI;  // the same direction: a full turn, which meets m
  sense = toM <= toB ? 1 : -1;
  end = sense > 0 ? start + toB : start + toB - Vek2PI;
}

namespace {

constexpr double kEpsilon = std::numeric_limits<double>::epsilon();

// Roots of x^2 + 2 b x + c, ascending. Two that rounding alone may have parted, or pushed off the axis, are one.
int SolveQuadratic(double b, double c, double* roots) {
  const double square = std::fma(b, b, -c);
  if (std::fabs(square) <= 16 * kEpsilon * b * b) {
    roots[0] = -b;
    return 1;
  }
  if (square < 0) return 0;
  const double large = -b - std::copysign(std::sqrt(square), b);  // no cancellation
  const double small = c / large;
  roots[0] = std::min(large, small);
  roots[1] = std::max(large, small);
  return 2;
}

// Roots of x^3 + b x^2 + c x + d, ascending. First the root that stands apart from the two others, from the depressed
// form t^3 + p t + q about the inflection; it is always well conditioned. Then the quadratic that is left.
int SolveCubic(double b, double c, double d, double* roots) {
  const auto value = [=](double x) { return ((x + b) * x + c) * x + d; };
  const auto polish = [=](double x, int steps) {
    for (; steps > 0; --steps) {
      const double slope = (3 * x + 2 * b) * x + c, next = x - value(x) / slope;
      if (slope == 0 || !(std::fabs(value(next)) < std::fabs(value(x)))) break;
      x = next;
    }
    return x;
  };
  const double inflection = -b / 3, p = c - b * b / 3, q = value(inflection), size = 2 * std::sqrt(std::fabs(p) / 3);
  double apart;
  if (std::fabs(p) <= 4 * kEpsilon * (std::fabs(c) + b * b)) {
    const double x = std::fabs(inflection);
    const double noise = 8 * kEpsilon * (((x + std::fabs(b)) * x + std::fabs(c)) * x + std::fabs(d));
    if (std::fabs(q) <= noise) {
      roots[0] = inflection;  // a triple one
      return 1;
    }
    apart = -std::cbrt(q);
  } else {
    const double ratio = 3 * std::fabs(q / (p * size));  // of q to the height of the extremes
    const double third = p > 0       ? std::sinh(std::asinh(ratio) / 3)
                         : ratio < 1 ? std::cos(std::acos(ratio) / 3)
                                     : std::cosh(std::acosh(ratio) / 3);
    apart = -std::copysign(size * third, q);
  }
  roots[0] = apart = polish(inflection + apart, 4);
  // (x - apart) (x^2 + e x + f): from the side that does not amplify the error of a small or of a large root.
  double e = b + apart, f = c + apart * e;
  if (std::fabs(apart * apart * apart) > std::fabs(d)) {
    f = -d / apart;
    e = (f - c) / apart;
  }
  const int n = SolveQuadratic(0.5 * e, f, roots + 1);
  for (int k = 1; n == 2 && k <= n; ++k) roots[k] = polish(roots[k], 2);
  std::sort(roots, roots + 1 + n);
  return 1 + n;
}

// The degree of c[0] + c[1] x + c[2] x^2 + c[3] x^3 without leading coefficients that are rounding errors: negligible
// beside the largest one, and with a root out of all proportion to the others. The first alone would not do: it holds
// wherever the roots are large numbers.
int TrueDegree(const double c[4]) {
  constexpr double kNegligible = 1e-12, kFarthest = 1e12;
  const double largest = std::max({std::fabs(c[0]), std::fabs(c[1]), std::fabs(c[2]), std::fabs(c[3])});
  int degree = 0;
  double reach = kFarthest;  // at least about the largest root of the polynomial without the terms above
  for (int k = 1; k <= 3; ++k) {
    const double leading = std::fabs(c[k]);
    double rest = 0;  // the largest term at the reach
    for (int j = 0; j <= degree; ++j) rest = std::max(rest, std::fabs(c[j]) * std::pow(reach, j));
    const double part = degree > 0 ? kNegligible : 1;
    if (leading == 0 || (leading <= kNegligible * largest && leading * std::pow(reach, k) <= part * rest)) continue;
    degree = k;
    reach = 0;
    for (int j = 0; j < k; ++j) reach = std::max(reach, std::pow(std::fabs(c[j]) / leading, 1.0 / (k - j)));
  }
  return degree;
}

}  // namespace

void Solver(double a3, double a2, double a1, double a0, int& n, double* roots) {
  const double c[4] = {a0, a1, a2, a3};
  n = 0;
  switch (TrueDegree(c)) {
    case 3:
      n = SolveCubic(a2 / a3, a1 / a3, a0 / a3, roots);
      break;
    case 2:
      n = SolveQuadratic(0.5 * a1 / a2, a0 / a2, roots);
      break;
    case 1:
      roots[0] = -a0 / a1;
      n = 1;
      break;
    default:
      break;
  }
}
