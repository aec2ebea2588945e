/*
 * Builds a parabola in space by handing VekConic its frame, a shape of kind kParabola and the
 * limits.
 */
#include "VekParabola.h"

VekParabola::VekParabola(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                         const VekMathVector& second, double focalParam, double start, double end)
    : VekConic(holder, center, first, second, VekConicShape(VekConicShape::kParabola, focalParam, 1), start, end) {}
