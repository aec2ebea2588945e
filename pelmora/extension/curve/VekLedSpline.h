#pragma once

#include <vector>

class VekCurve;
class VekPSpline;

// Lengthens a spline on a surface so that it stays beside another curve, by the places of the surface that are nearest
// to that curve. The nodes are as dense as it takes for the spline to pass within the tolerance of those places.
struct VekLedSpline {
  VekPSpline& spline;
  const VekCurve& leader;
  double tolerance, gap;  // the gap: how far the leader may be from the surface

  struct Node {
    double param, uv[2], d1[2], d2[2];  // of the spline
  };
  // From the end of the spline up to a parameter of the leader; `near` is the leader's parameter near that end. Ends
  // where the leader leaves the surface, within its limits or not.
  std::vector<Node> Find(bool atHighEnd, double near, double target) const;

 private:
  struct Place {
    double uv[2], d1[2], d2[2];  // by the parameter of the leader
  };
  bool Project(double t, Place& place) const;
};
