#pragma once

#include <vector>

#include "VekKnotVector.h"

class VekFrFApproxFunctionX;

// The common parts of curve and surface approximations around the engine.
namespace VekFrFApproxUtility {

// Below degree 5 the engine's arcs join with one derivative only. Finds knots on which a spline of that degree and of
// `continuity` comes as near to the one found as `allowed`, by cutting the arcs where it does not. With `keepsBreaks`
// corners of the input stay.
VekKnotVector BuildTargetKnotVector(const VekFrFApproxFunctionX& function, const VekKnotVector& knots,
                                    const std::vector<double>& poles, int degree, int continuity, bool keepsBreaks,
                                    double allowed, int maxArcs);

// Replaces a spline, poles row after row, by the nearest one on other knots, with the wanted number of derivatives kept
// at the ends. Returns how far each component then lies from the function.
std::vector<double> ChangeKnotVector(const VekKnotVector& target, int left, int right, VekFrFApproxFunctionX& function,
                                     VekKnotVector& knots, std::vector<double>& poles);

}  // namespace VekFrFApproxUtility
