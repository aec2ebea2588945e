#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"

class VekSurface;

// A place of a surface as a dense search finds it.
struct DensePlace {
  double u, v;  // global
  double distance;
  VekMathPoint point;
  bool isSharp;  // false where places beside it are equally near, at least nearly
};

// Nearest places and feet of perpendiculars on a part of a surface, found by evaluating it at very many places and
// refining the promising ones: slow, and independent of all solvers. What is evaluated is kept for many points.
class DenseSurface {
 public:
  DenseSurface(const VekSurface* surface, const VekSurLimits& limits, int samplesPerPatch = 16, int samples = 64);

  DensePlace GetNearest(const VekMathPoint& point) const;
  // Where the distance is least among its neighbours, the borders of the limits and creases included.
  std::vector<DensePlace> FindMinima(const VekMathPoint& point) const;
  // Inside the limits, where the line to the point is perpendicular to the surface: farthest places and saddles too.
  std::vector<DensePlace> FindFeet(const VekMathPoint& point) const;

 private:
  struct Area {  // of one patch, with its part of the grid
    int i, j;
    double low[2], high[2];
    size_t first;  // node
    int n[2];      // steps
  };
  struct Node {
    VekMathPoint p;
    VekMathVector su, sv;
  };
  struct Jet;
  Jet EvalJet(const Area& area, const double uv[2], const VekMathPoint& point) const;
  static DensePlace MakePlace(const double uv[2], const Jet& at);
  void GetStart(const Area& area, int a, int b, double uv[2]) const;
  DensePlace Descend(const Area& area, double uv[2], const VekMathPoint& point) const;
  std::vector<DensePlace> DescendEverywhere(const VekMathPoint& point) const;
  DensePlace DescendAround(const DensePlace& place, const VekMathPoint& point) const;
  void Add(std::vector<DensePlace>& places, const DensePlace& place) const;

  const VekSurface* surface_;
  std::vector<Area> areas_;
  std::vector<Node> nodes_;
  double size_;
};
