#pragma once

#include <vector>

class VekCrvLimits;
class VekCurve;
class VekSurface;

// Places to judge a curve or a surface by, from one global value to another, both included. Places that are spread
// evenly over all of it miss a notch in a short arc, so each arc has some of its own: an even number of equal steps,
// never fewer than 4, and altogether at least as many as wanted.

// Each half turn of a helix counts as an arc.
std::vector<double> VekSpreadOverArcs(const VekCurve* curve, double from, double to, int steps);
// Along u (0) or v (1), patch by patch, and by half turns of a helix that is the profile.
std::vector<double> VekSpreadOverArcs(const VekSurface* surface, int k, double from, double to, int steps);
// Along the straight way from one place (u, v) to another one, as ratios from 0 to 1.
std::vector<double> VekSpreadOverArcs(const VekSurface* surface, const double from[2], const double to[2], int steps);

// One place inside each arc between limits; none where there is only one arc.
std::vector<double> VekFindPlacesInArcs(const VekCurve& curve, const VekCrvLimits& limits);
