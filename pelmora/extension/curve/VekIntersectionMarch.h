#pragma once

#include <vector>

class VekSurface;

// Follows the curve in which two surfaces meet, from a place on it, and gives nodes that a spline can go through: the
// splines through them in the two parameter planes, one quintic between neighbours, stay together within the tolerance.
struct VekIntersectionMarch {
  const VekSurface* surfaces[2];
  double tolerance;

  // Along the parameter of the curve, which runs at a constant speed.
  struct Node {
    double param;
    double uv[4], d1[4], d2[4];  // u and v on the first surface, then on the second
  };
  // `sign` 1 or -1: the sense in which the parameter runs. Ends where the surfaces touch, or with the length.
  std::vector<Node> Run(const Node& start, double sign, double length) const;

 private:
  bool Converge(Node& node, const double point[3], const double along[3]) const;
  bool Derive(Node& node, const double along[3], double speed) const;
  double MeasureGap(const Node& a, const Node& b) const;
};
