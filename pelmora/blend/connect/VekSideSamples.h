#pragma once

#include <vector>

#include "VekBlendSides.h"
#include "VekBoundTree.h"

class VekMathIntervalND;

// A support or spine as places that lie close together: for searches that need no more than a rough idea of it.
struct VekSideSamples {
  struct Place {
    double param[2];
    VekMathVector P, N;  // N: the unit normal of a surface on the blend's side, the derivative of a curve
  };
  std::vector<Place> places;
  int columns = 1;  // of a surface, whose rows follow each other

  // That part of a side whose unknowns lie in the domain. `counts`: the steps in each unknown.
  VekSideSamples(const VekBlendSides& sides, int side, const VekMathIntervalND& domain, const std::vector<int>& counts);
  // At given values of the unknowns; the second ones only of a surface.
  VekSideSamples(const VekBlendSide& own, const std::vector<double>& first, const std::vector<double>& second);
  // Places in a plane: one for each step of a curve that crosses it, two for each triangle of a surface.
  std::vector<Place> Cross(const VekMathVector& at, const VekMathVector& normal) const;
  // The unknowns of a curve whose normal planes hold a place.
  std::vector<double> FindPlanesThrough(const VekMathVector& place) const;

 private:
  static constexpr size_t kRun = 8;
  struct Run {  // of that many cells in a row of a surface: a box around their corners
    VekMathVector low, high;
    void Join(const Run& other);
  };
  void FindRuns();
  VekBoundTree<Run> runs_;
};
