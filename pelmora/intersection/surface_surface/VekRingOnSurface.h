#pragma once

#include <optional>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurface.h"

class VekPlane;
class VekRevolutionSurface;
class VekSurSurPair;

// A circle in space: centre + cos(s) first + sin(s) second.
struct VekRing {
  VekMathPoint centre;
  VekMathVector first, second;  // perpendicular and as long as the radius
  double profile[2] = {0, 0};   // on surfaces of revolution: the parameter of their profile
};

// How a circle runs on a canonical surface, a surface of revolution, or a turned ball, on which it lies: along a
// parallel or a meridian, or anyhow on a ball. All is in closed form, by the angle on the circle.
class VekRingOnSurface {
 public:
  // `side` is the rank of the surface in the pair, which has its limits. Returns nothing where the ring does not lie on
  // it within the resolution.
  static std::optional<VekRingOnSurface> Find(const VekSurSurPair& pair, int side, const VekRing& ring);

  // The angles from 0 to a full turn at which the ring meets a border of the limits, a seam or a pole. Between two of
  // them it runs inside or outside.
  const std::vector<double>& GetCuts() const { return cuts_; }
  bool IsInside(double angle) const;
  // The parameters at an angle, and their derivatives by it. On a seam and at a pole they are those with which the ring
  // arrives from another angle.
  void Eval(double angle, double from, double x[2], double first[2], double second[2]) const;

 private:
  enum Kind { kParallel, kMeridian, kOnBall, kInPlane };
  VekRingOnSurface(const VekSurSurPair& pair, int side) : pair_(pair), side_(side) {}
  void SetPlane(const VekPlane& plane, const VekRing& ring);
  void SetTurned(const VekRevolutionSurface& turned, const VekRing& ring);
  bool LiesOn(const VekRing& ring) const;  // within the resolution
  void MeetPoles(double near);
  void FindCuts();
  void SortCuts();
  void AddCuts(double cosine, double sine, double constant, double near, const double* half);
  double GetMargin(int d) const;  // the resolution in a natural variable
  void EvalNatural(double angle, double from, double x[2], double first[2], double second[2]) const;

  const VekSurSurPair& pair_;
  const int side_;
  VekSurNaturalMap maps_[2];
  int order_[2] = {0, 1};  // which parameter each natural variable is
  Kind kind_ = kParallel;
  double low_[2], high_[2];       // the limits in natural variables
  double sense_ = 1, shift_ = 0;  // along parallels and meridians: the variable that changes is sense * angle + shift
  double fixed_ = 0;              // the other one
  double place_[3][3];  // on a ball: the constant and the factors of cosine and sine, on the unit ball; in a plane as
                        // they are
  bool isTurned_ = false;  // v is an angle that goes round
  std::vector<double> cuts_;
};

// Angles that lie together are one place at which arcs end: before the first of them, and from the last one on.
struct VekRingCut {
  double first, last;
};
std::vector<VekRingCut> VekMergeRingCuts(std::vector<double> angles, double near);
