#pragma once

#include <vector>

#include "VekMathDescentXY.h"
#include "VekSurfaceFeatures.h"

class VekCrvLimits;
class VekPCurve;
class VekSurLimits;
class VekSurface;

// How sharply a surface bends towards one of its sides: the largest normal curvature that is concave there. Offsets to
// that side are regular up to its inverse. Below 0 the surface bends away; infinite at a tip.
class VekSurfaceBends {
 public:
  struct Place {
    double value, u, v;
    bool isConstant;  // everywhere the same
  };
  // isPositive: the side that the normal points to.
  VekSurfaceBends(const VekSurface& surface, const VekSurLimits& limits, bool isPositive);

  double Eval(double u, double v) const;
  Place FindLargest() const { return Find(1); }
  Place FindSmallest() const { return Find(-1); }
  double FindLargestAlong(const VekPCurve& curve, const VekCrvLimits& limits) const;

  const std::vector<VekSmoothCell>& GetCells() const { return cells_; }
  double Eval(const VekSmoothCell& cell, double u, double v) const;

 private:
  Place Find(double sign) const;
  double EvalRegular(const VekSmoothCell& cell, double u, double v, bool& isRegular) const;

  const VekSurface& surface_;
  const double side_;
  bool bendsAlong_[2];  // whether the curvature changes along u, along v
  std::vector<VekSmoothCell> cells_;
};

// Descends to where the normal Su x Sv of a surface is shortest in a cell, with exact derivatives.
class VekNormalLength : public VekDescentXY {
 public:
  VekNormalLength(const VekSurface& surface, const VekSmoothCell& cell)
      : VekDescentXY(cell.low, cell.high), surface_(surface), cell_(cell) {}

 protected:
  bool Evaluate(const double x[2], double& value, double gradient[2], double hessian[3]) override;

 private:
  const VekSurface& surface_;
  const VekSmoothCell& cell_;
};
