#pragma once

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekCurvePieces.h"

class VekSurface;
struct VekSurNaturalMap;

// The feet of points on planes, cylinders, cones, spheres and tori, in closed form. Each branch of them is a smooth
// function of the point, except on the axis, at the centre of a sphere and on the centre line of a tube: there a whole
// line of feet belongs to one point.
class VekClosedFeet {
 public:
  static bool Has(const VekSurface& basic);
  // `near`: a piece of a curve that comes so close to a place with a line of feet counts as passing through it: how its
  // feet leap from one side to the other there is rounding. The surface is borrowed.
  VekClosedFeet(const VekSurface& basic, double near);

  int GetNumberOfBranches() const { return branches_; }
  // The feet of all points of a piece of a curve.
  struct Feet {
    double uv[2];      // the foot of its middle
    double spread[2];  // how far the others may be from that, in parameters; infinite where nothing is known
    double away;       // no point of the piece is farther from where it has a line of feet
  };
  Feet Find(int branch, const VekCurvePieces::Cell& piece) const;
  double GetPeriod(int k) const { return period_[k]; }  // of u and v; 0: none

 private:
  struct Spread {  // of a piece, along a direction and square to it
    double along, across;
  };
  double GetAngle(const Spread& spread, double distance) const;  // seen from so far

  const double near_;
  VekMathPoint origin_;
  VekMathVector x_, y_, z_;
  double r0_ = 0, cosine_ = 0,
         sine_ = 1;  // the meridian: r0 + w cosine from the axis, at the height w sine, or a circle
  bool isPlane_ = false, isRound_ = false;
  int branches_ = 1;
  const VekSurNaturalMap* map_[2];
  double period_[2] = {0, 0};
};
