/*
 * Fits planes, spheres, cylinders, cones and tori to points of a surface. Fit takes a first guess
 * from linear equations or eigenvectors, Measure stores its largest distance as the deviation, and
 * a guess that is near enough goes to Improve, which refines it by damped least squares on
 * DistanceTo. The kind has to be set before any of this, because DistanceTo and Move choose their
 * formulas by it. Cylinders, cones and tori are guessed from the normals of the points, which
 * VekGuessNormals can supply beforehand; planes and spheres need only the places. A failed fit
 * comes back as a default shape, whose kind is kNone.
 */
#include "VekCanonicShape.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekFitCircle.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekNurbsShape.h"

namespace {

using Points = std::vector<VekShapePoint>;

template <int N>
using Matrix = std::array<std::array<double, N>, N>;

// The eigenvectors of a symmetric matrix, as rows by increasing eigenvalue, by Jacobi's rotations.
template <int N>
Matrix<N> GetEigenvectors(Matrix<N> a, std::array<double, N>& values) {
  // Starts as the identity and takes part in each rotation of rows, so that its rows end as the
  // eigenvectors. A matrix of zeros leaves the loop at once and yields the axes themselves.
  Matrix<N> v{};
  for (int i = 0; i < N; ++i) v[i][i] = 1;
  for (int sweep = 0; sweep < 60; ++sweep) {
    double off = 0, size = 0;
    for (int i = 0; i < N; ++i)
      for (int j = 0; j < N; ++j) (i == j ? size : off) += a[i][j] * a[i][j];
    constexpr double kDiagonal = 1e-32;  // of the squares: what is left beside the diagonal is rounding
    if (off <= kDiagonal * size) break;
    for (int p = 0; p < N; ++p)
      for (int q = p + 1; q < N; ++q) {
        if (a[p][q] == 0) continue;
        // The angle that makes a[p][q] zero. For the rows (2, 1) and (1, 2) it is 0.5 * atan2(2,
        // 0), or 45 degrees, and the diagonal becomes 1 and 3. Later rotations disturb this zero
        // again, hence the repeated sweeps.
        const double angle = 0.5 * std::atan2(2 * a[p][q], a[q][q] - a[p][p]), c = std::cos(angle), s = std::sin(angle);
        // Columns first, then rows: both are needed to keep the matrix symmetric and its
        // eigenvalues unchanged.
        for (int k = 0; k < N; ++k) {
          const double x = a[k][p], y = a[k][q];
          a[k][p] = c * x - s * y, a[k][q] = s * x + c * y;
        }
        for (int k = 0; k < N; ++k) {
          const double x = a[p][k], y = a[q][k];
          a[p][k] = c * x - s * y, a[q][k] = s * x + c * y;
        }
        for (int k = 0; k < N; ++k) {
          const double x = v[p][k], y = v[q][k];
          v[p][k] = c * x - s * y, v[q][k] = s * x + c * y;
        }
      }
  }
  std::array<int, N> order;
  for (int i = 0; i < N; ++i) order[i] = i;
  // Callers rely on this order: they take row 0 as the direction in which the least is left.
  std::sort(order.begin(), order.end(), [&](int i, int j) { return a[i][i] < a[j][j]; });
  Matrix<N> sorted;
  for (int i = 0; i < N; ++i) sorted[i] = v[order[i]], values[i] = a[order[i]][order[i]];
  return sorted;
}

// Solves A x = b by elimination; false when A is singular.
template <int N>
bool Solve(Matrix<N> a, std::array<double, N> b, int n, double* x) {
  // Only the leading n rows and columns count, so a caller with fewer unknowns than N can use one
  // size of matrix. The arguments are copies, and x stays untouched on failure.
  for (int i = 0; i < n; ++i) {
    int pivot = i;
    for (int k = i + 1; k < n; ++k)
      if (std::fabs(a[k][i]) > std::fabs(a[pivot][i])) pivot = k;
    // Written as a negation so that a pivot that is not a number fails, too.
    if (!(std::fabs(a[pivot][i]) > 1e-300)) return false;
    std::swap(a[i], a[pivot]), std::swap(b[i], b[pivot]);
    for (int k = i + 1; k < n; ++k) {
      const double f = a[k][i] / a[i][i];
      for (int j = i; j < n; ++j) a[k][j] -= f * a[i][j];
      b[k] -= f * b[i];
    }
  }
  for (int i = n - 1; i >= 0; --i) {
    x[i] = b[i];
    for (int j = i + 1; j < n; ++j) x[i] -= a[i][j] * x[j];
    x[i] /= a[i][i];
  }
  return true;
}

// Needs at least one point, because it divides by their number.
VekMathPoint GetMean(const Points& points) {
  VekMathVector sum;
  for (const VekShapePoint& point : points) sum += VekMathVector(VekMathPoint(), point.place);
  return VekMathPoint() + sum / static_cast<double>(points.size());
}

// The directions of least, middle and largest spread of vectors about their mean, or about 0.
std::array<VekMathVector, 3> GetSpread(const std::vector<VekMathVector>& vectors, bool aboutMean,
                                       std::array<double, 3>& values) {
  // Stays zero when the spread about 0 is wanted. The values are sums over the vectors, not means,
  // so they grow with the number of vectors; compare them by their ratios.
  VekMathVector mean;
  if (aboutMean)
    for (const VekMathVector& v : vectors) mean += v / static_cast<double>(vectors.size());
  Matrix<3> m{};
  for (const VekMathVector& v : vectors)
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) m[i][j] += (v[i] - mean[i]) * (v[j] - mean[j]);
  const Matrix<3> e = GetEigenvectors<3>(m, values);
  return {VekMathVector(e[0].data()), VekMathVector(e[1].data()), VekMathVector(e[2].data())};
}

