#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekTolerance.h"

// Points in space by index, from 0, and the smallest affine support that they have.
//
// kind: 0 point, 1 line, 2 plane, 3 space: the smallest support whose distance, the LARGEST of a point, is within the
// tolerance. The directions are orthonormal, by decreasing spread: d1 that of a line, d1 and d2 span a plane, d3 = d1 x
// d2. The first component of d1 and of d2 above the angle epsilon is positive, so that the order of the points does not
// show.
class PELMORA_EXPORT VekMathSetOfPoints : public VekPooled {
 public:
  VekMathSetOfPoints() = default;
  explicit VekMathSetOfPoints(int n) : points_(n) {}
  VekMathSetOfPoints(const VekMathPoint* points, int n) : points_(points, points + n) {}
  int SetSize(int n) {  // 0 done; the first points stay
    if (n < 0) return 1;
    points_.resize(n);
    return 0;
  }
  int GetSize() const { return static_cast<int>(points_.size()); }
  const VekMathPoint& operator[](int i) const { return points_[i]; }
  VekMathPoint& operator[](int i) { return points_[i]; }
  void Set(int i, const VekMathPoint& p) { points_[i] = p; }

  // Returns 0, or 1 for a set without points, with all outputs unchanged. The tolerance is Epsg.
  int GetAffineSpace(const VekTolerance&, VekMathPoint& o, VekMathVector& d1, VekMathVector& d2, VekMathVector& d3,
                     int& kind) const;
  // `weights` has one weight for each point; null: equal ones. Weights change the fit but not the distance.
  int ComputeAffineSpace(const VekTolerance&, double tol, const double* weights, VekMathPoint& o, VekMathVector& d1,
                         VekMathVector& d2, VekMathVector& d3, int& kind, double& distance) const;
  int ComputeAffineSupport(double tol, VekMathPoint& o, VekMathVector& d1, VekMathVector& d2, VekMathVector& n,
                           int& kind, double& distance, const VekTolerance& = VekGetDefaultTolerance()) const;

 private:
  std::vector<VekMathPoint> points_;
};
