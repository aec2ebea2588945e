/*
 * Builds and validates the node tables that spline curves are made of. FromSets copies rows that
 * already carry derivatives, while Interpolate takes bare points and works out parameters, slopes
 * and second derivatives by solving a cubic spline. Neither of them calls Check, so a table may
 * leave here with parameters out of order or with fewer than two nodes; whoever needs a usable
 * spline calls Check afterwards. The numbers of all nodes lie in flat arrays, `coordinates` to a
 * node.
 */
#include "VekSplineData.h"

#include <cmath>
#include <memory>

#include "VekCubicSplineSlopes.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

namespace {
// A column of -1 reads as zero, so a set that lacks a coordinate can still feed the spline.
double Column(const double* row, int column) { return column < 0 ? 0 : row[column]; }

// Gives `slope` the direction of `tangent`, and keeps its speed.
void Impose(const double* tangent, const int* columns, int coordinates, double* slope) {
  // Room for three numbers, so `coordinates` must not exceed 3; Interpolate has the same limit.
  double t[3];
  for (int c = 0; c < coordinates; ++c) t[c] = Column(tangent, columns[c]);
  const double length = VekMathNorm(coordinates, t), speed = VekMathNorm(coordinates, slope);
  // Written as a negation so that a length that is NaN leaves the slope alone too.
  if (!(length > 0)) return;  // no direction given here
  // With tangent (3, 4) and slope (0, 10) the length is 5 and the speed 10, which gives (6, 8).
  for (int c = 0; c < coordinates; ++c) slope[c] = t[c] * (speed / length);
}
}  // namespace

void VekSplineData::Check() const {
  const size_t n = params.size(), size = n * static_cast<size_t>(coordinates);
  if (n < 2) VekGeometricObjectsInputError::Raise("A spline needs two nodes");
  if (points.size() != size || d1.size() != size || d2.size() != size)
    VekGeometricObjectsInputError::Raise("The nodes of a spline are not complete");
  // The negated comparison refuses equal parameters as well as falling ones; two equal ones would
  // make an arc of length zero.
  for (size_t i = 0; i < n; ++i)
    if (!std::isfinite(params[i]) || (i > 0 && !(params[i] > params[i - 1])))
      VekGeometricObjectsInputError::Raise("The parameters of a spline do not increase");
  for (const auto* column : {&points, &d1, &d2})
    for (double x : *column)
      if (!std::isfinite(x)) VekGeometricObjectsInputError::Raise("A node of a spline is not finite");
}

// The order and finiteness of the rows are not tested here. VekSplineNodes::AddPoints relies on
// that, as it accepts rows in either order and makes its own tests.
VekSplineData VekSplineData::FromSets(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                                      const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2,
                                      const int* columns, int coordinates) {
  const int n = params.GetNumberOfPoints();
  if (points.GetNumberOfPoints() != n || d1.GetNumberOfPoints() != n || d2.GetNumberOfPoints() != n)
    VekGeometricObjectsInputError::Raise("The sets of a spline have different counts");
  for (int c = 0; c < coordinates; ++c)
    if (columns[c] < -1 || columns[c] >= points.GetDimension() || columns[c] >= d1.GetDimension() ||
        columns[c] >= d2.GetDimension())
      VekGeometricObjectsInputError::Raise("A set has no column of that rank");
  VekSplineData data;
  data.coordinates = coordinates;
  for (int i = 0; i < n; ++i) {
    data.params.push_back(params[i][0]);
    for (int c = 0; c < coordinates; ++c) {
      data.points.push_back(Column(points[i], columns[c]));
      data.d1.push_back(Column(d1[i], columns[c]));
      data.d2.push_back(Column(d2[i], columns[c]));
    }
  }
  return data;
}

