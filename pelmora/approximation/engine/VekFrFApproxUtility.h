#pragma once

#include <vector>

#include "VekKnotVector.h"

class VekFrFApproxFunctionX;

// What the approximations of curves and surfaces share around the engine.
namespace VekFrFApproxUtility {

// The knots found, for a degree below 5: as smooth inside as `continuity` and the degree allow. With `keepsBreaks`
// knots where the input has a corner stay as they are.
VekKnotVector BuildTargetKnotVector(const VekKnotVector& found, int degree, int continuity, bool keepsBreaks);

// Replaces a spline, poles row after row, by the nearest one on other knots, with as many derivatives kept at the ends
// as asked. Answers how far each component then lies from the function.
std::vector<double> ChangeKnotVector(const VekKnotVector& target, int left, int right, VekFrFApproxFunctionX& function,
                                     VekKnotVector& knots, std::vector<double>& poles);

}  // namespace VekFrFApproxUtility
