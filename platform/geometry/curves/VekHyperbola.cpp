/*
 * Builds a VekConic from a centre, two directions and a hyperbola shape with radii a and b.
 */
#include "VekHyperbola.h"

VekHyperbola::VekHyperbola(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                           const VekMathVector& second, double a, double b, double start, double end)
    : VekConic(holder, center, first, second, VekConicShape(VekConicShape::kHyperbola, a, b), start, end) {}