bool FitCircle(const std::vector<std::array<double, 2>>& points, double centre[2], double& radius) {
  return VekFitCircle(
      points.size(), [&](size_t i, double* at) { std::copy_n(points[i].data(), 2, at); }, centre, radius);
}

// Linear least squares for the centre c and k, where k is the squared radius less |c|^2. With c =
// (1, 0, 0) and k = 3 the radius is sqrt(3 + 1) = 2. The normals are not used.
bool GuessSphere(const Points& points, VekCanonicShape& shape) {
  // |x|^2 = 2 c x + k, about the mean of the points.
  const VekMathPoint mean = GetMean(points);
  Matrix<4> a{};
  std::array<double, 4> b{};
  for (const VekShapePoint& point : points) {
    const VekMathVector x(mean, point.place);
    const double row[4] = {2 * x[0], 2 * x[1], 2 * x[2], 1};
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) a[i][j] += row[i] * row[j];
      b[i] += row[i] * x.SquareNorm();
    }
  }
  double x[4];
  if (!Solve<4>(a, b, 4, x)) return false;
  const VekMathVector centre(x[0], x[1], x[2]);
  shape.origin = mean + centre;
  // Rounding or a bad fit may make the sum negative; it is then cut to 0, and the guess fails.
  shape.radius = std::sqrt(std::max(0., x[3] + centre.SquareNorm()));
  return shape.radius > 0;
}

// The circle that the points seem to lie on, seen along the axis.
bool GuessCylinderAlong(const Points& points, VekCanonicShape& shape) {
  // Expects shape.axis to be set. Only the two coordinates across the axis are fitted, so the
  // origin ends on the axis at the height of the mean.
  VekMathVector first, second;
  VekMathFrameOf(shape.axis, first, second);
  const VekMathPoint mean = GetMean(points);
  std::vector<std::array<double, 2>> flat;
  for (const VekShapePoint& point : points) {
    const VekMathVector x(mean, point.place);
    flat.push_back({x * first, x * second});
  }
  double centre[2];
  if (!FitCircle(flat, centre, shape.radius)) return false;
  shape.origin = mean + first * centre[0] + second * centre[1];
  return true;
}

// The normals of a cylinder are perpendicular to its axis, so the axis is where they spread least
// about 0. About their mean, the normals of a narrow strip would also spread little along their
// common direction, and the two could be confused.
bool GuessCylinder(const Points& points, VekCanonicShape& shape) {
  std::vector<VekMathVector> normals;
  for (const VekShapePoint& point : points) normals.push_back(point.normal);
  std::array<double, 3> values;
  shape.axis = GetSpread(normals, false, values)[0];
  return GuessCylinderAlong(points, shape);
}