VekSplineData VekSplineData::Interpolate(const VekMathSetOfPointsND& points, const int* columns, int coordinates,
                                         const double* params, const VekTolerance& tolerance) {
  for (int c = 0; c < coordinates; ++c)
    if (columns[c] < -1 || columns[c] >= points.GetDimension())
      VekGeometricObjectsInputError::Raise("A set has no column of that rank");
  VekSplineData data;
  data.coordinates = coordinates;
  // Ranks in the given set of the points that became nodes; vectors are fetched by these ranks,
  // which differ from node numbers once a point is left out.
  std::vector<int> kept;
  const int given = points.GetNumberOfPoints();
  for (int i = 0; i < given; ++i) {
    double p[3];
    for (int c = 0; c < coordinates; ++c) {
      p[c] = Column(points[i], columns[c]);
      if (!std::isfinite(p[c])) VekGeometricObjectsInputError::Raise("A point of a spline is not finite");
    }
    // Given parameters are taken as they are, one a point: no point is dropped then, even if two
    // coincide.
    if (params) {
      data.params.push_back(params[i]);
    } else if (kept.empty()) {
      data.params.push_back(0);
    } else {
      double step[3];
      // Measured from the last node kept, not from the last point given, so short steps add up.
      // With a resolution of 0.001 and points at 0, 0.0006 and 0.0012, the second is left out and
      // the third is kept.
      for (int c = 0; c < coordinates; ++c) step[c] = p[c] - data.points[data.points.size() - coordinates + c];
      const double chord = VekMathNorm(coordinates, step);
      if (!(chord > tolerance.Epsg())) {
        // A close point is skipped unless it is the last one and there is a node other than the
        // first to give up for it; the first point is never removed.
        if (i + 1 < given || kept.size() < 2) continue;
        // The last point counts more than the one before it.
        kept.pop_back(), data.params.pop_back(), data.points.resize(data.points.size() - coordinates);
        // The node before has gone, so the chord is measured again from the one that is now last.
        for (int c = 0; c < coordinates; ++c) step[c] = p[c] - data.points[data.points.size() - coordinates + c];
        data.params.push_back(data.params.back() + VekMathNorm(coordinates, step));
      } else {
        data.params.push_back(data.params.back() + chord);
      }
    }
    kept.push_back(i);
    data.points.insert(data.points.end(), p, p + coordinates);
  }
  const int n = static_cast<int>(kept.size());
  data.d1.assign(data.points.size(), 0.0);
  data.d2.assign(data.points.size(), 0.0);
  // There is no arc to solve for; the derivatives stay zero, and Check raises the error for such a
  // table.
  if (n < 2) return data;

  // First pass with no slope fixed. It supplies the speeds that Impose keeps, so it has to run
  // before any direction is imposed.
  VekCubicSplineSlopes(n, data.params.data(), data.points.data(), coordinates, VekCubicSplineEnds::kContinued, nullptr,
                       data.d1.data());
  const auto fixed = std::make_unique<bool[]>(n);
  bool isImposed = false;
  if (const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&points)) {
    std::vector<double> v(points.GetDimension());
    for (int i = 0; i < n; ++i) {
      track->GetVector(kept[i], v.data());
      Impose(v.data(), columns, coordinates, data.d1.data() + i * coordinates);
      // Marked even where the vector is zero; the slope of the first pass then stands.
      fixed[i] = true;
    }
    isImposed = true;
  } else if (const auto* ends = dynamic_cast<const VekMathSetOfPointsNDTwoTangents*>(&points);
             ends && ends->GetStatus() == 0) {
    std::vector<double> v(points.GetDimension());
    ends->GetFirstTangent(v.data());
    Impose(v.data(), columns, coordinates, data.d1.data());
    ends->GetLastTangent(v.data());
    Impose(v.data(), columns, coordinates, data.d1.data() + (n - 1) * coordinates);
    fixed[0] = fixed[n - 1] = isImposed = true;
  }
  // Second pass, in which slopes not marked as fixed are solved again to suit the imposed ones.
  if (isImposed)
    VekCubicSplineSlopes(n, data.params.data(), data.points.data(), coordinates, VekCubicSplineEnds::kContinued,
                         fixed.get(), data.d1.data());
  // Comes last because it derives the second derivatives from the final slopes.
  VekCubicSplineSecondDerivs(n, data.params.data(), data.points.data(), coordinates, false, data.d1.data(),
                             data.d2.data());
  return data;
}
