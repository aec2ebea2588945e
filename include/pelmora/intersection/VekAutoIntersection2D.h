#pragma once

#include <vector>

#include "PelmoraExport.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathPiecewiseX;
class VekMathSetOfPointsND;
class VekSurface;

// Where a plane curve (x(t), y(t)) crosses or touches itself: pairs of parameters a < b, by increasing a, then by
// decreasing b.
//
// The closing point of a closed curve is no such place, nor is a loop smaller than the resolution. A point passed k
// times gives k (k - 1) / 2 pairs, a stretch passed twice the pairs at its ends. The functions are borrowed.
class PELMORA_EXPORT VekAutoIntersection2D {
 public:
  // `surface`: the curve lies in its parameter plane. It gives the tolerance; null: the default one.
  VekAutoIntersection2D(VekSoftwareConfiguration* configuration, const VekMathPiecewiseX* x, const VekMathPiecewiseX* y,
                        const double interval[2], const VekSurface* surface);
  virtual ~VekAutoIntersection2D();
  VekAutoIntersection2D(const VekAutoIntersection2D&) = delete;
  VekAutoIntersection2D& operator=(const VekAutoIntersection2D&) = delete;

  int Run();  // 0; 1 after a null fault
  int GetNumberOfPoints() const { return static_cast<int>(pairs_.size()); }
  void GetPoint(int i, double& a, double& b) const;           // from 0
  void SetMaximumNumSolutions(int most) { most_ = most; }     // the search ends there; 0: all
  void FilterNestedLoops(VekMathSetOfPointsND& pairs) const;  // appends those that lie in no earlier loop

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
