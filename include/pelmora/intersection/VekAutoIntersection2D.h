#pragma once

#include <vector>

#include "PelmoraExport.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathPiecewiseX;
class VekMathSetOfPointsND;
class VekSurface;

// Finds where a plane curve (x(t), y(t)) crosses or touches itself. Results are pairs of parameters a < b, sorted by
// increasing a, then by decreasing b.
//
// The closing point of a closed curve and loops smaller than the resolution are not reported. A point that is passed k
// times gives k (k - 1) / 2 pairs; a stretch passed twice, those at its ends. Borrows the functions.
class PELMORA_EXPORT VekAutoIntersection2D {
 public:
  // `surface`: the surface in whose parameter plane the curve lies. Its tolerance is used; null: the default one.
  VekAutoIntersection2D(VekSoftwareConfiguration* configuration, const VekMathPiecewiseX* x, const VekMathPiecewiseX* y,
                        const double interval[2], const VekSurface* surface);
  virtual ~VekAutoIntersection2D();
  VekAutoIntersection2D(const VekAutoIntersection2D&) = delete;
  VekAutoIntersection2D& operator=(const VekAutoIntersection2D&) = delete;

  int Run();  // 0; 1 when an input is null
  int GetNumberOfPoints() const { return static_cast<int>(pairs_.size()); }
  void GetPoint(int i, double& a, double& b) const;           // from 0
  void SetMaximumNumSolutions(int most) { most_ = most; }     // stops after so many results; 0: finds all
  void FilterNestedLoops(VekMathSetOfPointsND& pairs) const;  // appends the pairs whose loop lies in no earlier one

 private:
  struct Pair {
    double a, b;
  };
  VekConfigurationRef configuration_;
  const VekMathPiecewiseX *x_, *y_;
  double low_, high_;
  const VekSurface* surface_;
  int most_ = 0;
  std::vector<Pair> pairs_;
};
