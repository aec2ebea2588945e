#pragma once

#include <vector>

class VekCurve;
class VekSurface;

// Where the formula of a curve changes between two global values. Between two such places it is smooth, and a distance
// from it has few extrema. The places are appended; edge curves have those of the curve that they stand for.

// Appends the places where a curve on a surface enters another patch of it, in increasing order.
void VekAddPatchCrossings(const VekCurve* curve, double low, double high, std::vector<double>& places);
// Appends places between the waves of an equation, if there are more of them than in a usual arc.
void VekAddWaves(const VekCurve* curve, double low, double high, std::vector<double>& places);
// Appends the inner knots, places between the waves of an equation, then the crossings of patches.
void VekAddFormulaBreaks(const VekCurve* curve, double low, double high, std::vector<double>& places);
// The same of a surface along u (0) or v (1), in increasing order. Lines that run obliquely do not count.
std::vector<double> VekFindFormulaBreaks(const VekSurface& surface, int k, double low, double high);
// The curve that is swept or turned along u, and has its parameters; null for other surfaces.
const VekCurve* VekGetProfile(const VekSurface& surface);
