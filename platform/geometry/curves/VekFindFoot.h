#pragma once

class VekCurve;
class VekMathPoint;
class VekMathVector;

// As the sine of the angle to a right one: feet that rounding puts beside a border count, too.
constexpr double kVekBesideFoot = 0.01;

// The place of a curve nearest to a point, from a guess, between two bounds in any order, which may be infinite. Stops
// within `same` of it, unless the point is much farther away than the curve is long. The curve may stand still on the
// way, as at corners of drawings, whose control points coincide there.
double VekFindFoot(const VekCurve& curve, const VekMathPoint& point, double guess, double low, double high,
                   double same);

// Whether a curve is so slow at a place that its tangent does not lead to one this far apart. `length`: of its range.
bool VekStandsStill(const VekMathVector& along, double length, double apart);
