#pragma once

#include "pelmora/framework/VekSurfacePieces.h"

class VekCrvLimits;
class VekCurve;

// Borders over which a surface goes on smoothly are found by VekSurfaceFeatures::GoesOn, for u and v the low and the
// high one.

// Whether the distance may be least at the low or the high end of each parameter of a piece, because the surface ends
// there. An end that is one point, the tip of a cone, is left to the first piece that has it. In the tip the slope
// around it counts for nothing: that parameter has both ends then.
void VekFindBorders(const VekSurfacePieces::Cell& piece, const double low[2], const double high[2],
                    const bool goesOn[2][2], bool isLow[2], bool isHigh[2]);
// Whether a piece that ends in a pole may hold the foot of a perpendicular from a place whose distance from the middle
// of the piece is `gap`, or from `reach` beside it. Slopes are meaningless there, because one parameter has no length.
bool VekMayHoldFootAtPole(const VekSurfacePieces::Cell& piece, const VekMathVector& gap, double reach,
                          const bool goesOn[2][2]);
// Whether a curve goes on smoothly over its closing point.
bool VekGoesOnOverEnds(const VekCurve& curve, const VekCrvLimits& limits);
