#pragma once

#include "VekMathPoint.h"

struct VekBSpline;
class VekTolerance;

// The shape of the two borders of a NURBS surface at the ends of one direction. Beyond a border that is a point the
// surface would fold; beyond a smooth seam it would run over itself.
struct VekNurbsBorders {
  bool isPoint[2] = {true, true};
  bool isSmoothSeam = true;
  VekNurbsBorders(const VekBSpline& rows, bool isRational, const VekTolerance& tolerance);
};

// A control point in the rows of a surface; `column` counts numbers.
VekMathPoint VekGetPole(const VekBSpline& rows, bool isRational, int row, int column);
