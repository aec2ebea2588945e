#pragma once

#include <vector>

class VekMathFunctionXY;
class VekOzmOperator;

struct VekStationaryPair {
  double x, y;
};

// All places of a box where a function of two variables is stationary: minima, maxima and saddles.
//
// Boxes in which a derivative can not vanish are left out. Where the second derivatives prove that there is one place
// at most, Newton's method finds it; everything else is halved. So nothing is lost, except where whole lines are
// stationary: of these nothing is given.
//
// The function must enclose its derivatives. `asker`: of the interrupt function, or null.
std::vector<VekStationaryPair> VekFindStationaryPairs(const VekMathFunctionXY& f, const double low[2],
                                                      const double high[2], const VekOzmOperator* asker);