// The normals of a cone make one angle with its axis, so their components along it are equal and
// their spread about the mean vanishes there. This needs normals that point to the same side of
// the surface.
bool GuessCone(const Points& points, VekCanonicShape& shape) {
  std::vector<VekMathVector> normals;
  for (const VekShapePoint& point : points) normals.push_back(point.normal);
  std::array<double, 3> values;
  shape.axis = GetSpread(normals, true, values)[0];
  // Every tangent plane passes through the apex.
  const VekMathPoint mean = GetMean(points);
  Matrix<3> a{};
  std::array<double, 3> b{};
  double cosine = 0;
  for (const VekShapePoint& point : points) {
    const VekMathVector& n = point.normal;
    for (int i = 0; i < 3; ++i) {
      for (int j = 0; j < 3; ++j) a[i][j] += n[i] * n[j];
      // The normal equations of n * apex = n * place, one for each point, relative to the mean.
      b[i] += n[i] * (n * VekMathVector(mean, point.place));
    }
    cosine += n * shape.axis / static_cast<double>(points.size());
  }
  double x[3];
  if (!Solve<3>(a, b, 3, x)) return false;
  shape.origin = mean + VekMathVector(x[0], x[1], x[2]);
  // Makes the axis point from the apex towards the points, as DistanceTo expects: heights on the
  // cone are positive.
  if (VekMathVector(shape.origin, mean) * shape.axis < 0) shape.axis = -shape.axis;
  // The angle between axis and surface, half of that at the apex. Normals with a component of 0.5
  // along the axis give asin(0.5), or 30 degrees. The sign is dropped because it depends on the
  // side of the normals and on the turn of the axis.
  shape.opening = std::asin(std::min(1., std::fabs(cosine)));
  return shape.opening > 0 && shape.opening < VekPIBY2;
}

// The torus about a line that is known.
bool GuessTorusAbout(const Points& points, VekCanonicShape& shape) {
  // Turns every point about the axis into one half plane, where the torus becomes a circle: its
  // radius is that of the tube, its centre gives the radius of the ring and the shift of the
  // origin along the axis.
  std::vector<std::array<double, 2>> meridian;
  for (const VekShapePoint& point : points) {
    double distance, height;
    shape.Locate(point.place, distance, height);
    meridian.push_back({distance, height});
  }
  double centre[2];
  if (!FitCircle(meridian, centre, shape.tube)) return false;
  shape.radius = centre[0];
  shape.origin = shape.origin + shape.axis * centre[1];
  // GuessTorus compares its two candidates by this deviation.
  shape.Measure(points);
  return shape.radius > 0;
}

