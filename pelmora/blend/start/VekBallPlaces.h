#pragma once

#include <vector>

#include "VekBlendSide.h"
#include "VekMathVector.h"
#include "VekPageList.h"

// Where a ball above a place of a support has its centre, and how both move there.
struct VekBallPlace {
  VekMathVector centre, normal;
  VekMathVector speeds[2], tangents[2];  // derivatives of the centre by u and v; unit tangents of the support
  double area;                           // of the centres over that of the contacts: below 0 where the centres run back
};

// Keeps such places of a support, by their parameters: cells share those on their borders with their neighbours, and
// all of their own with the cell that they are a part of.
class VekBallPlaces {
 public:
  // Of the part between two corners. `distance`: of centres along the surface's normal.
  VekBallPlaces(const VekBlendSide& side, double distance, const double* low, const double* high);
  const VekBlendSide& GetSide() const { return side_; }
  double GetDistance() const { return distance_; }
  // How many places each patch needs along parameter k, in a cell of several patches, to show how it bends: a bump of a
  // spline with simple knots is as wide as several patches.
  int GetStepsPerPatch(int k) const { return steps_[k]; }
  // Parameter k of the places at one end of a cell.
  double GetEnd(int k, double low, double high, bool isHigh) const;
  const VekBallPlace& Get(double u, double v);  // valid as long as this list

 private:
  struct Slot {
    double u = 0, v = 0;
    const VekBallPlace* place = nullptr;  // null: free
  };
  Slot& Find(double u, double v);
  void Measure(double u, double v, VekBallPlace& place) const;

  const VekBlendSide side_;
  const double distance_;
  const bool isCurved_;  // across its patches, without a jump of the curvature
  int steps_[2];
  double ends_[2][2];  // low and high, of both parameters
  VekPageList<VekBallPlace> places_;
  std::vector<Slot> slots_;  // a power of two, at most half of them taken
};
