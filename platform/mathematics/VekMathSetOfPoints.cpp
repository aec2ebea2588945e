#include "VekMathSetOfPoints.h"

#include <algorithm>

#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathMxNFullMatrix.h"

namespace {

// A centre and three orthonormal directions by decreasing spread, with the distances of the points to each support.
struct Support {
  VekMathPoint centre;
  VekMathVector directions[3];

  // The part of an offset that leaves the support of this kind: the point, the line, the plane.
  double Distance(const VekMathPoint& p, int kind) const {
    VekMathVector rest = p - centre;
    if (kind == 2) return std::fabs(rest * directions[2]);
    if (kind == 1) rest -= directions[0] * (rest * directions[0]);
    return rest.Norm();
  }
};

// The first component that is not small becomes positive.
void FixSign(VekMathVector& v) {
  for (int i = 0; i < 3; ++i) {
    if (std::fabs(v[i]) <= VekMathVector::kParallelSine) continue;
    if (v[i] < 0) v = -v;
    return;
  }
}

// The least-squares support for these weights (sum 1).
Support Fit(const std::vector<VekMathPoint>& points, const std::vector<double>& weights) {
  constexpr double kEqualSpread =
      1e-9;  // spreads closer than this, relative to the largest, have no direction of theirs
  Support support;
  // In two passes: the second one only adds up small offsets.
  for (int pass = 0; pass < 2; ++pass) {
    VekMathVector shift;
    for (size_t i = 0; i < points.size(); ++i) shift += (points[i] - support.centre) * weights[i];
    support.centre += shift;
  }
  double largest = 0;
  for (const VekMathPoint& p : points) largest = std::max(largest, p.DistanceTo(support.centre));

  // The offsets themselves are decomposed, not their products: a thin cloud would drown in the squares of its width.
  const int n = static_cast<int>(points.size());
  VekMathMxNFullMatrix offsets(n, 3), left(1, 1), right(3, 3);
  double spread[3] = {0, 0, 0};
  for (int i = 0; i < n && largest > 0; ++i) {
    const VekMathVector row = (points[i] - support.centre) * (std::sqrt(weights[i]) / largest);
    for (int j = 0; j < 3; ++j) offsets.SetCoef(i, j, row[j]);
  }
  offsets.SVD(left, spread, right);
  auto& [d1, d2, d3] = support.directions;
  for (int j = 0; j < 3; ++j)
    support.directions[j].SetCoord(right.GetCoef(0, j), right.GetCoef(1, j), right.GetCoef(2, j));
  // Where spreads are equal their directions would follow the rounding errors, and so the order of the points.
  const double equal = kEqualSpread * spread[0];
  const bool isRound = spread[0] - spread[1] <= equal, isCircular = spread[1] - spread[2] <= equal;
  if (isRound && isCircular)
    d1 = VekMathI, d2 = VekMathJ;
  else if (isRound)
    VekMathFrameOf((FixSign(d3), d3), d1, d2);
  else if (isCircular)
    VekMathFrameOf((FixSign(d1), d1), d2, d3);
  FixSign(d1);
  FixSign(d2);
  d3 = d1 ^ d2;
  return support;
}

double LargestDistance(const std::vector<VekMathPoint>& points, const Support& support, int kind) {
  double largest = 0;
  for (const VekMathPoint& p : points) largest = std::max(largest, support.Distance(p, kind));
  return largest;
}

// Least squares may fail where a narrower support fits. Weighting each point by its distance, again and again, leads to
// the support with the smallest largest distance. True as soon as that is within `tol`.
bool Narrow(const std::vector<VekMathPoint>& points, std::vector<double> weights, int kind, double tol,
            Support& support, double& distance) {
  constexpr int kSteps = 60;
  constexpr double kHopeless = 4;  // least squares is not that much worse than the best
  if (distance > kHopeless * tol) return false;
  Support current = support;
  double width = distance;
  for (int step = 0; step < kSteps; ++step) {
    double sum = 0;
    for (size_t i = 0; i < points.size(); ++i) sum += weights[i] *= current.Distance(points[i], kind) / width + 1e-3;
    for (double& weight : weights) weight /= sum;
    current = Fit(points, weights);
    width = LargestDistance(points, current, kind);
    if (width < distance) distance = width, support = current;
    if (distance <= tol) return true;
  }
  return false;
}

}  // namespace

int VekMathSetOfPoints::GetAffineSpace(const VekTolerance& tolerance, VekMathPoint& o, VekMathVector& d1,
                                       VekMathVector& d2, VekMathVector& d3, int& kind) const {
  double distance;
  return ComputeAffineSpace(tolerance, tolerance.Epsg(), nullptr, o, d1, d2, d3, kind, distance);
}

int VekMathSetOfPoints::ComputeAffineSpace(const VekTolerance& tolerance, double tol, const double* weights,
                                           VekMathPoint& o, VekMathVector& d1, VekMathVector& d2, VekMathVector& d3,
                                           int& kind, double& distance) const {
  if (points_.empty()) return 1;
  std::vector<double> parts(points_.size(), 1.0 / points_.size());
  if (weights) parts.assign(weights, weights + points_.size());
  const double allowed = std::max(tol, tolerance.MinLength());
  const Support fit = Fit(points_, parts);
  Support support = fit;
  distance = 0;
  for (kind = 0; kind < 3; ++kind) {
    support = fit;
    distance = LargestDistance(points_, support, kind);
    if (distance <= allowed || Narrow(points_, parts, kind, allowed, support, distance)) break;
  }
  if (kind == 3) support = fit, distance = 0;
  o = support.centre;
  d1 = support.directions[0];
  d2 = support.directions[1];
  d3 = support.directions[2];
  return 0;
}

int VekMathSetOfPoints::ComputeAffineSupport(double tol, VekMathPoint& o, VekMathVector& d1, VekMathVector& d2,
                                             VekMathVector& n, int& kind, double& distance,
                                             const VekTolerance& tolerance) const {
  return ComputeAffineSpace(tolerance, tol, nullptr, o, d1, d2, n, kind, distance);
}
