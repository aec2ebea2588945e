#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurface;
class VekSurfaceCells;

// Parallel lines through the nodes of a lattice: line (i, j) holds the places origin + i a + j b + t c for all t. The
// three vectors are independent.
class VekLineLattice {
 public:
  VekLineLattice(const VekMathPoint& origin, const VekMathVector& a, const VekMathVector& b, const VekMathVector& c);

  double GetCoordinate(int k, const VekMathPoint& p) const { return duals_[k] * (p - origin_); }  // i, j or t
  const VekMathVector& GetDual(int k) const { return duals_[k]; }  // the gradient of that coordinate
  const VekMathVector& GetDirection() const { return along_; }     // of length 1

  struct Meeting {
    int i, j;
    double t, u, v;
    VekMathPoint point;
  };
  // Where the lines with numbers from `low` to `high` meet a surface, line by line, each in the order of t. Nothing is
  // missed but places where a line touches the surface, and of two places around such a one that lie within some
  // resolutions. A line that runs in the surface does not meet it.
  std::vector<Meeting> Intersect(const VekSurface& surface, VekSurfaceCells& cells, const int low[2], const int high[2],
                                 double resolution) const;

 private:
  VekMathPoint origin_;
  VekMathVector duals_[3], along_;
  double length_;  // of c
};
