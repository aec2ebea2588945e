#pragma once

#include <vector>

class VekKnotVector;

// Where a spline is cut into pieces of a continuity, ends included: its first knot, every inner one that is less
// smooth, its last. Pieces that lie wholly outside a range are left out.
std::vector<double> VekFindRegularCuts(const VekKnotVector& knots, int continuity, double low, double high,
                                       double epsg);
// Leaves out the pieces that lie wholly outside a range, but never all.
void VekTrimRegularCuts(std::vector<double>& cuts, double low, double high, double epsg);
