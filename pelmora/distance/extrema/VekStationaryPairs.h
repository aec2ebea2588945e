#pragma once

#include <vector>

class VekMathAnalyticFunctionXY;
class VekOzmOperator;

struct VekStationaryPair {
  double x, y;
};

// Where to look. The derivatives may jump at a side that is sharp, low or high, and nowhere inside.
struct VekStationaryRange {
  static constexpr double kBeside = 0.05;  // of a box, looked at beyond its sides: a place on a side belongs to both
  double low[2], high[2];
  bool isSharp[2][2] = {{false, false}, {false, false}};
  bool mayBeLine = true;  // whether places may form a line; its ends at sharp sides then count
};

// All places of a box where a function of two variables is stationary: minima, maxima and saddles.
//
// Boxes in which a derivative can not vanish are left out. Where the second derivatives prove that there is one place
// at most, Newton's method finds it; everything else is halved. So nothing is lost, except where whole lines are
// stationary: of each of these one place is given. Where the function hardly changes along a line, the line is
// followed, and places that are much closer together than its boxes may be missed.
//
// The function must enclose its derivatives.
std::vector<VekStationaryPair> VekFindStationaryPairs(const VekMathAnalyticFunctionXY& f,
                                                      const VekStationaryRange& range);
