#pragma once

#include "VekMathDiagnostic.h"

class VekMathAttrList;
class VekMathInterval2D;
class VekMathSetOfPointsND;
class VekMathSquareDistXYs;

// The minima of the squared distance between two curves, by halving pairs of arcs.
//
// Each curve becomes polynomial arcs (its own, or interpolations). A pair of sub-arcs is dropped when their control
// points show that they stay apart, or that the distance is stationary nowhere in it. It ends when they show that there
// is one minimum at most. Where the curves run side by side and touch, that never happens: there the nearest point of
// one curve is unique, and what is left is a function of one variable along the other. Stretches on which the curves
// coincide are found before, from the ends that they must have.
class VekCurvePair {
 public:
  static bool CanSearch(const VekMathSquareDistXYs&);
  static VekMathDiagnostic Minimize(const VekMathSquareDistXYs&, const VekMathInterval2D&, VekMathSetOfPointsND& minima,
                                    const VekMathAttrList*);
};
