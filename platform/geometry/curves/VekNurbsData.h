#pragma once

#include <cmath>
#include <vector>

#include "VekBSpline.h"
#include "VekKnotVector.h"

// Control points on a knot vector, in space (3 coordinates) or in a parameter plane (2), cartesian, with weights when
// rational.
class PELMORA_EXPORT VekNurbsData {
 public:
  static constexpr int kMaxDegree = 30;
  VekNurbsData(const VekKnotVector& knots, int coordinates, const double* poles, const double* weights);
  // Raises VekGeometricObjectsInputError for numbers that are not finite, weights not above 0, decreasing knots.
  void Check() const;

  // Weighted, with the weight as last coordinate when rational.
  VekBSpline ToSpline() const;

  // The part between two values, an end within the tolerance of a knot cut there exactly. Arc numbers stay.
  VekNurbsData Extract(double low, double high, double tolerance) const;
  static VekNurbsData FromSpline(const VekBSpline& spline, int coordinates, bool isRational);

  const VekKnotVector& GetKnots() const { return knots_; }
  VekKnotVector& GetKnots() { return knots_; }
  int GetCoordinates() const { return coordinates_; }
  int GetNumberOfControlPoints() const { return static_cast<int>(poles_.size()) / coordinates_; }
  int IsRational() const { return !weights_.empty(); }
  const double* GetPoles() const { return poles_.data(); }
  const double* GetWeights() const { return weights_.empty() ? nullptr : weights_.data(); }
  const double* GetPole(int i) const;                  // from 1; a rank that does not exist raises the input error
  double GetWeight(int i) const;                       // 1 when not rational
  void GetKeptRange(double& low, double& high) const;  // of the parameter, without what the knot vector leaves out

 private:
  VekKnotVector knots_;
  int coordinates_;
  std::vector<double> poles_, weights_;
};

// Whether a spline stands still at an inner knot, where all control points that rule it are one. Corners are often
// drawn so: there its derivatives are continuous, but its direction is not. `isSame`: whether a control point, counted
// from 0, is the next one.
template <class IsSame>
bool VekStandsStill(const VekKnotVector& knots, const IsSame& isSame) {
  int before = 0;  // knots, each as often as it counts
  for (int knot = 1; knot <= knots.GetNumberOfArcs(); ++knot) {
    const int times = knots.GetKnotMultiplicity(knot), ruling = knots.GetDegree() + 1 - times;
    int same = 1;
    const bool isInner = knot > 1 && ruling > 1 && before >= ruling;
    while (isInner && same < ruling && isSame(before - same - 1)) ++same;
    if (isInner && same == ruling) return true;
    before += times;
  }
  return false;
}
// But for rounding.
inline bool VekIsSameControlPoint(const double* a, const double* b) {
  constexpr double kRounding = 1e-14;
  for (int k = 0; k < 3; ++k)
    if (!(std::fabs(a[k] - b[k]) <= kRounding * (std::fabs(a[k]) + std::fabs(b[k])))) return false;
  return true;
}
