#pragma once

#include <span>
#include <vector>

#include "VekMathPoint.h"

class VekSurface;

// A place of a surface near which nobody may look again. A NURBS surface makes no patch for it, as it does when it is
// evaluated: that costs far more than one place.
VekMathPoint VekEvalOnce(const VekSurface& surface, double u, double v);
// At each u with each v.
std::vector<VekMathPoint> VekEvalOnce(const VekSurface& surface, std::span<const double> u, std::span<const double> v);
