#pragma once

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurface;

struct VekSpot {
  VekMathPoint at;
  VekMathVector ways[2];  // the derivatives by both parameters
};

// A place of a surface near which nobody may look again. A NURBS surface makes no patch for it, as it does when it is
// evaluated: that costs far more than one place.
VekMathPoint VekEvalOnce(const VekSurface& surface, double u, double v);
VekSpot VekEvalSpotOnce(const VekSurface& surface, double u, double v);
