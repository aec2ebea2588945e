#pragma once

#include <vector>

class VekKnotVector;

// The spline on given knots that comes nearest to rows of numbers at given places, by least squares; the rows at both
// ends are met exactly. The equations are solved once for any number of columns.
class VekFrFSplineFit {
 public:
  // Places in increasing order, the first and the last at the ends of the knots; enough of them on every arc.
  VekFrFSplineFit(const VekKnotVector& knots, const std::vector<double>& places);
  int GetNumberOfPoles() const { return count_; }
  // Row after row, of `width` numbers each.
  std::vector<double> Solve(const std::vector<double>& rows, int width) const;

 private:
  int degree_, count_;
  std::vector<int> first_;      // the first pole that each place stands on
  std::vector<double> basis_;   // degree + 1 values for each place
  std::vector<double> factor_;  // of the inner poles' equations, upper band
};