// Every normal line meets the axis: linear in the coordinates of a line, (direction, moment). The normals of a slim
// strip round the axis lie in one plane but for little, and meet each line of that plane: there the axis is sought as a
// line of the plane.
bool GuessTorus(const Points& points, VekCanonicShape& shape) {
  // Lengths are divided by the size, so that directions and moments weigh alike in the equations
  // whatever the units.
  const VekMathPoint mean = GetMean(points);
  double size = 0;
  for (const VekShapePoint& point : points) size = std::max(size, point.place.DistanceTo(mean));
  if (!(size > 0)) return false;
  std::vector<VekMathVector> normals;
  for (const VekShapePoint& point : points) normals.push_back(point.normal);
  std::array<double, 3> spread;
  const std::array<VekMathVector, 3> frame = GetSpread(normals, false, spread);
  Matrix<6> a{};
  Matrix<3> b{};
  for (const VekShapePoint& point : points) {
    const VekMathVector x = VekMathVector(mean, point.place) / size, moment = x ^ point.normal;
    // Two lines meet or are parallel when the direction of each times the moment of the other adds
    // up to 0. The moment of the normal comes first here, hence the eigenvector holds the
    // direction of the axis first and its moment last.
    const double row[6] = {moment[0], moment[1], moment[2], point.normal[0], point.normal[1], point.normal[2]};
    // The same condition for a line in the plane of frame[1] and frame[2]: its direction has two
    // components there, and its moment only one, along frame[0].
    const double inPlane[3] = {moment * frame[1], moment * frame[2], point.normal * frame[0]};
    for (int i = 0; i < 6; ++i)
      for (int j = 0; j < 6; ++j) a[i][j] += row[i] * row[j];
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) b[i][j] += inPlane[i] * inPlane[j];
  }
  std::array<double, 6> values;
  const std::array<double, 6> line = GetEigenvectors<6>(a, values)[0];
  const std::array<double, 3> flat = GetEigenvectors<3>(b, spread)[0];
  const VekMathVector directions[] = {VekMathVector(line.data()), flat[0] * frame[1] + flat[1] * frame[2]};
  const VekMathVector moments[] = {VekMathVector(line.data() + 3), flat[2] * frame[0]};
  bool isFound = false;
  for (const int i : {0, 1}) {
    const double length = directions[i].Norm();
    constexpr double kNoDirection = 1e-9;  // of an eigenvector of length 1: all moment, no axis
    if (length < kNoDirection) continue;
    // Copies the kind, too, without which the deviation could not be measured.
    VekCanonicShape guess = shape;
    guess.axis = directions[i] / length;
    // Direction times moment, over the squared length, is the point of the line nearest to the
    // mean; the size restores the units.
    guess.origin = mean + (directions[i] ^ moments[i]) * (size / length / length);
    if (!GuessTorusAbout(points, guess) || (isFound && guess.deviation >= shape.deviation)) continue;
    shape = guess, isFound = true;
  }
  return isFound;
}

// The shape after small steps of its numbers; lengths in units of the size.
VekCanonicShape Move(const VekCanonicShape& shape, const double* step, double size) {
  // The frame depends only on the axis of the given shape. Improve therefore has to move the same
  // shape for its slopes and for the step solved from them, else the numbers of the tilt would
  // mean other directions.
  VekCanonicShape moved = shape;
  VekMathVector first, second;
  VekMathFrameOf(shape.axis, first, second);
  const auto tilt = [&](double a, double b) {
    moved.axis = shape.axis + first * a + second * b;
    moved.axis.Normalize();
  };
  switch (shape.kind) {
    case VekCanonicShape::kSphere:
      moved.origin = shape.origin + VekMathVector(step[0], step[1], step[2]) * size;
      moved.radius += step[3] * size;
      break;
    case VekCanonicShape::kCylinder:
      // Only across the axis: a shift along it changes no distance and would leave the equations
      // without a unique solution.
      moved.origin = shape.origin + (first * step[0] + second * step[1]) * size;
      tilt(step[2], step[3]);
      moved.radius += step[4] * size;
      break;
    case VekCanonicShape::kCone:
      moved.origin = shape.origin + VekMathVector(step[0], step[1], step[2]) * size;
      tilt(step[3], step[4]);
      moved.opening += step[5];
      break;
    case VekCanonicShape::kTorus:
      moved.origin = shape.origin + VekMathVector(step[0], step[1], step[2]) * size;
      tilt(step[3], step[4]);
      moved.radius += step[5] * size;
      moved.tube += step[6] * size;
      break;
    default:
      break;
  }
  return moved;
}

double GetSquares(const VekCanonicShape& shape, const Points& points) {
  double sum = 0;
  for (const VekShapePoint& point : points) {
    const double distance = shape.DistanceTo(point.place);
    sum += distance * distance;
  }
  return sum;
}

}  // namespace

