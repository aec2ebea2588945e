#pragma once

#include <vector>

#include "VekCrvSurFollower.h"

class VekMathSetOfPointsND;

// The quintic spline in the parameters of a surface that follows a curve lying there, over the curve's own parameter.
// It leaves the foot of the curve by a small part of the tolerance at most, with as few knots as that takes.
class VekCrvSurSpline {
 public:
  struct Knot {
    VekCrvSurNode node;
    double bend[2];
    bool isTip = false;  // the foot has no speed there, as where one point has all values of a parameter
  };

  VekCrvSurSpline(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                  const VekSurLimits& area, double tolerance);
  // Along rows of (w, u, v), which become knots as far as they are not too close.
  const std::vector<Knot>& Follow(const VekMathSetOfPointsND& track);

 private:
  void PassBorders();
  bool Complete(Knot& knot);
  double GetLength(const Knot& a, const Knot& b) const;
  bool IsPole(const Knot& knot, int k, double around = 1) const;
  bool IsNear(const double uv[2], const VekCrvSurNode& node) const;
  void TakeTrack(const VekMathSetOfPointsND& track);
  void LeavePole(bool isStart);
  void ReachEnd(bool isStart);
  void Refine();
  double MeasureError(const Knot& a, const Knot& b, Knot& middle);
  void LeaveCorners();
  double FindReach(const Knot& a, const Knot& b, double corner);
  bool FindBesideCorner(const Knot& a, const Knot& b, double& w) const;
  void DropSwings(bool isStart);

  const VekCurve& curve_;
  const VekSurface& surface_;
  const double tolerance_;
  VekCrvSurFollower follower_;
  double low_[2], high_[2];  // of the surface
  struct Corner {
    double at, reach;  // the latter to both sides: of the arc over it
  };
  std::vector<Corner> corners_;
  std::vector<Knot> knots_, waiting_;  // the last of those waiting comes next
};
