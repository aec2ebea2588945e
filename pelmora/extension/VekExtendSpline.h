#pragma once

#include <optional>

#include "VekMeasureWay.h"

class VekKnotVector;
struct VekBSpline;

// The border of a surface beyond which its rows go on: a spline through the points of each row.
struct VekSplineBorder {
  const VekKnotVector& knots;
  std::optional<double> kept;  // the parameter of the line that neighbours share, if any
};

// Continues a spline beyond an end by a length of its parameter: its second derivative fades to zero, then it runs
// straight. The join is continuous up to the second derivative; what existed keeps its parameters, and its points to
// rounding. A spline that ends straight goes straight on.
//
// Its rows may hold many control points of `stride` numbers, as those of a surface do; with `isRational` the last of
// each is the weight. The degree rises to 3, or to 5 of a rational spline, where the end is curved. `closest` is the
// least distance between knots. Nothing is added at an end that is a point.
//
// An end that stands still (VekStandsStill), as where control points coincide, goes straight on in the direction in
// which it was reached, with the mean speed of its last arc. There the derivatives leap.
//
// With `border`, the lines of a surface that would cross on the way turn aside before, so that it does not fold. The
// first and the last one keep their way where that is possible, else the one that is shared. Rational ones don't turn.
struct VekSplineExtension {
  int arcs = 0;       // how many were added
  double curved = 0;  // over how much of the parameter the second derivative fades
};
VekSplineExtension VekExtendSpline(VekBSpline& spline, int stride, bool isRational, bool atHighEnd, double length,
                                   double closest, const VekSplineBorder* border = nullptr);

// Whether an end is so much slower than its arc is in the mean that an extension with its speed would need a thousand
// times the parameters.
inline bool VekStandsStill(double speed, double mean) { return speed <= 1e-3 * mean; }

// The mean speed of an arc or patch over `span` of its parameter. `eval(share)` gives its places, from 0 to 1.
template <class Eval>
double VekGetMeanSpeed(double span, const Eval& eval) {
  constexpr int kChords = 8;
  return VekMeasureWay(kChords, eval) / span;
}

// The mean speed that an extension keeps at least, from the speed and the second derivative of the end. It shall get as
// far as the end would at its own speed over `length`; where it bends, it may lose a quarter.
double VekGetExtensionSpeed(double speed, double bend, double length);
