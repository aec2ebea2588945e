#pragma once

#include <vector>

class VekCurve;

// Where the formula of a curve changes between two global values. Between two such places it is smooth, and a distance
// from it has few extrema. The places are appended; edge curves have those of the curve that they stand for.

// Appends the places where a curve on a surface enters another patch of it, in increasing order.
void VekAddPatchCrossings(const VekCurve* curve, double low, double high, std::vector<double>& places);
// Appends the inner knots, then the crossings of patches.
void VekAddFormulaBreaks(const VekCurve* curve, double low, double high, std::vector<double>& places);