// Levenberg's and Marquardt's method on the distances.
void VekCanonicShape::Improve(const std::vector<VekShapePoint>& points, double tooFar) {
  VekCanonicShape& shape = *this;
  // How many entries of a step Move reads, by kind: 4 for a sphere up to 7 for a torus. The order
  // has to follow that of the kinds.
  static constexpr int kNumbers[] = {0, 0, 4, 5, 6, 7};
  const int n = kNumbers[shape.kind];
  const VekMathPoint mean = GetMean(points);
  double size = 0;
  for (const VekShapePoint& point : points) size = std::max(size, point.place.DistanceTo(mean));
  double squares = GetSquares(shape, points), damping = 1e-3;
  // The limit is on the root of the mean square, not on the largest distance.
  const double squaresTooFar = tooFar * tooFar * static_cast<double>(points.size());
  constexpr double kStep = 1e-5;  // of the differences
  for (int iteration = 0; iteration < 60; ++iteration) {
    std::array<VekCanonicShape, 14> beside;
    for (int i = 0; i < n; ++i)
      for (const int side : {0, 1}) {
        double step[7] = {};
        step[i] = side == 0 ? kStep : -kStep;
        beside[2 * i + side] = Move(shape, step, size);
      }
    Matrix<7> normal{};
    std::array<double, 7> right{};
    for (const VekShapePoint& point : points) {
      double slope[7];
      // Central differences, from the shapes moved by kStep to both sides.
      for (int i = 0; i < n; ++i)
        slope[i] = (beside[2 * i].DistanceTo(point.place) - beside[2 * i + 1].DistanceTo(point.place)) / (2 * kStep);
      const double distance = shape.DistanceTo(point.place);
      for (int i = 0; i < n; ++i) {
        for (int j = 0; j < n; ++j) normal[i][j] += slope[i] * slope[j];
        // The minus sign makes the solution the step that reduces the distances.
        right[i] -= slope[i] * distance;
      }
    }
    bool isBetter = false;
    double gain = 0;
    // A step that does not lower the sum is dropped and tried again with ten times the damping,
    // which shortens it. The damping carries over to the next iteration, so good steps gradually
    // lead to the plain method of Gauss and Newton.
    while (!isBetter && damping < 1e12) {
      Matrix<7> damped = normal;
      // The tiny last term keeps the matrix solvable when one of the numbers has no effect on the
      // distances.
      for (int i = 0; i < n; ++i) damped[i][i] += damping * normal[i][i] + 1e-30 * size * size;
      double step[7] = {};
      if (Solve<7>(damped, right, n, step)) {
        const VekCanonicShape moved = Move(shape, step, size);
        const double now = GetSquares(moved, points);
        if (now < squares) {
          gain = squares - now;
          squares = now, shape = moved, damping *= 0.1, isBetter = true;
          break;
        }
      }
      damping *= 10;
    }
    constexpr double kLeastGain = 1e-10;  // of the sum of squares: it has settled
    constexpr double kExact = 1e-28;      // mean square distance to that of the size: only rounding is left
    if (!isBetter || gain <= kLeastGain * squares ||
        squares <= kExact * size * size * static_cast<double>(points.size()))
      break;
    // Gives up on a shape that is still too far off unless the last step cut the sum to a third or
    // less. From 9 to 4 the gain of 5 is below 8, and it stops; from 9 to 2 the gain of 7 is above
    // 4, and it goes on.
    if (squares > squaresTooFar && gain < 2 * squares) break;
  }
  if (kind == kCone) {  // large steps may have turned it right round
    opening = std::remainder(opening, Vek2PI);
    // An opening of 150 degrees about one axis is the same cone as 30 degrees about the opposite
    // one; the distances change at most their sign.
    if (opening > VekPIBY2) axis = -axis, opening = VekPI - opening;
  }
  // The steps copied the old deviation along, so it has to be taken anew.
  Measure(points);
}

// The height has a sign, the distance from the axis has none. The axis must have length 1.
void VekCanonicShape::Locate(const VekMathPoint& point, double& distance, double& height) const {
  const VekMathVector x(origin, point);
  height = x * axis;
  distance = (x - axis * height).Norm();
}

// Negative inside a sphere, cylinder or torus, and on one side of a plane. Without a kind the
// distance is infinite, so that such a shape fits nothing.
double VekCanonicShape::DistanceTo(const VekMathPoint& point) const {
  double distance, height;
  if (kind == kSphere) return point.DistanceTo(origin) - radius;
  Locate(point, distance, height);
  switch (kind) {
    case kPlane:
      return height;
    case kCylinder:
      return distance - radius;
    case kCone: {
      // Behind the apex the apex itself is nearest.
      const double along = height * std::cos(opening) + distance * std::sin(opening);
      return along < 0 ? std::hypot(distance, height) : distance * std::cos(opening) - height * std::sin(opening);
    }
    case kTorus: {
      const double outer = std::hypot(distance - radius, height) - tube;
      if (radius >= tube) return outer;
      // The part of the circle beyond the axis reappears on this side. With radius 1 and tube 3, a
      // point at distance 2 and height 0 is 2 inside the outer sheet but exactly on the inner one.
      const double inner = std::hypot(distance + radius, height) - tube;  // a tube wider than its ring crosses the axis
      return std::fabs(inner) < std::fabs(outer) ? inner : outer;
    }
    default:
      return VekMathInfinite;
  }
}

