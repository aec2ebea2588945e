#pragma once

#include <vector>

#include "VekBSpline.h"

struct VekSimpleShape;
struct VekNurbsBiparData;

// Two lines whose product a NURBS surface is, if it is a pipe, cone, ball or ring: each place of the first one, on the
// unit circle around the axis, times the profile beside that. Each is a spline of two coordinates, times the weight,
// and of that. A flat surface is the sum of two lines along its sides, which have one coordinate.
//
// Products of their control points bound how far the surface is from that of the lines, and so from a shape.
struct VekNurbsLines {
  VekBSpline around, beside;
  std::vector<double> arcsAround, arcsBeside;  // the same lines, by the control points of each arc
  double off = 0;                              // no place of the surface lies farther from that of the lines

  VekNurbsLines(const VekNurbsBiparData& data, const VekSimpleShape& shape);
  double GetWidth() const;                               // the greatest distance from the axis
  double GetMostOff(const VekSimpleShape& shape) const;  // no place of the surface lies farther from the shape
};
