#pragma once

#include <optional>
#include <vector>

#include "VekRingOnSurface.h"

// The circles, and places on the axis, that two canonical surfaces or surfaces of revolution around one axis have in
// common, by what their meridians have in common. A ball lies around any axis through its centre, and in a tube that it
// fits into. Surfaces that come within the resolution without crossing share the circle of contact.
struct VekCoaxialSections {
  std::vector<VekRing> rings;
  std::vector<VekMathPoint> points;  // on the axis
};

// Nothing for other surfaces, and where they share an area. Rings are whole, wherever the surfaces begin around the
// axis. `rounding`: how far axes that were meant to be one may lie apart, beside the rounding of numbers.
std::optional<VekCoaxialSections> VekFindCoaxialSections(const VekSurSurPair& pair, double rounding = 0);