double VekCanonicShape::Measure(const Points& points) {
  deviation = 0;
  for (const VekShapePoint& point : points) deviation = std::max(deviation, std::fabs(DistanceTo(point.place)));
  return deviation;
}

// Whether a cylinder or cone explains the points so well that this sphere or cylinder is doubtful.
// The deviation must have been measured on the same points.
bool VekCanonicShape::IsByAccident(const Points& points, double tolerance) const {
  if (kind != kSphere && kind != kCylinder) return false;
  // On a narrow band noise hides the kind of the shape, but narrow bands of spheres are rare. Noise does not turn a
  // cylinder into a cone.
  const double factor = kind == kSphere ? 1.5 : 0.3;
  // A sphere of deviation 0.01 gives way to a cylinder or cone below 0.015, a cylinder only to a
  // cone below 0.003.
  for (const Kind other : {kCylinder, kCone}) {
    const VekCanonicShape ruled = other == kind ? VekCanonicShape() : Fit(other, points);
    if (ruled.kind == kNone || ruled.deviation >= factor * deviation) continue;
    if (kind == kSphere) return true;
    double least = VekMathInfinite, largest = 0;
    for (const VekShapePoint& point : points) {
      double distance, height;
      ruled.Locate(point.place, distance, height);
      least = std::min(least, distance), largest = std::max(largest, distance);
    }
    return largest - least > 2 * tolerance;  // else a cylinder whose radius hardly changes
  }
  return false;
}

// Takes the numbers from the surface itself instead of fitting points, so the deviation is not
// measured here.
VekCanonicShape VekCanonicShape::Read(const VekSurface& basic, double tolerance) {
  constexpr double kTimes = 10;  // then its rounding may be as large as the tolerance; but slim strips look flat
  auto known = VekNurbsShape::Find(basic, tolerance);
  if (!known) known = VekNurbsShape::Find(basic, kTimes * tolerance);
  VekCanonicShape shape;
  if (!known || known->kind == VekSimpleShape::Flat) return shape;
  static constexpr Kind kKinds[] = {kPlane, kSphere, kCylinder, kCone, kTorus};  // in the order of simple shapes
  shape.kind = kKinds[known->kind], shape.origin = known->origin, shape.axis = known->directions[2];
  const bool isRing = known->kind == VekSimpleShape::Ring;
  // A ring keeps its tube in the plain radius, whereas here that is the radius from the axis to
  // the middle of the tube.
  shape.radius = isRing ? known->majorRadius : known->radius, shape.tube = isRing ? known->radius : 0;
  if (known->kind == VekSimpleShape::Cone) shape.opening = std::atan2(known->sine, known->cosine);
  return shape;
}

// A guess that deviates by more than worstGuess is returned as it is, without the costly
// refinement. Callers therefore have to look at the deviation as well as at the kind.
VekCanonicShape VekCanonicShape::Fit(Kind kind, const Points& points, double worstGuess, double tooFar) {
  VekCanonicShape shape;
  if (points.size() < (kind == kPlane ? 3 : 4)) return shape;
  shape.kind = kind;
  bool isFound = false;
  switch (kind) {
    case kPlane: {
      shape.origin = GetMean(points);
      std::vector<VekMathVector> offsets;
      for (const VekShapePoint& point : points) offsets.emplace_back(shape.origin, point.place);
      std::array<double, 3> values;
      // The offsets are already relative to the mean. The result is the plane of least squares,
      // which is why it is not improved below.
      shape.axis = GetSpread(offsets, false, values)[0];
      constexpr double kOneLine = 1e-24;  // of the squares: the points are on one line
      // The middle spread against the largest. When the points coincide both are 0, and the strict
      // comparison fails as it should.
      isFound = values[1] > kOneLine * values[2];
      break;
    }
    case kSphere:
      isFound = GuessSphere(points, shape);
      break;
    case kCylinder:
      isFound = GuessCylinder(points, shape);
      break;
    case kCone:
      isFound = GuessCone(points, shape);
      break;
    case kTorus:
      isFound = GuessTorus(points, shape);
      break;
    default:
      break;
  }
  if (!isFound) return VekCanonicShape();
  shape.Measure(points);
  if (kind != kPlane && shape.deviation <= worstGuess) shape.Improve(points, tooFar);
  return shape;
}

VekMathVector VekFindFlatDirection(const std::vector<VekMathVector>& vectors, double& flatness) {
  std::array<double, 3> values;
  const VekMathVector direction = GetSpread(vectors, false, values)[0];
  // From 0, when the vectors lie in a plane, to 1, when they spread evenly or are all zero.
  // Vectors along one line also give 0, but then the direction is just one of many across it.
  // Rounding can make the least value slightly negative.
  flatness = values[2] > 0 ? std::fabs(values[0]) / values[2] : 1;
  return direction;
}

// Fits one quadric to the points and takes its gradient as the normals. Returns how many
// independent quadrics pass within the distance: more than one means that the normals are
// ambiguous, as for points of a plane, which lie on at least four. Returns 0 and leaves the
// normals alone when the points coincide or there are none.
int VekGuessNormals(std::vector<VekShapePoint>& points, double distance) {
  const VekMathPoint mean = GetMean(points);
  double size = 0;
  for (const VekShapePoint& point : points) size = std::max(size, point.place.DistanceTo(mean));
  if (!(size > 0)) return 0;
  Matrix<10> a{};
  for (const VekShapePoint& point : points) {
    const VekMathVector p = VekMathVector(mean, point.place) / size;
    const double x = p[0], y = p[1], z = p[2], row[10] = {1, x, y, z, x * y, x * z, y * z, x * x, y * y, z * z};
    for (int i = 0; i < 10; ++i)
      for (int j = 0; j < 10; ++j) a[i][j] += row[i] * row[j];
  }
  std::array<double, 10> values;
  const std::array<double, 10> q = GetEigenvectors<10>(a, values)[0];
  for (VekShapePoint& point : points) {
    const VekMathVector p = VekMathVector(mean, point.place) / size;
    // The derivatives of the terms in the order of row above; both have to change together.
    point.normal = VekMathVector(q[1] + q[4] * p[1] + q[5] * p[2] + 2 * q[7] * p[0],
                                 q[2] + q[4] * p[0] + q[6] * p[2] + 2 * q[8] * p[1],
                                 q[3] + q[5] * p[0] + q[6] * p[1] + 2 * q[9] * p[2]);
    point.normal.Normalize();
  }
  constexpr double kRounding = 1e-15;  // of the mean squares, in units of the size
  // The eigenvalues are sums over the points, so the limit grows with their number: distance 0.01,
  // size 10 and 100 points give 1e-6 * 100 = 1e-4.
  const double most = std::max(distance * distance / (size * size), kRounding) * static_cast<double>(points.size());
  return static_cast<int>(std::count_if(values.begin(), values.end(), [most](double value) { return value <= most; }));
}

// The axis, of length 1, is only the start: Improve may tilt it. The normals of the points are not
// used.
VekCanonicShape VekCanonicShape::FitCylinderAlong(const VekMathVector& axis, const Points& points) {
  VekCanonicShape shape;
  shape.kind = kCylinder;
  shape.axis = axis;
  if (points.size() < 4 || !GuessCylinderAlong(points, shape)) return VekCanonicShape();
  shape.Improve(points);
  return shape;
}

// From the thinnest extent to the longest, each of length 1 and perpendicular to the others; their
// signs are arbitrary.
std::array<VekMathVector, 3> VekFindExtentAxes(const Points& points) {
  const VekMathPoint mean = GetMean(points);
  std::vector<VekMathVector> offsets;
  for (const VekShapePoint& point : points) offsets.emplace_back(mean, point.place);
  std::array<double, 3> values;
  return GetSpread(offsets, false, values);
}
